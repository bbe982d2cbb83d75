import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from './button'
import { cn } from './cn'
import type { ReadState } from '@/core/query/read-state'
import { Command, CommandInput, CommandItem, CommandList, LoadedEntries } from './command'
import { Popover } from './popover'

interface AddFromListPopoverProps {
  label: string
  searchPlaceholder: string
  emptyText: string
  /** The read that gives the options, and what they are: "projects". */
  query: ReadState
  name: string
  options: readonly { id: string; name: string }[]
  disabled?: boolean
  /** A small button at the end of a line, in place of one that is as wide as what stands below. */
  compact?: boolean
  onSelect: (id: string) => void
}

/** A button that opens a list to choose one entry of. */
export function AddFromListPopover({
  label,
  searchPlaceholder,
  emptyText,
  query,
  name,
  options,
  disabled,
  compact = false,
  onSelect,
}: AddFromListPopoverProps) {
  const [open, setOpen] = useState(false)
  return (
    <Popover
      modal
      label={label}
      open={open}
      onOpenChange={setOpen}
      align={compact ? 'end' : 'start'}
      className={cn('p-0', compact ? 'w-[16rem]' : 'w-(--radix-popover-trigger-width)')}
      trigger={
        <Button
          icon={<Plus />}
          disabled={disabled}
          className={cn(!compact && 'h-8 w-full justify-start text-muted-foreground')}
        >
          {label}
        </Button>
      }
    >
      <Command label={label} filter>
        <CommandInput placeholder={searchPlaceholder} />
        <CommandList className="max-h-64">
          <LoadedEntries query={query} name={name} items={options} empty={emptyText}>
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
          </LoadedEntries>
        </CommandList>
      </Command>
    </Popover>
  )
}
