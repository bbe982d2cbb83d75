/** The selectors in the composer's toolbar: a small pill that opens a list of which one entry holds. */
import { ChevronDown } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'
import { Tooltip } from '@/ui/tooltip'

export interface PillOption<Value extends string> {
  value: Value
  label: string
  description: string
  icon: ReactNode
}

interface PillMenuProps<Value extends string> extends Omit<ComponentProps<'button'>, 'value'> {
  options: readonly PillOption<Value>[]
  /** The option that holds. */
  shown: PillOption<Value>
  onChoose: (value: Value) => void
  label: string
  tooltip: string
  align?: 'start' | 'end'
  /** Of the list. */
  widthClass: string
  /** Leaves only the icon where the composer is narrow. */
  shrinks?: boolean
}

export function PillMenu<Value extends string>({
  options,
  shown,
  onChoose,
  label,
  tooltip,
  align = 'start',
  widthClass,
  shrinks = false,
  className,
  disabled = false,
  ...button
}: PillMenuProps<Value>) {
  const [isOpen, setOpen] = useState(false)
  const hiddenWhenNarrow = shrinks && '@max-[24rem]/composer:hidden'
  return (
    <DropdownMenu.Root modal={false} open={isOpen} onOpenChange={(open) => setOpen(open && !disabled)}>
      <Tooltip label={tooltip} side="top">
        <DropdownMenu.Trigger asChild>
          <button
            type="button"
            aria-label={label}
            // It keeps the focus meanwhile.
            aria-disabled={disabled}
            {...button}
            className={cn(
              'inline-flex h-7 shrink-0 items-center gap-1.5 rounded-full px-2 text-sm text-muted-foreground select-none',
              'transition-colors hover:bg-hover hover:text-foreground aria-disabled:opacity-50',
              'data-[state=open]:bg-selected data-[state=open]:text-foreground [&>svg]:size-3.5',
              shrinks &&
                '@max-[24rem]/composer:w-7 @max-[24rem]/composer:justify-center @max-[24rem]/composer:px-0',
              className,
            )}
          >
            {shown.icon}
            <span className={cn('whitespace-nowrap', hiddenWhenNarrow)}>{shown.label}</span>
            <ChevronDown className={cn('-ml-0.5 opacity-70', hiddenWhenNarrow)} />
          </button>
        </DropdownMenu.Trigger>
      </Tooltip>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          align={align}
          side="top"
          sideOffset={6}
          collisionPadding={8}
          className={cn(
            'floating max-h-(--radix-dropdown-menu-content-available-height) max-w-(--radix-dropdown-menu-content-available-width)',
            'overflow-y-auto rounded-lg bg-popover p-1 text-popover-foreground shadow-overlay outline-none',
            widthClass,
          )}
        >
          <DropdownMenu.RadioGroup value={shown.value} onValueChange={(value) => onChoose(value as Value)}>
            {options.map(({ value, label, description, icon }) => (
              <DropdownMenu.RadioItem
                key={value}
                value={value}
                textValue={label}
                aria-label={`${label}. ${description}`}
                className="flex items-start gap-2.5 rounded-md px-2 py-1.5 outline-none select-none data-highlighted:bg-hover data-[state=checked]:bg-selected"
              >
                <span className="mt-0.5 text-muted-foreground [&>svg]:size-4">{icon}</span>
                <span className="min-w-0 flex-1">
                  <span className="block text-base font-medium">{label}</span>
                  <span className="block text-xs text-muted-foreground">{description}</span>
                </span>
              </DropdownMenu.RadioItem>
            ))}
          </DropdownMenu.RadioGroup>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}
