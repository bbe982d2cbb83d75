/*
 * Wraps Radix's select in a styled trigger and a floating list, with the chosen value held by the
 * caller. `Select` draws the trigger and the portal, `SelectItem` one entry, and `SelectItems`
 * turns an array into such entries. A choice first hands the trigger to `noteChooser`, then goes
 * to the caller, whose new `value` decides what the trigger shows.
 */
import { Check, ChevronDown } from 'lucide-react'
import { Select as Primitive } from 'radix-ui'
import { type ReactNode, useRef } from 'react'
import { cn } from './cn'
import { noteChooser } from './dialog-focus'
import { useFieldControl } from './field'
import { controlClass } from './input'

interface SelectProps<Value extends string> {
  /**
   * Undefined means no choice yet. It is replaced before it reaches Radix, which would otherwise
   * take the select as uncontrolled and keep a choice of its own.
   */
  value: Value | undefined
  onValueChange: (value: Value) => void
  placeholder?: string
  disabled?: boolean
  /** For a select outside a field. */
  label?: string
  /** A field among others, or quiet text in a bar. */
  variant?: 'field' | 'ghost'
  /**
   * Goes to the trigger, not to the floating list.
   */
  className?: string
  /** `SelectItem`s. */
  children: ReactNode
}

export function Select<Value extends string>({
  value,
  onValueChange,
  placeholder,
  disabled,
  label,
  variant = 'field',
  className,
  children,
}: SelectProps<Value>) {
  const trigger = useRef<HTMLButtonElement>(null)
  return (
    <Primitive.Root
      value={value ?? ''}
      onValueChange={(next) => {
        // Comes before the callback, so that the trigger is already noted if the caller opens
        // something or moves the focus in response.
        noteChooser(trigger.current)
        // Radix hands back a plain string and the cast checks nothing, so the items among
        // `children` must carry only values of `Value`.
        onValueChange(next as Value)
      }}
      disabled={disabled}
    >
      <Primitive.Trigger
        ref={trigger}
        aria-label={label}
        {...useFieldControl()}
        className={cn(
          'flex items-center gap-2 text-left select-none',
          variant === 'field'
            ? cn(controlClass, 'h-8 px-2.5 data-placeholder:text-faint-foreground')
            : 'h-7 rounded-lg px-2 text-sm text-muted-foreground transition-colors hover:bg-hover hover:text-foreground',
          className,
        )}
      >
        <span className="min-w-0 flex-1 truncate">
          <Primitive.Value placeholder={placeholder} />
        </span>
        <ChevronDown className="size-3.5 text-muted-foreground" />
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          position="popper"
          sideOffset={4}
          collisionPadding={8}
          onKeyDown={(event) => {
            // Or the field that has the focus by then would begin a line.
            if (event.key === 'Enter') event.preventDefault()
          }}
          onCloseAutoFocus={(event) => {
            // What the choice led to may have taken the focus meanwhile.
            if (document.activeElement !== document.body) event.preventDefault()
          }}
          className="floating max-h-(--radix-select-content-available-height) max-w-96 min-w-(--radix-select-trigger-width) overflow-hidden rounded-lg bg-popover text-base text-popover-foreground shadow-overlay"
        >
          <Primitive.Viewport className="p-1">{children}</Primitive.Viewport>
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

interface SelectItemProps {
  /**
   * Must not be empty, as Radix throws for such an item.
   */
  value: string
  icon?: ReactNode
  /** A second line, shown in the list alone. */
  hint?: string
  children: ReactNode
}

export function SelectItem({ value, icon, hint, children }: SelectItemProps) {
  // Radix shows the contents of `ItemText` in the trigger as well once the item is chosen. The
  // icon therefore sits inside it with the label, and the hint outside.
  return (
    <Primitive.Item
      value={value}
      className="flex min-h-7 items-center gap-2 rounded-md px-2 py-1 outline-none select-none data-highlighted:bg-hover"
    >
      <span className="min-w-0 flex-1">
        <Primitive.ItemText>
          <span className="flex items-center gap-2">
            {icon}
            <span className="truncate">{children}</span>
          </span>
        </Primitive.ItemText>
        {hint && <span className="block text-sm text-muted-foreground">{hint}</span>}
      </span>
      <Primitive.ItemIndicator>
        <Check />
      </Primitive.ItemIndicator>
    </Primitive.Item>
  )
}

interface SelectItemsProps {
  /** Texts that stand for themselves, or each value with its words. */
  of: readonly (string | readonly [value: string, label: string])[]
}

export const SelectItems = ({ of }: SelectItemsProps) =>
  of.map((item) => {
    // 'Daily' becomes value and label alike, while ['d', 'Daily'] reports 'd' and shows 'Daily'.
    const [value, label] = typeof item === 'string' ? [item, item] : item
    // The value is the key too, so a list must not hold it twice, even under different labels.
    return (
      <SelectItem key={value} value={value}>
        {label}
      </SelectItem>
    )
  })
