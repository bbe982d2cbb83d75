import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from './button'
import { Command, CommandEmpty, CommandInput, CommandItem, CommandList } from './command'
import { Popover } from './popover'

interface AddFromListPopoverProps {
  label: string
  searchPlaceholder: string
  emptyText: string
  options: readonly { id: string; name: string }[]
  disabled?: boolean
  onSelect: (id: string) => void
}

/** A button that opens a list to choose one entry of. */
export function AddFromListPopover({
  label,
  searchPlaceholder,
  emptyText,
  options,
  disabled,
  onSelect,
}: AddFromListPopoverProps) {
  const [open, setOpen] = useState(false)
  return (
    <Popover
      modal
      label={label}
      open={open}
      onOpenChange={setOpen}
      className="p-0"
      trigger={
        <Button icon={<Plus />} disabled={disabled}>
          {label}
        </Button>
      }
    >
      <Command label={label} filter>
        <CommandInput placeholder={searchPlaceholder} />
        <CommandList className="max-h-64">
          <CommandEmpty>{emptyText}</CommandEmpty>
          {options.map(({ id, name }) => (
            <CommandItem
              key={id}
              value={`${name} ${id}`}
              onSelect={() => {
                setOpen(false)
                onSelect(id)
              }}
            >
              {name}
            </CommandItem>
          ))}
        </CommandList>
      </Command>
    </Popover>
  )
}
