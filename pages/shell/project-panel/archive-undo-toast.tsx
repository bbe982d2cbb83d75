/*
 * Tells that a thread was archived and offers to undo it for six seconds. The parent draws it and
 * has to take it away when onDismiss is called.
 */
import { X } from 'lucide-react'
import { useTimeout } from '@/core/clock'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'

const ARCHIVE_UNDO_MS = 6000

interface ArchiveUndoToastProps {
  onUndo: () => void
  onDismiss: () => void
}

/** Offers for a moment to take an archived thread back. */
export function ArchiveUndoToast({ onUndo, onDismiss }: ArchiveUndoToastProps) {
  // Running out is the same as dismissing: the archiving stands.
  useTimeout(onDismiss, ARCHIVE_UNDO_MS, true)
  return (
    <output className="mx-2 mb-2 flex items-center gap-1 rounded-lg border bg-surface-raised py-1 pr-1 pl-3 shadow-raised">
      <span className="flex-1">Thread archived</span>
      <Button
        variant="ghost"
        size="sm"
        onClick={() => {
          // The undoing is started first and not waited for; the toast goes at once, whatever
          // comes of it.
          onUndo()
          onDismiss()
        }}
      >
        Undo
      </Button>
      <IconButton size="sm" label="Dismiss" onClick={onDismiss}>
        <X />
      </IconButton>
    </output>
  )
}
