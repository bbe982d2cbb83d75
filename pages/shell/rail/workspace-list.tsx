/*
 * Draws the workspace tiles, the button that unfolds the surplus ones and the link that adds a
 * workspace. The items are rebuilt from the auth context on each render, and the folded list, the
 * unread marks and the action of a press all derive from them. A drag reports two places, from
 * which the new order of company ids is made and handed to the auth context.
 */
import { ChevronDown, Plus } from 'lucide-react'
import { type RefObject, useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { reauthLoginUrl } from '@/auth/sign-in-links'
import { useAuth } from '@/core/accounts/auth-provider'
import { ROUTES } from '@/core/paths'
import { cn } from '@/ui/cn'
import { RailTooltip } from './rail-tile'
import { moveTo } from './tile-order'
import { useUnreadWorkspaces } from './unread-workspaces'
import { useTileDrag } from './use-tile-drag'
import {
  buildWorkspaceSwitcherItems,
  COLLAPSED_COUNT,
  collapsedItems,
  type WorkspaceSwitcherItem,
} from './workspace-items'
import { WorkspaceTile } from './workspace-tile'

/**
 * Takes the task first and the error later, so the result can go straight into `catch`; the
 * failure is logged and goes no further.
 */
const report = (what: string) => (error: unknown) => console.error(`[Dashboard] Failed to ${what}:`, error)

interface WorkspaceListProps {
  homePath: string
  /** The element in which the list scrolls. */
  scroller: RefObject<HTMLElement | null>
}

/** The workspaces of every signed-in account: one press leads into any of them. */
export function WorkspaceList({ homePath, scroller }: WorkspaceListProps) {
  const auth = useAuth()
  const navigate = useNavigate()
  const [isExpanded, setExpanded] = useState(false)
  const items = buildWorkspaceSwitcherItems(auth)
  const unread = useUnreadWorkspaces(items)
  const shown = isExpanded ? items : collapsedItems(items)
  // Zero or less when everything fits, and then no toggle is drawn. Six workspaces give 2.
  const surplus = items.length - COLLAPSED_COUNT
  const toggleLabel = isExpanded ? 'Show fewer workspaces' : `Show ${surplus} more workspaces`

  // The places count the tiles on the screen, so the move must work on `shown` and not on `items`.
  // If A, B, C and F show and F is dragged to the top, the ids passed on are F, A, B, C.
  const { listProps, tileProps } = useTileDrag(scroller, (from, to) =>
    auth.reorderWorkspaces(moveTo(shown, from, to).map(({ companyId }) => companyId)),
  )

  const open = ({ needsReauth, isActive, sessionId, companyId, email }: WorkspaceSwitcherItem) => {
    // The active item is tested before the session, since it belongs to the active account's
    // session too and would otherwise switch to the workspace already shown.
    if (needsReauth) void navigate(reauthLoginUrl(email, companyId))
    else if (isActive) void navigate(homePath)
    else if (sessionId === auth.activeAccountSessionId) auth.switchWorkspace(companyId)
    else auth.switchAccountSession(sessionId, companyId).catch(report('switch the account'))
  }
  // An account's only item cannot be removed, nor can the active one: with A open among A, B and
  // C, just B and C can. It counts in `items`, so folding the list changes nothing.
  const isRemovable = ({ id, isActive, sessionId }: WorkspaceSwitcherItem) =>
    !isActive && items.some((other) => other.sessionId === sessionId && other.id !== id)

  return (
    <>
      <ul {...listProps} className="flex flex-col items-center gap-2">
        {shown.map((item, place) => {
          // The id joins account and company, so as a key it stays unique when two accounts list
          // the same company. It also lets a tile keep its element in a new order, which the glide
          // needs, as it notes positions by element. The active tile gets no unread mark even if
          // the last answers, gathered before a switch, still name it.
          const { id, sessionId, companyId } = item
          return (
            <WorkspaceTile
              key={id}
              {...tileProps(place)}
              item={item}
              isAlone={items.length === 1}
              hasUnread={!item.isActive && unread.has(id)}
              onOpen={() => open(item)}
              onSignOut={() => void auth.signOutSession(sessionId).catch(report('sign out'))}
              onDisconnect={
                isRemovable(item)
                  ? () =>
                      void auth
                        .disconnectWorkspace(companyId, sessionId)
                        .catch(report('remove the workspace'))
                  : undefined
              }
            />
          )
        })}
      </ul>
      {surplus > 0 && (
        <RailTooltip label={toggleLabel}>
          <button
            type="button"
            aria-label={toggleLabel}
            aria-expanded={isExpanded}
            onClick={() => setExpanded(!isExpanded)}
            className="grid h-6 w-10 place-items-center rounded-md text-muted-foreground transition-colors hover:bg-hover hover:text-foreground"
          >
            <ChevronDown className={cn('transition-transform', isExpanded && 'rotate-180')} />
          </button>
        </RailTooltip>
      )}
      <RailTooltip label="Add workspace">
        <Link
          to={`${ROUTES.SELECT_WORKSPACE}?from=add-workspace`}
          aria-label="Add workspace"
          className="grid size-10 place-items-center rounded-xl border border-dashed border-border-strong text-muted-foreground transition-colors hover:border-border-control hover:text-foreground"
        >
          <Plus />
        </Link>
      </RailTooltip>
    </>
  )
}
