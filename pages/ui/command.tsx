import { Search } from 'lucide-react'
import { Command as Primitive } from 'cmdk'
import { Dialog } from 'radix-ui'
import type { KeyboardEventHandler, ReactNode, Ref } from 'react'
import { cn } from './cn'

interface CommandProps {
  /** What the list is for, for screen readers. */
  label: string
  /** Leaves out what doesn't match the typed text. Off where a server or the screen finds the entries. */
  filter?: boolean
  className?: string
  /** A `CommandInput` and a `CommandList`. */
  children: ReactNode
}

/** A text field whose list is walked with the arrow keys while the caret stays in the text. */
export function Command({ label, filter = false, className, children }: CommandProps) {
  return (
    <Primitive label={label} shouldFilter={filter} loop className={cn('flex min-h-0 flex-col', className)}>
      {children}
    </Primitive>
  )
}

/** The command list as a palette over the whole window. */
export function CommandDialog({
  open,
  onOpenChange,
  ...command
}: CommandProps & { open: boolean; onOpenChange: (open: boolean) => void }) {
  return (
    <Dialog.Root open={open} onOpenChange={onOpenChange}>
      <Dialog.Portal>
        <Dialog.Overlay className="veil flex items-start justify-center px-6 pt-[12vh] pb-6">
          <Dialog.Content
            aria-describedby={undefined}
            className="floating flex max-h-full w-full max-w-160 flex-col overflow-hidden rounded-xl bg-popover text-popover-foreground shadow-overlay outline-none"
          >
            <Dialog.Title className="sr-only">{command.label}</Dialog.Title>
            <Command {...command} />
          </Dialog.Content>
        </Dialog.Overlay>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

interface CommandInputProps {
  value?: string
  onValueChange?: (text: string) => void
  placeholder?: string
  onKeyDown?: KeyboardEventHandler<HTMLInputElement>
  ref?: Ref<HTMLInputElement>
  /** Stands before the text in place of the magnifier, such as what has been chosen. */
  leading?: ReactNode
  /** Stands after the text: a spinner, a filter. */
  trailing?: ReactNode
}

export function CommandInput({
  leading = <Search className="text-muted-foreground" />,
  trailing,
  ...props
}: CommandInputProps) {
  return (
    <div className="flex min-h-11 shrink-0 flex-wrap items-center gap-x-2.5 gap-y-1 border-b border-border px-3.5 py-2">
      {leading}
      <Primitive.Input {...props} className="min-w-16 flex-1 text-md outline-none" />
      {trailing}
    </div>
  )
}

export function CommandList({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <Primitive.List className={cn('max-h-96 min-h-0 scroll-py-2 overflow-y-auto p-2', className)}>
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

/** Shown while the list has no entry. */
export function CommandEmpty({ children }: { children: ReactNode }) {
  return <Primitive.Empty className="px-4 py-8 text-center text-muted-foreground">{children}</Primitive.Empty>
}
