/*
 * Draws one workspace as a list item: a button with its avatar, a context menu around it, and
 * small marks for unread content and a needed sign-in. It holds no state. What it shows follows
 * from the item and the flags, and each action goes back to the caller through a callback.
 */
import { LogOut, X } from 'lucide-react'
import type { ComponentProps } from 'react'
import { WorkspaceAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { ContextMenu, MenuItem } from '@/ui/menu'
import { RailTooltip, UnreadMark } from './rail-tile'
import { tileTexts, type WorkspaceSwitcherItem } from './workspace-items'

/**
 * Extends the props of the list item because whatever isn't named here is spread onto it, which
 * lets the list around it place and drag the tile.
 */
interface WorkspaceTileProps extends ComponentProps<'li'> {
  item: WorkspaceSwitcherItem
  /** There is no other workspace to tell it from. */
  isAlone: boolean
  /**
   * Shows the mark at the corner and also goes into the texts of the tile.
   */
  hasUnread: boolean
  onOpen: () => void
  /**
   * Offered only on an item with isSessionRepresentative set.
   */
  onSignOut: () => void
  /** Not for the last workspace of an account, which leaves by signing out. */
  onDisconnect: (() => void) | undefined
}

export function WorkspaceTile({
  item,
  isAlone,
  hasUnread,
  onOpen,
  onSignOut,
  onDisconnect,
  className,
  ...place
}: WorkspaceTileProps) {
  const { companyId, companyName, companyImageUrl, email, isActive, needsReauth } = item
  const { label, tooltip } = tileTexts(item, { isAlone, hasUnread })
  // A workspace without others gets neither the ring nor aria-current: isActive and isAlone both
  // true give false.
  const isMarked = isActive && !isAlone
  const menu = (
    <>
      {onDisconnect && (
        <MenuItem icon={<X />} onSelect={onDisconnect}>
          Remove workspace
        </MenuItem>
      )}
      {item.isSessionRepresentative && (
        <MenuItem icon={<LogOut />} onSelect={onSignOut}>
          Sign out of {email || companyName}
        </MenuItem>
      )}
    </>
  )
  // Disabled under exactly the condition that leaves both menu items out, so no empty menu opens.
  // An item added to the menu needs its condition here too.
  return (
    <ContextMenu items={menu} disabled={!onDisconnect && !item.isSessionRepresentative}>
      <li {...place} className={cn('group relative flex data-dragged:z-1', className)}>
        <RailTooltip label={tooltip}>
          <button
            type="button"
            aria-label={label}
            aria-current={isMarked || undefined}
            aria-keyshortcuts={isAlone ? undefined : 'Alt+ArrowUp Alt+ArrowDown'}
            onClick={onOpen}
            className={cn(
              'flex rounded-xl transition group-data-dragged:opacity-100 group-data-dragged:shadow-overlay group-data-dragged:outline-2 group-data-dragged:outline-ring',
              isMarked || 'hover:scale-105',
              // The focus shows around that ring, in a colour of its own.
              isMarked &&
                'ring-2 ring-ring ring-offset-2 ring-offset-surface-chrome focus-visible:outline-offset-4 focus-visible:outline-foreground',
              !isActive && !isAlone && 'opacity-85 hover:opacity-100',
              needsReauth && 'opacity-60 grayscale',
            )}
          >
            <WorkspaceAvatar companyId={companyId} name={companyName} imageUrl={companyImageUrl} />
          </button>
        </RailTooltip>
        {needsReauth && (
          <span className="pointer-events-none absolute -right-1 -bottom-1 grid size-4 place-items-center rounded-full bg-surface-raised text-muted-foreground ring-2 ring-surface-chrome">
            <LogOut className="size-2.5" />
          </span>
        )}
        {hasUnread && <UnreadMark className="pointer-events-none absolute -top-0.5 -right-0.5" />}
      </li>
    </ContextMenu>
  )
}
