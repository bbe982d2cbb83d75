/*
 * Offers a button that opens a searchable list and hands the picked id to its owner. The owner
 * holds the value; the open state and the search text live here. Typing narrows the items, and of
 * those found just a growing first part is drawn, extended by scrolling. The state of the read
 * decides what the button says for a value that has no item yet.
 */
import { Check, ChevronsUpDown } from 'lucide-react'
import { useState } from 'react'
import { shortLongId } from '@/core/markup/mention-labels'
import type { ReadState } from '@/core/query/read-state'
import { cn } from '@/ui/cn'
import { Command, CommandInput, CommandItem, CommandList, LoadedEntries } from '@/ui/command'
import { Field, useFieldControl } from '@/ui/field'
import { controlClass } from '@/ui/input'
import { Popover } from '@/ui/popover'
import { useGrowingList } from '@/ui/use-growing-list'

/**
 * The id is what gets stored and compared; label and description are for reading and searching.
 */
export interface ComboboxItem {
  id: string
  label: string
  description?: string | undefined
}

export interface SearchableComboboxProps {
  label: string
  items: readonly ComboboxItem[]
  /** An id, also one that isn't among the items. */
  value: string
  /**
   * Also called when the item that is already chosen is picked again.
   */
  onChange: (id: string) => void
  /** The read that gives the items, and what they are: "channels". */
  query: ReadState
  /**
   * A plural noun, as it is put into the default texts: "channels" gives "Search channels…" and
   * "No channels found".
   */
  name: string
  placeholder?: string | undefined
  /** Shown when nothing fits what was typed. */
  emptyText?: string
  disabled?: boolean
  hint?: string
}

/** One of a list that may be long, found by typing. */
export const SearchableCombobox = ({ label, hint, ...combobox }: SearchableComboboxProps) => (
  <Field label={label} hint={hint}>
    <Combobox label={label} {...combobox} />
  </Field>
)

function Combobox({
  label,
  items,
  value,
  onChange,
  query: read,
  name,
  placeholder = `Search ${name}…`,
  emptyText = `No ${name} found`,
  disabled = false,
}: Omit<SearchableComboboxProps, 'hint'>) {
  const [isOpen, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  // Case and outer spaces don't count: " Gen " searches for "gen". An empty search is part of any
  // text, so it finds all items.
  const query = search.trim().toLowerCase()
  // The three parts are searched as one text, so a pasted id finds its item, and "general team"
  // finds the label "General" with the description "Team chat".
  const found = items.filter(({ id, label, description = '' }) =>
    `${label} ${description} ${id}`.toLowerCase().includes(query),
  )
  // Counts the items found, not all items, since the list below is cut from those.
  const { drawn, onScroll } = useGrowingList(found.length)
  // A disabled box doesn't claim to be loading: its read may stay pending for as long as it is
  // turned off.
  const isUnread = value !== '' && !disabled && read.status === 'pending'
  // Falls back step by step: the item's label, then the loading text, then the id in short form,
  // so a value that isn't among the items stays visible. If this comes out empty, the button shows
  // the placeholder.
  const shown = items.find(({ id }) => id === value)?.label ?? (isUnread ? 'Loading…' : shortLongId(value))
  return (
    <Popover
      label={label}
      open={isOpen}
      onOpenChange={(next) => {
        setOpen(next)
        // Clears on opening as well as on closing. A pick closes the list through setOpen alone
        // and leaves its search text behind, which is gone by the next opening.
        setSearch('')
      }}
      className="flex w-(--radix-popover-trigger-width) flex-col overflow-hidden p-0"
      trigger={
        <button
          type="button"
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role, jsx-a11y/role-has-required-aria-props -- a select can't be searched, and the popover says what the button controls
          role="combobox"
          aria-expanded={isOpen}
          disabled={disabled}
          {...useFieldControl()}
          className={cn(controlClass, 'flex h-8 items-center gap-2 px-2.5 text-left')}
        >
          <span className={cn('min-w-0 flex-1 truncate', !value && 'text-faint-foreground')}>
            {shown || placeholder}
          </span>
          <ChevronsUpDown className="size-3.5 text-muted-foreground" />
        </button>
      }
    >
      <Command label={label}>
        <CommandInput value={search} onValueChange={setSearch} placeholder={placeholder} />
        <CommandList className="max-h-64" onScroll={onScroll}>
          <LoadedEntries query={read} name={name} items={items} empty={emptyText}>
            {found.slice(0, drawn).map(({ id, label, description }) => (
              <CommandItem
                key={id}
                value={id}
                trailing={id === value && <Check />}
                onSelect={() => {
                  // The id comes from the item itself, not from what the command list passes to
                  // the handler.
                  onChange(id)
                  setOpen(false)
                }}
              >
                <span className="block truncate">{label}</span>
                {description && (
                  <span className="block truncate text-xs text-muted-foreground">{description}</span>
                )}
              </CommandItem>
            ))}
          </LoadedEntries>
        </CommandList>
      </Command>
    </Popover>
  )
}
