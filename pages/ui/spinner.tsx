import { cn } from './cn'

/** A turning arc in the colour of the text around it. With a `label` it is announced; without, it decorates. */
export function Spinner({ label, className }: { label?: string; className?: string }) {
  return (
    <svg
      viewBox="0 0 16 16"
      className={cn('size-4 shrink-0 animate-spin motion-reduce:animate-pulse', className)}
      role={label ? 'status' : undefined}
      aria-label={label}
      aria-hidden={!label}
    >
      <circle
        cx="8"
        cy="8"
        r="6"
        fill="none"
        stroke="currentColor"
        strokeWidth="1.25"
        strokeLinecap="round"
        strokeDasharray="29 9"
      />
    </svg>
  )
}
