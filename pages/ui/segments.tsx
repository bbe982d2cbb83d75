/*
 * Offers a single choice among toggle buttons while the caller owns the chosen value. A press on
 * another segment reports its value through `onValueChange`, and the highlight moves only once the
 * caller passes that value back as `value`. Radix reports an empty value when the active segment
 * is pressed, and that is dropped, so a choice can be changed but not cleared.
 */
import { ToggleGroup } from 'radix-ui'
import type { ReactNode } from 'react'
import { cn } from './cn'
import { useFieldControl } from './field'

interface SegmentsProps<Value extends string> {
  value: Value
  onValueChange: (value: Value) => void
  /** For one outside a field. */
  label?: string
  /**
   * Each `value` is also the React key, so no two options may share one.
   */
  options: readonly { value: Value; label: ReactNode }[]
}

/** One of two or three short words, all of them in view. */
export function Segments<Value extends string>({
  value,
  onValueChange,
  label,
  options,
}: SegmentsProps<Value>) {
  return (
    <ToggleGroup.Root
      type="single"
      value={value}
      // Pressing the chosen one again would choose none.
      onValueChange={(next) => next && onValueChange(next as Value)}
      aria-label={label}
      {...useFieldControl()}
      className="inline-flex shrink-0 rounded-lg bg-selected p-0.5"
    >
      {options.map((option) => (
        <ToggleGroup.Item
          key={option.value}
          value={option.value}
          className={cn(
            'h-6 flex-1 rounded-md px-2.5 text-sm font-medium whitespace-nowrap text-muted-foreground transition-colors select-none',
            'hover:text-foreground disabled:opacity-50',
            'data-[state=on]:bg-surface-raised data-[state=on]:text-foreground data-[state=on]:shadow-raised forced-colors:data-[state=on]:border',
          )}
        >
          {option.label}
        </ToggleGroup.Item>
      ))}
    </ToggleGroup.Root>
  )
}
