/** The selectors in the composer's toolbar: a small pill that opens a list of which one entry holds. */
import { ChevronDown } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Menu, MenuChoices } from '@/ui/menu'

export interface PillOption<Value extends string> {
  /**
   * Doubles as the React key of its entry, so it must be unique within one list.
   */
  value: Value
  label: string
  /**
   * Shown below the label and also read out with it, as "Balanced. Everyday work. Good for most
   * tasks".
   */
  description: string
  icon: ReactNode
}

/**
 * Takes the props of the trigger button as well, apart from its own "value", which would be
 * mistaken for a choice.
 */
interface PillMenuProps<Value extends string> extends Omit<ComponentProps<typeof IconButton>, 'value'> {
  options: readonly PillOption<Value>[]
  /** The option that holds, or what stands there while none is known to. */
  shown: PillOption<string>
  /**
   * Gets the value as a plain string from the menu and casts it back, which holds because the
   * entries take their values from the options.
   */
  onChoose: (value: Value) => void
  align?: 'start' | 'end'
  /** Of the list. */
  widthClass: string
  /** Leaves only the icon where the composer is narrow. */
  shrinks?: boolean
}

/**
 * What isn't named here goes on to the trigger button, so "label" and "tooltip" describe the
 * button and not an entry. An empty value in "shown" leaves out the arrow, though the list still
 * opens.
 */
export function PillMenu<Value extends string>({
  options,
  shown,
  onChoose,
  align,
  widthClass,
  shrinks = false,
  className,
  ...button
}: PillMenuProps<Value>) {
  // Measured against a container named "composer", not the window: without such an ancestor the
  // pill keeps its text. When "shrinks" is off this is false and adds no class.
  const hiddenWhenNarrow = shrinks && '@max-[24rem]/composer:hidden'
  return (
    <Menu
      align={align}
      side="top"
      trigger={
        <IconButton
          tooltipSide="top"
          {...button}
          className={cn(
            'w-auto gap-1.5 rounded-full px-2 text-sm select-none [&>svg]:size-3.5',
            shrinks && '@max-[24rem]/composer:w-7 @max-[24rem]/composer:px-0',
            className,
          )}
        >
          {shown.icon}
          <span className={cn('whitespace-nowrap', hiddenWhenNarrow)}>{shown.label}</span>
          {shown.value && <ChevronDown className={cn('-ml-0.5 opacity-70', hiddenWhenNarrow)} />}
        </IconButton>
      }
    >
      <MenuChoices value={shown.value} onValueChange={(value) => onChoose(value as Value)}>
        {options.map(({ value, label, description, icon }) => (
          <DropdownMenu.RadioItem
            key={value}
            value={value}
            textValue={label}
            aria-label={`${label}. ${description}`}
            className={cn(
              'flex items-start gap-2.5 rounded-md px-2 py-1.5 outline-none select-none data-highlighted:bg-hover data-[state=checked]:bg-selected',
              widthClass,
            )}
          >
            <span className="mt-0.5 text-muted-foreground [&>svg]:size-4">{icon}</span>
            <span className="min-w-0 flex-1">
              <span className="block text-base font-medium">{label}</span>
              <span className="block text-xs text-muted-foreground">{description}</span>
            </span>
          </DropdownMenu.RadioItem>
        ))}
      </MenuChoices>
    </Menu>
  )
}
