import { Archive, BellOff, GitFork, Pencil, Pin } from 'lucide-react'
import { type ReactNode, type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useHasDraft } from '@/core/stores/drafts'
import { type Rename, RenameField, useRenamedRow } from '@/projects/rename-field'
import { UnreadCount } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { IconButton } from '@/ui/icon-button'
import { ListRow } from '@/ui/list-row'
import { ContextMenu, MenuItem, MenuSeparator } from '@/ui/menu'
import './thread-row.css'

export interface ThreadRowProps {
  title: string
  /** Follows the title, less prominent. */
  titleSuffix?: string | undefined
  titleClassName?: string | undefined
  subtitle?: ReactNode
  leadingIcon?: ReactNode
  /** Stands before the row's marks, such as an age. */
  trailing?: ReactNode

  /** It is the open conversation, which is being read. */
  isActive?: boolean
  unreadCount?: number
  isPinned?: boolean
  /** The conversation doesn't notify, so it doesn't call for attention either. */
  muted?: boolean
  /** Under which an unsent text may be stored. */
  draftKey?: string | null

  onClick: () => void
  /** Warms the conversation before it opens. */
  onPrefetch?: (() => void) | undefined
  onTogglePin?: (() => void) | undefined
  onRename?: Rename | undefined
  onFork?: (() => void) | undefined
  /** Rejects when the conversation stays; else its row is taken from the list. */
  onArchive?: (() => Promise<void>) | undefined
  /** More items for the menu. */
  menuExtras?: ReactNode
  showArchiveOnHover?: boolean

  /** Higher, with a narrower place for the icon. */
  roomy?: boolean
}

/** One conversation in a list: an agent thread, a channel or a direct message. */
export function ThreadRow({
  title,
  titleSuffix,
  titleClassName,
  subtitle,
  leadingIcon,
  trailing,
  isActive = false,
  unreadCount = 0,
  isPinned = false,
  muted = false,
  draftKey = null,
  onClick,
  onPrefetch,
  onTogglePin,
  onRename,
  onFork,
  onArchive,
  menuExtras,
  showArchiveOnHover = true,
  roomy,
}: ThreadRowProps) {
  const { row, isRenaming, startRenaming, endRenaming } = useRenamedRow()
  const { isArchiving, archive } = useArchive(row, onArchive)
  const prefetching = usePrefetch(onPrefetch, isActive)
  const hasDraft = useHasDraft(draftKey)
  const unread = muted || isActive ? 0 : unreadCount
  const hasMarks = trailing || hasDraft || isPinned || muted || unread > 0
  const archiveOnHover = showArchiveOnHover ? archive : undefined
  const icon = leadingIcon && (
    <span className={cn('flex shrink-0 justify-center', roomy ? 'w-5' : 'w-8')}>{leadingIcon}</span>
  )

  if (isRenaming && onRename)
    return (
      <RenameField
        name={title}
        label="Thread name"
        leading={icon}
        onRename={onRename}
        failure="Couldn't rename the thread"
        onDone={endRenaming}
      />
    )
  const listRow = (
    <ListRow
      {...prefetching}
      ref={row}
      title={title}
      icon={icon}
      subtitle={subtitle}
      selected={isActive}
      unread={unread > 0}
      disabled={isArchiving}
      roomy={roomy}
      onClick={onClick}
      className={cn(
        muted && !isActive && 'text-faint-foreground hover:text-muted-foreground',
        isArchiving && 'motion-safe:animate-[archive-row-flash_180ms_ease-out]',
      )}
      trailing={
        !isArchiving &&
        hasMarks && (
          <>
            {hasDraft && <Mark label="Unsent draft" icon={<Pencil />} />}
            {isPinned && <Mark label="Pinned" icon={<Pin className="fill-current" />} />}
            {muted && <Mark label="Notifications off" icon={<BellOff />} />}
            <UnreadDot count={unread} />
            {/* At the end, where it stays whatever marks come and go. */}
            {trailing}
          </>
        )
      }
      actions={
        (onTogglePin || archiveOnHover) && (
          <>
            {onTogglePin && (
              <ThreadPinButton isPinned={isPinned} disabled={isArchiving} onClick={onTogglePin} />
            )}
            {archiveOnHover && <ThreadArchiveButton disabled={isArchiving} onClick={archiveOnHover} />}
          </>
        )
      }
    >
      <span className={titleClassName}>{title}</span>
      {titleSuffix && <span className="ml-1.5 font-normal text-muted-foreground">{titleSuffix}</span>}
    </ListRow>
  )

  const hasActions = Boolean(onRename || onFork || onTogglePin)
  if (!hasActions && !menuExtras && !archive) return listRow
  const menu = (
    <>
      {onRename && (
        <MenuItem icon={<Pencil />} onSelect={startRenaming}>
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
      {menuExtras && hasActions && <MenuSeparator />}
      {menuExtras}
      {archive && (hasActions || menuExtras) && <MenuSeparator />}
      {archive && (
        <MenuItem icon={<Archive />} danger onSelect={archive}>
          Archive
        </MenuItem>
      )}
    </>
  )
  return (
    <ContextMenu disabled={isArchiving} items={menu}>
      {listRow}
    </ContextMenu>
  )
}

/** How much of a conversation is unread. Draws nothing for none. */
function UnreadDot({ count }: { count: number }) {
  if (count <= 0) return null
  return (
    <DrawnImage label={`${count} unread`} title={`${count} unread`} className="flex">
      <UnreadCount count={count} />
    </DrawnImage>
  )
}

const Mark = ({ label, icon }: { label: string; icon: ReactNode }) => (
  <DrawnImage label={label} title={label} className="[&_.lucide]:size-3.5">
    {icon}
  </DrawnImage>
)

interface ThreadButtonProps {
  disabled: boolean
  onClick: () => void
}

function ThreadPinButton({ isPinned, disabled, onClick }: ThreadButtonProps & { isPinned: boolean }) {
  const verb = isPinned ? 'Unpin' : 'Pin'
  return (
    <IconButton size="sm" label={`${verb} thread`} tooltip={verb} disabled={disabled} onClick={onClick}>
      <Pin className={isPinned ? 'fill-current' : undefined} />
    </IconButton>
  )
}

function ThreadArchiveButton({ disabled, onClick }: ThreadButtonProps) {
  return (
    <IconButton size="sm" label="Archive thread" tooltip="Archive" disabled={disabled} onClick={onClick}>
      <Archive />
    </IconButton>
  )
}

/** The row flashes, and then its conversation is archived. */
function useArchive(row: RefObject<HTMLElement | null>, onArchive: ThreadRowProps['onArchive']) {
  const [isArchiving, setArchiving] = useState(false)
  const archive = async () => {
    if (isArchiving || !onArchive) return
    flushSync(() => setArchiving(true))
    // Where nothing moves, as with reduced motion, there is nothing to wait for.
    await Promise.allSettled(row.current!.getAnimations().map(({ finished }) => finished))
    try {
      await onArchive()
    } catch {
      // Whoever archives has told of it; the row can be used again.
      setArchiving(false)
    }
  }
  return { isArchiving, archive: onArchive && (() => void archive()) }
}

/** Passing over a row opens nothing, so it shouldn't load anything either. */
export const ROW_PREFETCH_DELAY_MS = 120

function usePrefetch(onPrefetch: (() => void) | undefined, isActive: boolean) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const cancel = useCallback(() => {
    clearTimeout(timer.current)
    timer.current = undefined
  }, [])
  useEffect(() => cancel, [cancel])
  if (!onPrefetch || isActive) return {}
  return {
    // A row that news moves below a resting pointer is entered, too, but nobody has gone to it.
    onPointerMove: () => {
      timer.current ??= setTimeout(onPrefetch, ROW_PREFETCH_DELAY_MS)
    },
    onPointerLeave: cancel,
    onFocusCapture: () => {
      // The timer still says that somebody rests here: what moves while they press asks for nothing more.
      clearTimeout(timer.current)
      onPrefetch()
    },
  }
}
