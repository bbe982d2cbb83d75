/*
 * Shows the discussion that belongs to the message chosen in the panel store, in an aside with a
 * draggable edge. The store's message id drives the query, and its result decides between the
 * conversation, an error note and a spinner. The header bar goes through a portal and names the
 * author of the anchored message. Closing by button or by the edge calls the same `close` from the
 * store.
 */
import { CircleAlert, X } from 'lucide-react'
import { useDiscussionPanelStore } from '@/chat/place/discussion-panel'
import { useDiscussion } from '@/chat/place/discussions'
import { useOrgUsers, useProjects } from '@/core/data/shared-lists'
import type { MessageDiscussion } from '@/core/endpoints/discussions'
import type { OrgUser } from '@/core/records'
import { useAwaitedField } from '@/core/waiting-keys'
import { projectVisual } from '@/workspace/project-visual'
import { MemberAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { findOrgUser } from '@/ui/members'
import { AgentAvatarToneContext } from '@/ui/mascot'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { Spinner } from '@/ui/spinner'
import { headerTitleClass } from '@/ui/text-styles'
import { SidePanelPortal } from '@/workspace/layout-slots'
import { usePanelPlace } from '@/workspace/panel-place'
import { useStoredWidth } from '@/workspace/use-stored-width'
import { DiscussionConversation } from './discussion-conversation'
import { DiscussionExcerpt } from './discussion-excerpt'

const DISCUSSION_PANEL_DEFAULT_WIDTH = 420
const DISCUSSION_PANEL_MIN_WIDTH = 320
const DISCUSSION_PANEL_MAX_WIDTH = 960
/** How far below its least width it can be dragged: there it closes. */
const DISCUSSION_PANEL_CLOSE_OVERSHOOT = 80

/** What people say to each other about one message. */
export function DiscussionPanel() {
  const { messageId, close } = useDiscussionPanelStore()
  const { users } = useOrgUsers()
  const { data: discussion, error } = useDiscussion(messageId)
  // Counts as awaited until there is either data or an error, so a failed load does not leave it
  // waiting.
  useAwaitedField(!discussion && !error)
  // Undefined while either the discussion or the project list is still missing; the avatar tone
  // below is then undefined too.
  const project = useProjects().projects.find(({ id }) => id === discussion?.project_id)
  const edge = useStoredWidth({
    storageKey: 'orvel:discussion-panel-width',
    min: DISCUSSION_PANEL_MIN_WIDTH,
    max: DISCUSSION_PANEL_MAX_WIDTH,
    usual: DISCUSSION_PANEL_DEFAULT_WIDTH,
    isStrict: true,
    closing: { overshoot: DISCUSSION_PANEL_CLOSE_OVERSHOOT, close },
  })
  // A closing drag can take the width under the minimum. At 420 the second argument is 320, but at
  // 300 it is 300, so the least width passed on is not larger than the width itself.
  const { width, className, coversPage } = usePanelPlace(edge.width, Math.min(edge.width, edge.min))
  const panel = (
    <aside
      aria-label="Discussion"
      // The composer tells its height to the nearest of these: the page beside has one of its own.
      data-chat-composer-root
      style={{ width }}
      className={cn('flex flex-col border-l bg-surface-main', className)}
    >
      <SidePanelPortal width={width}>
        <div className="flex min-w-0 flex-1 items-center gap-2.5 pr-2 pl-4">
          <Header discussion={discussion} users={users} />
          <IconButton label="Close discussion" onClick={close}>
            <X />
          </IconButton>
        </div>
      </SidePanelPortal>
      {discussion ? (
        <DiscussionConversation discussion={discussion} />
      ) : error ? (
        <p role="alert" className="flex items-center gap-2 border-b bg-danger/5 px-4 py-2 text-danger">
          <CircleAlert />
          Could not open this discussion.
        </p>
      ) : (
        <Spinner label="Opening the discussion" className="m-auto text-muted-foreground" />
      )}
      {!coversPage && <PanelResizeRail {...edge} side="left" name="discussion panel" width={width} />}
    </aside>
  )
  // The agent looks as it does in the thread beside it.
  return (
    <AgentAvatarToneContext value={project && projectVisual(project).hueClass}>
      {panel}
    </AgentAvatarToneContext>
  )
}

interface HeaderProps {
  discussion: MessageDiscussion | undefined
  users: readonly OrgUser[]
}

/** Whose message it is, and how that begins. */
function Header({ discussion, users }: HeaderProps) {
  // Covers a failed load as well as a pending one, since both leave the discussion undefined.
  if (!discussion) return <h2 className={`${headerTitleClass} flex-1`}>Discussion</h2>
  // Without an anchor all four fields are undefined, which ends in the name "Someone" and an empty
  // excerpt.
  const { role, sender_user_id, sender_name, content } = discussion.anchor ?? {}
  const isAgent = role === 'assistant'
  const member = isAgent ? undefined : findOrgUser(users, sender_user_id)
  // The `||` lets blank names fall through: a member named "  " trims to an empty string and gives
  // way to `sender_name`. That also serves a sender who is not among the users.
  const name = isAgent ? 'Orvel' : member?.name?.trim() || sender_name || 'Someone'
  return (
    <>
      <MemberAvatar
        size="xs"
        shape={isAgent ? 'rounded' : 'circle'}
        isBot={isAgent}
        label={name}
        userId={member?.id ?? sender_user_id}
        member={member}
      />
      <div className="min-w-0 flex-1 leading-tight">
        <h2 className={`${headerTitleClass} truncate`}>{name}</h2>
        <DiscussionExcerpt content={content ?? ''} users={users} />
      </div>
    </>
  )
}
