import { Switch as Primitive } from 'radix-ui'
import { cn } from '@/ui/cn'
import { Tooltip } from '@/ui/tooltip'

interface FlowArmSwitchProps {
  checked: boolean
  disabled: boolean
  /** A change is being saved. */
  pending: boolean
  /** Why it can't be switched on. */
  disabledHint?: string | undefined
  onCheckedChange: (checked: boolean) => void
}

/** Lets what starts a flow start it, or not. It shows what its owner knows, and changes nothing by itself. */
export function FlowArmSwitch({
  checked,
  disabled,
  pending,
  disabledHint,
  onCheckedChange,
}: FlowArmSwitchProps) {
  const isInert = disabled || pending
  const control = (
    <span className="inline-flex items-center gap-2 text-sm">
      <Primitive.Root
        aria-label={checked ? 'Turn flow off' : 'Turn flow on'}
        checked={checked}
        // Inert in place of disabled: it keeps the focus while it saves, and the keyboard reaches its hint.
        aria-disabled={isInert || undefined}
        onCheckedChange={(next) => !isInert && onCheckedChange(next)}
        className={cn(
          'flex h-4 w-7 shrink-0 items-center rounded-full bg-border-control px-0.5 transition-colors',
          'aria-disabled:opacity-50 data-[state=checked]:bg-primary',
        )}
      >
        <Primitive.Thumb className="size-3 rounded-full bg-surface-main transition-transform data-[state=checked]:translate-x-3" />
      </Primitive.Root>
      <span className={cn('@max-md:sr-only', checked ? 'text-foreground' : 'text-muted-foreground')}>
        {pending ? 'Saving…' : checked ? 'On' : 'Off'}
      </span>
    </span>
  )
  return disabled && disabledHint ? <Tooltip label={disabledHint}>{control}</Tooltip> : control
}
