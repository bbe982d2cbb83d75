/** The three controls that are on or off, each with its text. */
import { Check, Minus } from 'lucide-react'
import {
  Checkbox as CheckboxPrimitive,
  RadioGroup as RadioPrimitive,
  Slot,
  Switch as SwitchPrimitive,
} from 'radix-ui'
import { type ReactNode, useId } from 'react'
import { cn } from './cn'
import { useFieldControl } from './field'

interface TextProps {
  children: ReactNode
  hint?: ReactNode
}

/**
 * `checked` alone decides what is shown: the caller has to pass the new value back for a press to
 * have an effect.
 */
interface ToggleProps extends TextProps {
  checked: boolean
  onCheckedChange: (checked: boolean) => void
  disabled?: boolean
}

interface WithTextProps extends TextProps {
  control: ReactNode
  /**
   * Turns the row round by CSS only; the control still precedes its text in the document.
   */
  end?: boolean
}

/** A control with its text beside it; the text can be pressed too. */
function WithText({ children, hint, control, end }: WithTextProps) {
  // One id ties the parts together: with `r1`, the slot puts `r1` on the control, the label points
  // at `r1`, and the hint is `r1-hint`. Slot merges its props into its single child, whose own
  // win, so a control with an `id` of its own would lose its label.
  const id = useId()
  return (
    <div className={cn('flex items-start gap-2 has-disabled:opacity-50', end && 'flex-row-reverse gap-4')}>
      <Slot.Root id={id} aria-describedby={hint ? `${id}-hint` : undefined}>
        {control}
      </Slot.Root>
      <div className="min-w-0 flex-1">
        <label htmlFor={id}>{children}</label>
        {hint && (
          <p id={`${id}-hint`} className="text-sm text-muted-foreground">
            {hint}
          </p>
        )}
      </div>
    </div>
  )
}

/**
 * Shared by checkbox and radio, which add only their corners. Radix sets `data-state` on the
 * element, so the colours follow the state without a condition here.
 */
const markClass = cn(
  'mt-0.5 grid size-4 shrink-0 place-items-center border border-border-control bg-surface-main transition-colors',
  'data-[state=checked]:border-primary data-[state=checked]:bg-primary',
  'data-[state=indeterminate]:border-primary data-[state=indeterminate]:bg-primary',
)

/**
 * `indeterminate` goes in but never comes out: Radix answers a press on a mixed box with `true`,
 * and `next === true` narrows its wider type to a boolean.
 */
export function Checkbox({
  checked,
  onCheckedChange,
  disabled,
  ...text
}: Omit<ToggleProps, 'checked'> & { checked: boolean | 'indeterminate' }) {
  return (
    <WithText
      {...text}
      control={
        <CheckboxPrimitive.Root
          checked={checked}
          onCheckedChange={(next) => onCheckedChange(next === true)}
          disabled={disabled}
          className={cn(markClass, 'rounded-sm')}
        >
          <CheckboxPrimitive.Indicator className="text-primary-foreground">
            {checked === 'indeterminate' ? (
              <Minus className="size-3 stroke-3" />
            ) : (
              <Check className="size-3 stroke-3" />
            )}
          </CheckboxPrimitive.Indicator>
        </CheckboxPrimitive.Root>
      }
    />
  )
}

/** Takes effect at once. Its text stands first and it lies at the end of the row, as in a list of settings. */
export function Switch({ checked, onCheckedChange, disabled, ...text }: ToggleProps) {
  return (
    <WithText
      {...text}
      end
      control={
        <SwitchPrimitive.Root
          checked={checked}
          onCheckedChange={onCheckedChange}
          disabled={disabled}
          className="mt-px flex h-4.5 w-7.5 shrink-0 items-center rounded-full bg-border-control px-0.5 transition-colors data-[state=checked]:bg-primary"
        >
          <SwitchPrimitive.Thumb className="size-3.5 rounded-full bg-surface-main transition-transform data-[state=checked]:translate-x-3" />
        </SwitchPrimitive.Root>
      }
    />
  )
}

interface RadioGroupProps<Value extends string> {
  value: Value | undefined
  onValueChange: (value: Value) => void
  /** For a group outside a field. */
  label?: string
  /** Under which a form sends the choice. */
  name?: string
  /** `Radio`s. */
  children: ReactNode
}

/**
 * What `useFieldControl` returns replaces `aria-label` where it has one too, and the caller's
 * props replace both. Radix hands back a plain string; the cast holds only while the `Radio`s
 * inside use values of `Value`, which the compiler doesn't check.
 */
export function RadioGroup<Value extends string>({ onValueChange, label, ...props }: RadioGroupProps<Value>) {
  return (
    <RadioPrimitive.Root
      aria-label={label}
      {...useFieldControl()}
      {...props}
      onValueChange={(next) => onValueChange(next as Value)}
      className="flex flex-col gap-2"
    />
  )
}

/**
 * Has to stand in a `RadioGroup`: the item is chosen when its `value` equals the group's, so each
 * needs a different one.
 */
export function Radio({ value, ...text }: TextProps & { value: string }) {
  return (
    <WithText
      {...text}
      control={
        <RadioPrimitive.Item value={value} className={cn(markClass, 'rounded-full')}>
          <RadioPrimitive.Indicator className="size-1.5 rounded-full bg-primary-foreground" />
        </RadioPrimitive.Item>
      }
    />
  )
}
