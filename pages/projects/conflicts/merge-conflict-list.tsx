/*
 * Lists the open conflicts of a message as rows that fold, each with a resolver of its own. The
 * reported conflicts are first reduced by the keys that the shared store holds as resolved, and
 * what is left decides the rows, the count and the focus. When a resolver is done, its place is
 * noted and the caller told; the row goes once the props or the store no longer yield it. The
 * changed count then moves the keyboard focus to the row that took its place.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { FileConflict } from '@/chat/engine/message/chat-message'
import { fileConflictKey, openConflictsOf } from '@/chat/engine/message/file-conflicts'
import { useFileConflictStore } from '@/chat/place/conflict-panel'
import { cn } from '@/ui/cn'
import { ConflictResolver } from './conflict-resolver'
import type { ConflictSource } from './resolutions'

/**
 * In pixels, for the editor and for the spinner's box while the texts load. Binary conflicts have
 * no editor and get no height.
 */
const CONFLICT_EDITOR_HEIGHT = 440

interface MergeConflictListProps extends ConflictSource {
  conflicts: readonly FileConflict[]
  /** The conflict to look at first; see `fileConflictKey`. */
  focusKey?: string | undefined
  onResolved: (conflict: FileConflict) => void
}

export function MergeConflictList({
  conflicts: reported,
  focusKey,
  onResolved,
  ...source
}: MergeConflictListProps) {
  // One may have been settled while the tab lay beside another conversation.
  const { resolvedKeys } = useFileConflictStore()
  const conflicts = openConflictsOf(source.messageId, reported, resolvedKeys)
  const keyOf = (conflict: FileConflict) => fileConflictKey(source.messageId, conflict)
  // Holds the closed rows rather than the open ones, so a conflict that is new to the list starts
  // open.
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(() => new Set())
  const focused = useRef<HTMLLIElement>(null)
  const list = useRef<HTMLUListElement>(null)
  // Each toggle also forgets the keys of rows that have gone: with a and b closed and a settled
  // since, closing c leaves b and c.
  const setExpanded = (key: string, isExpanded: boolean) =>
    setCollapsed((known) => {
      // One that has left the list comes back expanded.
      const keys = new Set(conflicts.map(keyOf).filter((other) => known.has(other)))
      if (isExpanded) keys.delete(key)
      else keys.add(key)
      return keys
    })

  const count = conflicts.length
  // Changes with the key and with the count: settling one of three turns 'k|3' into 'k|2', which
  // opens the focused row again even if the user had closed it.
  const focus = `${focusKey}|${count}`
  const [shownFocus, setShownFocus] = useState('')
  // Sets state while rendering, so React renders again before it shows anything. The comparison is
  // what ends this, as the second pass finds both equal.
  if (focus !== shownFocus) {
    setShownFocus(focus)
    if (focusKey) setExpanded(focusKey, true)
  }
  useEffect(() => {
    if (!focusKey || count === 0) return undefined
    const frame = requestAnimationFrame(() =>
      focused.current?.scrollIntoView({ behavior: 'smooth', block: 'start' }),
    )
    // Drops a scroll that is still pending when the focus or the count changes, or the list goes.
    return () => cancelAnimationFrame(frame)
  }, [focusKey, count])

  /** The place of the conflict that was settled last. Who did so by keyboard goes on with the next one. */
  const settled = useRef(-1)
  useEffect(() => {
    // The row behind the settled one has moved up into its place. After place 1 of three rows,
    // min(1, 1) finds the former third; after place 2, min(2, 1) falls back to the last one left.
    // At -1 there is no such child, and nothing happens.
    const next = list.current?.children[Math.min(settled.current, count - 1)]
    // The focus falls to the body when the focused button leaves the page. If it is anywhere else,
    // the user has moved on and keeps it.
    if (document.activeElement === document.body) next?.querySelector('button')?.focus()
    // Otherwise a later change of the count that nobody made here would move the focus too.
    settled.current = -1
  }, [count])

  // Stands behind all hooks, which have to run in the same order at every render.
  if (count === 0) return <p className="m-auto p-6 text-muted-foreground">All conflicts resolved.</p>
  return (
    <section aria-label="Merge conflicts" className="min-h-0 flex-1 overflow-y-auto">
      <ul ref={list} className="flex flex-col gap-3 p-3">
        {conflicts.map((conflict, place) => {
          const key = keyOf(conflict)
          const isExpanded = !collapsed.has(key)
          const isFocused = key === focusKey
          return (
            <li
              key={key}
              ref={isFocused ? focused : undefined}
              className={cn('scroll-mt-3 rounded-lg border', isFocused && 'ring-1 ring-warning/60')}
            >
              <button
                type="button"
                aria-expanded={isExpanded}
                onClick={() => setExpanded(key, !isExpanded)}
                className={cn(
                  'sticky top-0 z-10 flex w-full items-center gap-2 rounded-lg bg-surface-raised px-3 py-2 text-left hover:bg-surface-sunken',
                  isExpanded && 'rounded-b-none border-b',
                )}
              >
                {isExpanded ? <ChevronDown /> : <ChevronRight />}
                <span className="min-w-0">
                  <span title={conflict.path} className="block truncate font-medium">
                    {conflict.path}
                  </span>
                  <span
                    title={conflict.conflictPath}
                    className="block truncate text-sm text-muted-foreground"
                  >
                    vs {conflict.conflictPath}
                  </span>
                </span>
              </button>
              {/* Collapsed, it keeps what was written into it. */}
              <div className={isExpanded ? undefined : 'hidden'}>
                <ConflictResolver
                  {...source}
                  conflict={conflict}
                  onResolved={(resolved) => {
                    // Has to come before `onResolved`, which may shrink the list and so set off
                    // the effect that reads it.
                    settled.current = place
                    onResolved(resolved)
                  }}
                  hidePathLabels
                  editorHeight={conflict.reason === 'binary' ? undefined : CONFLICT_EDITOR_HEIGHT}
                />
              </div>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
