import { Search } from 'lucide-react'
import { Command as Primitive, useCommandState } from 'cmdk'
import { Dialog } from 'radix-ui'
import {
  createContext,
  type KeyboardEventHandler,
  type ReactNode,
  type Ref,
  type UIEventHandler,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { cn } from './cn'
import { DialogFrame } from './dialog'
import { LoadedList, type LoadedListProps } from './loaded-list'

const SelectContext = createContext<(entry: string) => void>(() => {})

interface CommandProps {
  /** What the list is for, for screen readers. */
  label: string
  /** Leaves out what doesn't match the typed text. Off where a server or the screen finds the entries. */
  filter?: boolean
  /** Whether the arrows go on from the last entry to the first. */
  loop?: boolean
  /** A `CommandInput` and a `CommandList`. */
  children: ReactNode
}

/** A text field whose list is walked with the arrow keys while the caret stays in the text. */
export function Command({ label, filter = false, loop = true, children }: CommandProps) {
  const [selected, select] = useState('')
  return (
    <SelectContext value={select}>
      <Primitive
        label={label}
        value={selected}
        onValueChange={select}
        shouldFilter={filter}
        loop={loop}
        // Its letters are keys of the application.
        vimBindings={false}
        className="flex min-h-0 flex-col"
      >
        {children}
      </Primitive>
    </SelectContext>
  )
}

/** The command list as a palette over the whole window. */
export function CommandDialog({
  open,
  onOpenChange,
  description,
  ...command
}: CommandProps & { open: boolean; onOpenChange: (open: boolean) => void; description: string }) {
  return (
    <DialogFrame
      open={open}
      onOpenChange={onOpenChange}
      title={command.label}
      isDescribed
      veilClass="items-start px-6 pt-[12vh] pb-6"
      className="max-w-160 overflow-hidden"
    >
      <Dialog.Description className="sr-only">{description}</Dialog.Description>
      <Command {...command} />
    </DialogFrame>
  )
}

interface CommandInputProps {
  value?: string
  onValueChange?: (text: string) => void
  placeholder?: string
  readOnly?: boolean
  onKeyDown?: KeyboardEventHandler<HTMLInputElement>
  ref?: Ref<HTMLInputElement>
  /** Stands before the text in place of the magnifier, such as what has been chosen. */
  leading?: ReactNode
  /** Stands after the text: a spinner, a filter. */
  trailing?: ReactNode
}

/** The kit's own note of the selected row is one step late, and screen readers would read out the row before. */
function useToldSelection(): Ref<HTMLDivElement> {
  const field = useRef<HTMLDivElement>(null)
  useCommandState((state) => state.value)
  useCommandState((state) => state.selectedItemId)
  useLayoutEffect(() => {
    const root = field.current!.closest('[cmdk-root]')!
    const row = root.querySelector('[cmdk-item][aria-selected="true"]')
    for (const part of root.querySelectorAll('[cmdk-input], [cmdk-list]'))
      if (row) part.setAttribute('aria-activedescendant', row.id)
      else part.removeAttribute('aria-activedescendant')
  })
  return field
}

export function CommandInput({
  leading = <Search className="text-muted-foreground" />,
  trailing,
  ...props
}: CommandInputProps) {
  const ref = useToldSelection()
  return (
    <div
      ref={ref}
      className="flex min-h-11 shrink-0 flex-wrap items-center gap-x-2.5 gap-y-1 border-b border-border px-4 py-2"
    >
      {leading}
      <Primitive.Input {...props} className="min-w-16 flex-1 text-md outline-none" />
      {trailing}
    </div>
  )
}

interface CommandListProps {
  /** The data that the entries show, where they don't follow from the text alone. When it changes, the first is selected. */
  answer?: unknown
  /** For a long list that grows as it is read. */
  onScroll?: UIEventHandler
  className?: string
  children: ReactNode
}

export function CommandList({ answer, onScroll, className, children }: CommandListProps) {
  const list = useRef<HTMLDivElement>(null)
  const select = useContext(SelectContext)
  useLayoutEffect(() => {
    const first = list.current!.querySelector('[cmdk-item]')
    if (answer && first) select(first.getAttribute('data-value')!)
  }, [answer, select])
  return (
    <Primitive.List
      ref={list}
      onScroll={onScroll}
      className={cn('max-h-96 min-h-0 scroll-py-2 overflow-y-auto p-2', className)}
    >
      {children}
    </Primitive.List>
  )
}

export function CommandGroup({ label, children }: { label: string; children: ReactNode }) {
  return (
    <Primitive.Group
      heading={label}
      className="not-first:mt-2 **:[[cmdk-group-heading]]:px-2 **:[[cmdk-group-heading]]:py-1 **:[[cmdk-group-heading]]:text-xs **:[[cmdk-group-heading]]:font-medium **:[[cmdk-group-heading]]:text-muted-foreground"
    >
      {children}
    </Primitive.Group>
  )
}

interface CommandItemProps {
  /** Tells the entry from all others in the list. */
  value: string
  icon?: ReactNode
  trailing?: ReactNode
  disabled?: boolean
  onSelect: () => void
  children: ReactNode
}

export function CommandItem({ value, icon, trailing, disabled, onSelect, children }: CommandItemProps) {
  return (
    <Primitive.Item
      value={value}
      disabled={disabled}
      onSelect={onSelect}
      className="flex min-h-8 items-center gap-2.5 rounded-md px-2 py-1.5 select-none data-[disabled=true]:opacity-50 data-[selected=true]:bg-selected"
    >
      {icon && <span className="text-muted-foreground">{icon}</span>}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {trailing && <span className="shrink-0 text-xs text-muted-foreground">{trailing}</span>}
    </Primitive.Item>
  )
}

/** The entries of a list that is read from the service. `empty` also says that none matches the typed text. */
export function LoadedEntries({ empty, children, ...list }: Omit<LoadedListProps, 'inline'>) {
  const none = <CommandEmpty>{empty}</CommandEmpty>
  return (
    <LoadedList {...list} inline empty={none}>
      {none}
      {children}
    </LoadedList>
  )
}

/** Shown while the list has no entry, and told to screen readers. */
export function CommandEmpty({ children }: { children: ReactNode }) {
  return (
    <Primitive.Empty className="px-4 py-8 text-center text-muted-foreground">
      <output>{children}</output>
    </Primitive.Empty>
  )
}
