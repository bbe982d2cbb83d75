/*
 * Shows which files of a message still have conflicting versions and leads to them, by opening a
 * single file or by handing the open conflicts to the review panel. What is open is derived from
 * the message's conflicts and the store's resolved keys, so settling one elsewhere shrinks the
 * card until it draws nothing. When the last one is settled, the card also opens that file.
 */
import { EllipsisVertical, GitMerge } from 'lucide-react'
import { Fragment, useMemo } from 'react'
import { useChange } from '@/core/use-change'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Menu, MenuItem, MenuSeparator } from '@/ui/menu'
import type { FileConflict } from '../engine/message/chat-message'
import { useConversationPlace } from '../place/conversation-place'
import { useFileConflictStore } from '../place/conflict-panel'
import { fileConflictKey, openConflictsOf } from '../engine/message/file-conflicts'

interface MergeConflictCardProps {
  conflicts: readonly FileConflict[]
  messageId: string
}

/** The files of an agent's turn that wait for somebody to say which version holds. */
export function MergeConflictCard({ conflicts, messageId }: MergeConflictCardProps) {
  const { projectId, sessionId, openFile } = useConversationPlace()
  const { resolvedKeys, openConflicts } = useFileConflictStore()
  const open = useMemo(
    () => openConflictsOf(messageId, conflicts, resolvedKeys),
    [messageId, conflicts, resolvedKeys],
  )
  // Made with the message's id, as the keys in `resolvedKeys` have to be for a settled conflict to
  // be recognised.
  const keyOf = (conflict: FileConflict) => fileConflictKey(messageId, conflict)

  useChange(resolvedKeys, () => {
    // The newest key is the last in the list. If it belongs to none of this card's conflicts,
    // nothing is found and no file opens.
    const settled = conflicts.find((conflict) => keyOf(conflict) === resolvedKeys.at(-1))
    // Until the last one is settled, the panel stays with the others.
    if (settled && open.length === 0) openFile?.(settled.path, { contentChanged: true })
  })

  // This has to come after the hooks, which React needs in each render; the effect above also
  // still runs for a card that has just become empty.
  if (open.length === 0) return null
  // Hands over the open conflicts alone. Without a project it does nothing, and the controls that
  // call it are disabled.
  const review = () => {
    if (projectId) openConflicts({ projectId, conflicts: open, messageId, sessionId })
  }
  return (
    <div
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an output holds no buttons
      role="status"
      className="flex items-center gap-3 rounded-lg border border-warning/40 bg-warning/5 px-3 py-2 text-base"
    >
      <GitMerge className="text-warning" />
      <div className="min-w-0 flex-1">
        <p className="font-semibold">
          {open.length === 1 ? '1 merge conflict' : `${open.length} merge conflicts`}
        </p>
        <p className="truncate text-sm text-muted-foreground">
          {open.map((conflict, place) => (
            <Fragment key={keyOf(conflict)}>
              {place > 0 && ' · '}
              <button
                type="button"
                title={conflict.path}
                onClick={() => openFile?.(conflict.path)}
                className="font-mono text-xs hover:text-foreground hover:underline"
              >
                {conflict.path}
              </button>
            </Fragment>
          ))}
        </p>
      </div>
      <Button onClick={review} disabled={!projectId}>
        Review
      </Button>
      <Menu
        trigger={
          <IconButton label="More conflict actions" disabled={!projectId}>
            <EllipsisVertical />
          </IconButton>
        }
      >
        <MenuItem onSelect={review}>Review all in panel</MenuItem>
        <MenuSeparator />
        {open.map((conflict) => (
          <MenuItem key={keyOf(conflict)} onSelect={() => openFile?.(conflict.path)}>
            {conflict.path}
          </MenuItem>
        ))}
      </Menu>
    </div>
  )
}
