/*
 * Lists archived threads, searchable by title, to be restored at once or deleted after a second
 * question. The choice of a thread to delete swaps the list for that question. Both actions go
 * through run, which lets one call at a time reach the parent and then returns to the list. The
 * threads themselves come from the parent, so a row goes only when the parent passes a list
 * without it.
 */
import { Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { useNow } from '@/core/clock'
import type { AgentThread } from '@/core/records'
import { threadDisplayTitle } from '@/core/threads'
import { formatRelativeAge } from '@/core/time-text'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { SearchInput } from '@/ui/search-input'
import { EmptyState } from '@/ui/states'
import type { Threads } from '@/workspace/lists/thread-lists'

interface ArchivedThreadsDialogProps {
  onClose: () => void
  threads: Threads
  /**
   * Both calls have to resolve even when they fail, and tell the user themselves: run frees the
   * buttons only after the promise has resolved.
   */
  onRestore: (threadId: string) => Promise<void>
  onDelete: (threadId: string) => Promise<void>
}

/** Where archived agents are taken back, or deleted for good. */
export function ArchivedThreadsDialog({ onClose, threads, onRestore, onDelete }: ArchivedThreadsDialogProps) {
  // Lives beside the question about deleting, so the search is still there when the user cancels
  // and comes back to the list.
  const [query, setQuery] = useState('')
  const [toDelete, setToDelete] = useState<AgentThread | null>(null)
  // An id and not a mere flag, so that only the buttons of the row concerned are disabled.
  const [busyId, setBusyId] = useState<string | null>(null)
  // Renews the ages in the list every half minute.
  const now = useNow(30_000)

  // Blanks around the words don't count, though the field keeps them. Blanks alone are no search,
  // and every thread is shown.
  const wanted = query.trim()
  // Compares the title as it is displayed, so a thread is found by the words the user sees in its
  // row.
  const shown = threads.filter(({ title }) =>
    threadDisplayTitle(title).toLowerCase().includes(wanted.toLowerCase()),
  )

  /** One at a time. Each tells itself when it fails. */
  async function run(threadId: string, call: (threadId: string) => Promise<void>): Promise<void> {
    // The buttons of other rows stay enabled during a call, but a click on them ends here.
    if (busyId !== null) return
    setBusyId(threadId)
    await call(threadId)
    // Leads back from the question to the list. After a restore from the list there is usually
    // nothing to clear.
    setToDelete(null)
    setBusyId(null)
  }

  // Cancel goes back to the list, while closing this dialog in another way closes the whole, as
  // onOpenChange is the parent's onClose.
  if (toDelete)
    return (
      <Dialog
        open
        onOpenChange={onClose}
        title="Delete agent permanently"
        description={`This permanently deletes "${threadDisplayTitle(toDelete.title)}" and its messages. This cannot be undone.`}
        footer={
          <>
            <Button disabled={busyId !== null} onClick={() => setToDelete(null)}>
              Cancel
            </Button>
            <Button
              variant="danger"
              disabled={busyId !== null}
              onClick={() => void run(toDelete.id, onDelete)}
            >
              Delete permanently
            </Button>
          </>
        }
      />
    )
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="Archived agents"
      description={describe(threads.length, shown.length, wanted !== '')}
    >
      {threads.length > 0 && (
        <SearchInput
          label="Search archived agents"
          placeholder="Search archived agents…"
          value={query}
          onValueChange={setQuery}
          trailing={
            query && (
              <IconButton size="sm" label="Clear search" onClick={() => setQuery('')}>
                <X />
              </IconButton>
            )
          }
        />
      )}
      {threads.length === 0 ? (
        <EmptyState
          title="No archived agents"
          description="When you archive an agent, it will show up here so you can restore or delete it later."
        />
      ) : (
        shown.length === 0 && <EmptyState title="No matches" description={`Nothing matched “${wanted}”.`} />
      )}
      <ul className="-mx-2 mt-2 max-h-96 overflow-y-auto empty:hidden">
        {shown.map((thread) => {
          // Used for the row and for the label of its delete button, which tells the otherwise
          // equal buttons apart for screen readers.
          const title = threadDisplayTitle(thread.title)
          const age = formatRelativeAge(thread.archived_at, now)
          const isBusy = busyId === thread.id
          return (
            <li key={thread.id} className="flex items-center gap-1 rounded-lg px-2 py-1.5 hover:bg-hover">
              <span className="min-w-0 flex-1">
                <span className="block truncate">{title}</span>
                {age && (
                  <span title={age.full} className="text-xs text-muted-foreground">
                    {age.compact} ago
                  </span>
                )}
              </span>
              <Button
                size="sm"
                title="Restore agent"
                disabled={isBusy}
                onClick={() => void run(thread.id, onRestore)}
              >
                Restore
              </Button>
              <IconButton
                size="sm"
                label={`Delete ${title} permanently`}
                tooltip="Delete permanently"
                disabled={isBusy}
                onClick={() => setToDelete(thread)}
              >
                <Trash2 />
              </IconButton>
            </li>
          )
        })}
      </ul>
    </Dialog>
  )
}

/**
 * An empty archive is told first, so a search never reads 0 of 0. With 12 archived and 3 matching
 * it says 3 of 12 shown, and without a search 12 archived.
 */
function describe(total: number, shown: number, isSearching: boolean): string {
  if (total === 0) return 'Archived agents will appear here.'
  if (isSearching) return `${shown} of ${total} shown`
  return `${total} archived · restore to your active list or delete permanently`
}
