/*
 * Draws dropdown and context menus from one set of item components. A menu's content puts the
 * Radix namespace it was built from, `Dropdown` or `Context`, into a React context, and the items
 * inside take their own part from there, so one item works in either kind and in submenus too. A
 * dropdown leaves outside presses and the return of the focus to the page focus helper; a context
 * menu is mounted late and opened by replaying the click that asked for it.
 */
import { Check, ChevronRight, Ellipsis } from 'lucide-react'
import { ContextMenu as Context, DropdownMenu as Dropdown, Slot } from 'radix-ui'
import {
  type ComponentProps,
  createContext,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  useContext,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { cn } from './cn'
import { usePageFocus } from './dialog-focus'
import { IconButton } from './icon-button'

/** Both menus take the same items; each item draws itself with the parts of the menu that it stands in. */
const MenuParts = createContext<typeof Dropdown | typeof Context>(Dropdown)

/**
 * The height cap reads a variable that is not set here, so this must be joined with one of the two
 * height classes below; without one the cap falls away and a long menu can run out of the window.
 */
const contentClass = cn(
  'floating max-h-(--menu-height) min-w-44 max-w-80 overflow-y-auto rounded-lg bg-popover p-1 text-base',
  'text-popover-foreground shadow-overlay outline-none',
)
/**
 * Radix publishes the free height under another name for each kind of menu; these two map it to
 * the one name that `contentClass` reads. They are written out in full because Tailwind finds its
 * classes by scanning the source text.
 */
const dropdownHeight = '[--menu-height:var(--radix-dropdown-menu-content-available-height)]'
const contextHeight = '[--menu-height:var(--radix-context-menu-content-available-height)]'

/**
 * Radix marks the highlighted item for pointer and keyboard alike, so both get the same
 * background. The open state keeps a submenu's trigger lit while the pointer is inside the
 * submenu.
 */
const itemClass = cn(
  'flex min-h-7 items-center gap-2 rounded-md px-2 py-1 outline-none select-none',
  'data-disabled:opacity-50 data-highlighted:bg-hover data-[state=open]:bg-hover',
)

interface MenuProps {
  /** The button that opens it. */
  trigger: ReactElement
  align?: 'start' | 'center' | 'end'
  side?: 'top' | 'right' | 'bottom' | 'left'
  /** Prevent its default where the focus has gone elsewhere and must not come back. */
  onCloseAutoFocus?: ((event: Event) => void) | undefined
  children: ReactNode
}

export function Menu({ trigger, align = 'start', side, onCloseAutoFocus, children }: MenuProps) {
  const page = usePageFocus()
  return (
    <Dropdown.Root modal={false} onOpenChange={page.noteOpen}>
      <Dropdown.Trigger asChild>{trigger}</Dropdown.Trigger>
      <Dropdown.Portal>
        <Dropdown.Content
          align={align}
          side={side}
          sideOffset={4}
          collisionPadding={8}
          ref={page.ref}
          onInteractOutside={page.onInteractOutside}
          onCloseAutoFocus={(event) => {
            // The caller goes first, so that by the time the page's handler gets the event its
            // default may already be prevented.
            onCloseAutoFocus?.(event)
            page.onCloseAutoFocus(event)
          }}
          className={cn(contentClass, dropdownHeight)}
        >
          <MenuParts value={Dropdown}>{children}</MenuParts>
        </Dropdown.Content>
      </Dropdown.Portal>
    </Dropdown.Root>
  )
}

/**
 * The `children` are typed like those of the button but end up as the items of the menu; the
 * button itself shows the three dots.
 */
type ActionsMenuProps = Pick<
  ComponentProps<typeof IconButton>,
  'label' | 'tooltip' | 'size' | 'className' | 'children'
>

/** What can be done with the thing that it stands on, behind three dots. */
export const ActionsMenu = ({ tooltip = 'Actions', children, ...button }: ActionsMenuProps) => (
  <Menu
    align="end"
    trigger={
      <IconButton {...button} tooltip={tooltip}>
        <Ellipsis />
      </IconButton>
    }
  >
    {children}
  </Menu>
)

interface ContextMenuProps {
  items: ReactNode
  disabled?: boolean
  onOpenChange?: (open: boolean) => void
  onCloseAutoFocus?: MenuProps['onCloseAutoFocus']
  /** The one element that answers a secondary click. */
  children: ReactElement
}

/**
 * The menu itself is made with the first secondary click: until then a row in a list of hundreds costs no more
 * than this one listener.
 */
export function ContextMenu({ items, disabled, onOpenChange, onCloseAutoFocus, children }: ContextMenuProps) {
  // Never goes back to false: a menu that was opened once stays mounted, and later clicks only
  // replay the event on it.
  const [isMade, setMade] = useState(false)
  const [isOpen, setOpen] = useState(false)
  const trigger = useRef<HTMLSpanElement>(null)

  const open = (event: MouseEvent) => {
    // With nested context menus the inner one prevents the default first, and the outer one then
    // sees that and stays shut. A disabled one leaves the click to an outer menu or to the
    // browser's own.
    if (disabled || event.defaultPrevented) return
    event.preventDefault()
    // React would otherwise put off the render until this handler is done, and on the first click
    // the trigger's ref would still be null on the next line.
    flushSync(() => setMade(true))
    // The native event serves as the init object, so its coordinates and its bubbling are copied:
    // a click at 120, 80 opens the menu at 120, 80. The hidden trigger stands beside the wrapped
    // element, not within it, so the replayed event does not come back to `open`.
    trigger.current!.dispatchEvent(new window.MouseEvent('contextmenu', event.nativeEvent))
  }
  // Radix holds the open state itself; this copy only feeds `data-state` on the wrapped element,
  // so that a row can stay marked while its menu is open.
  const change = (isOpen: boolean) => {
    setOpen(isOpen)
    onOpenChange?.(isOpen)
  }
  return (
    <>
      <Slot.Root onContextMenu={open} data-state={isOpen ? 'open' : 'closed'}>
        {children}
      </Slot.Root>
      {isMade && (
        <Context.Root onOpenChange={change} modal={false}>
          <Context.Trigger ref={trigger} hidden />
          <Context.Portal>
            <Context.Content
              collisionPadding={8}
              onCloseAutoFocus={onCloseAutoFocus}
              className={cn(contentClass, contextHeight)}
            >
              <MenuParts value={Context}>{items}</MenuParts>
            </Context.Content>
          </Context.Portal>
        </Context.Root>
      )}
    </>
  )
}

interface MenuItemProps {
  icon?: ReactNode
  danger?: boolean
  disabled?: boolean
  /**
   * Radix closes the menu after this, unless the handler prevents the default of the event.
   */
  onSelect: (event: Event) => void
  children: ReactNode
}

export function MenuItem({ icon, danger, disabled, onSelect, children }: MenuItemProps) {
  // A Radix part works only under the root of its own kind, so it is taken from the context and
  // not imported directly.
  const { Item } = useContext(MenuParts)
  return (
    <Item
      disabled={disabled}
      onSelect={onSelect}
      className={cn(itemClass, danger && 'text-danger data-highlighted:bg-danger/10')}
    >
      {icon && <span className={danger ? undefined : 'text-muted-foreground'}>{icon}</span>}
      <span className="min-w-0 flex-1 truncate">{children}</span>
    </Item>
  )
}

/** Stands where other items have their icon, so that all texts begin on one line. */
function Mark() {
  // The indicator draws nothing while its item is unchecked; the span around it has a fixed size
  // and keeps the place free.
  const { ItemIndicator } = useContext(MenuParts)
  return (
    <span className="size-4 shrink-0">
      <ItemIndicator>
        <Check />
      </ItemIndicator>
    </span>
  )
}

interface MenuCheckItemProps {
  checked: boolean
  onCheckedChange: (checked: boolean) => void
  /** The menu stays open for what follows from the choice. */
  keepsOpen?: boolean
  children: ReactNode
}

/**
 * Preventing the default of the selection only stops the closing; Radix still reports the new
 * state through `onCheckedChange`.
 */
export function MenuCheckItem({ keepsOpen, children, ...props }: MenuCheckItemProps) {
  const { CheckboxItem } = useContext(MenuParts)
  return (
    <CheckboxItem
      {...props}
      onSelect={keepsOpen ? (event) => event.preventDefault() : undefined}
      className={itemClass}
    >
      <Mark />
      <span className="min-w-0 flex-1 truncate">{children}</span>
    </CheckboxItem>
  )
}

/** One of several; its items are `MenuChoice`. */
export function MenuChoices(props: {
  value: string
  onValueChange: (value: string) => void
  children: ReactNode
}) {
  const { RadioGroup } = useContext(MenuParts)
  return <RadioGroup {...props} />
}

/**
 * Shows its mark when its value equals that of the `MenuChoices` around it, and reports a choice
 * there, so it needs no handler of its own.
 */
export function MenuChoice({
  value,
  disabled,
  children,
}: {
  value: string
  disabled?: boolean
  children: ReactNode
}) {
  const { RadioItem } = useContext(MenuParts)
  return (
    <RadioItem value={value} disabled={disabled} className={itemClass}>
      <Mark />
      <span className="min-w-0 flex-1 truncate">{children}</span>
    </RadioItem>
  )
}

interface MenuSubProps {
  label: string
  icon?: ReactNode
  disabled?: boolean
  children: ReactNode
}

export function MenuSub({ label, icon, disabled, children }: MenuSubProps) {
  // Kept whole, because its identity tells below which height variable Radix sets for this
  // submenu.
  const parts = useContext(MenuParts)
  const { Sub, SubTrigger, Portal, SubContent } = parts
  return (
    <Sub>
      <SubTrigger disabled={disabled} className={itemClass}>
        {icon && <span className="text-muted-foreground">{icon}</span>}
        <span className="min-w-0 flex-1 truncate">{label}</span>
        <ChevronRight className="text-muted-foreground" />
      </SubTrigger>
      <Portal>
        <SubContent
          sideOffset={4}
          alignOffset={-4}
          collisionPadding={8}
          className={cn(contentClass, parts === Dropdown ? dropdownHeight : contextHeight)}
        >
          {children}
        </SubContent>
      </Portal>
    </Sub>
  )
}

export function MenuLabel({ children }: { children: ReactNode }) {
  const { Label } = useContext(MenuParts)
  return <Label className="px-2 pt-1.5 pb-1 text-xs font-medium text-muted-foreground">{children}</Label>
}

/**
 * The negative margin cancels the padding of the menu's content, so that the line runs from edge
 * to edge.
 */
export function MenuSeparator() {
  const { Separator } = useContext(MenuParts)
  return <Separator className="-mx-1 my-1 h-px bg-border" />
}
