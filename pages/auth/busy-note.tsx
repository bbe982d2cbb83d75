import { Spinner } from '@/ui/spinner'

/**
 * What is going on, below a spinner that stands where every loading page has it: nothing jumps when one follows
 * the other.
 */
export const BusyNote = ({ title, children }: { title: string; children?: string }) => (
  <output className="relative m-auto">
    <Spinner className="size-6 text-muted-foreground" />
    <span className="absolute top-full left-1/2 mt-4 w-max max-w-[90vw] -translate-x-1/2 text-center">
      <h1 className="text-lg font-semibold">{title}</h1>
      <span className="text-muted-foreground">{children}</span>
    </span>
  </output>
)
