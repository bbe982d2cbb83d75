/*
 * Builds a row's menu in three groups: changes to the conversation, the caller's extras, and
 * archiving last. An absent callback leaves out its item, and separators appear only between
 * groups that have something in them.
 */
import { Archive, GitFork, Pencil, Pin } from 'lucide-react'
import type { ReactNode } from 'react'
import { MenuItem, MenuSeparator } from '@/ui/menu'

interface ThreadRowMenuProps {
  isPinned: boolean
  onRename?: (() => void) | undefined
  onFork?: (() => void) | undefined
  onTogglePin?: (() => void) | undefined
  /** Stands between what changes the conversation's row and what takes it away. */
  extras?: ReactNode
  onArchive?: (() => void) | undefined
}

/** The items of a row's menu: those whose action is given. */
export function ThreadRowMenu({
  isPinned,
  onRename,
  onFork,
  onTogglePin,
  extras,
  onArchive,
}: ThreadRowMenuProps) {
  // Archiving is left out because this decides on the separators around it. With only onFork and
  // onArchive there is one line, above Archive; with onArchive alone there is none.
  const hasActions = Boolean(onRename || onFork || onTogglePin)
  return (
    <>
      {onRename && (
        <MenuItem icon={<Pencil />} onSelect={onRename}>
          Rename
        </MenuItem>
      )}
      {onFork && (
        <MenuItem icon={<GitFork />} onSelect={onFork}>
          Fork
        </MenuItem>
      )}
      {onTogglePin && (
        <MenuItem icon={<Pin className={isPinned ? 'fill-current' : undefined} />} onSelect={onTogglePin}>
          {isPinned ? 'Unpin' : 'Pin'}
        </MenuItem>
      )}
      {extras && hasActions && <MenuSeparator />}
      {extras}
      {onArchive && (hasActions || extras) && <MenuSeparator />}
      {onArchive && (
        <MenuItem icon={<Archive />} danger onSelect={onArchive}>
          Archive
        </MenuItem>
      )}
    </>
  )
}
