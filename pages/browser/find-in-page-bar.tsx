/*
 * Draws the search field for the visited page, with the match count and buttons to step and close.
 * The query, the counts and the open flag belong to the owner: typing and stepping only call back,
 * and the results return as props. A typed change starts a new search, while Enter and the arrow
 * buttons go on with the present one.
 */
import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { IconButton } from '@/ui/icon-button'
import type { FindOptions } from './browser-profile'

interface FindInPageBarProps {
  open: boolean
  query: string
  activeMatch: number
  totalMatches: number
  onQueryChange: (text: string) => void
  onFind: (text: string, options: FindOptions) => void
  onClose: () => void
}

/** Stands above the page, not on it: whatever the pages draw there, the visited site would cover. */
export function FindInPageBar({
  open,
  query,
  activeMatch,
  totalMatches,
  onQueryChange,
  onFind,
  onClose,
}: FindInPageBarProps) {
  const field = useRef<HTMLInputElement>(null)
  // Each opening selects the old query, so typing replaces it.
  useEffect(() => {
    if (!open) return
    field.current?.focus()
    field.current?.select()
  }, [open])
  // This return has to stay below the hooks, which React needs in the same order on each render.
  if (!open) return null

  // Only the two arrow buttons heed this; Enter still asks for a search.
  const hasNone = totalMatches === 0
  const step = (forward: boolean) => onFind(query, { forward, findNext: true })
  const onKeyDown = (event: KeyboardEvent) => {
    // With these an input method ends its own work first.
    if (event.nativeEvent.isComposing || (event.key !== 'Escape' && event.key !== 'Enter')) return
    event.preventDefault()
    // Enter steps forward, and with Shift held it steps back.
    if (event.key === 'Escape') onClose()
    else step(!event.shiftKey)
  }
  return (
    <div className="mb-1 flex h-8 max-w-full items-center gap-0.5 self-end rounded-lg border bg-surface-raised pr-1 pl-2.5 has-[input:focus]:border-ring">
      <input
        ref={field}
        value={query}
        placeholder="Find in page"
        aria-label="Find in page"
        onChange={({ target }) => {
          onQueryChange(target.value)
          // Takes the text from the field, as the query prop still holds the previous one during
          // this event.
          onFind(target.value, { findNext: false })
        }}
        onKeyDown={onKeyDown}
        className="w-44 min-w-0 text-sm outline-none placeholder:text-faint-foreground"
      />
      <output className="min-w-12 px-1 text-right text-xs text-muted-foreground tabular-nums">
        {query && (totalMatches > 0 ? `${activeMatch}/${totalMatches}` : '0/0')}
      </output>
      <IconButton size="sm" label="Previous" tooltipSide="top" disabled={hasNone} onClick={() => step(false)}>
        <ChevronUp />
      </IconButton>
      <IconButton size="sm" label="Next" tooltipSide="top" disabled={hasNone} onClick={() => step(true)}>
        <ChevronDown />
      </IconButton>
      <IconButton size="sm" label="Close" tooltipSide="top" onClick={onClose}>
        <X />
      </IconButton>
    </div>
  )
}
