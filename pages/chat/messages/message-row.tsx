/** One message of a list: who says it, when, and what. */
import { CirclePause, Clock, MessagesSquare } from 'lucide-react'
import { createContext, memo, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { formatTime } from '@/core/time-text'
import type { OrgUser } from '@/core/records'
import { MemberAvatar, UserAvatar } from '@/ui/avatar'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { AgentMascotAvatar } from '@/ui/mascot'
import { findOrgUser } from '@/ui/members'
import { messageTextClass, typedLinesClass } from '@/ui/text-styles'
import { Tooltip } from '@/ui/tooltip'
import { isLocalEcho, isToolCallAwaitingApproval } from '../engine/message/message-status'
import { AgentStreamStatus } from '../activity/stream-status'
import { useProfilePopover } from '../place/profile-popover'
import type { ChatMessage } from '../engine/message/chat-message'
import { recentlyFinishedStreaming } from '../markup/revealed-text'
import { AGENT_REACTIONS, MessageActionBar } from './message-action-bar'
import { MessageBody } from './message-body'
import { MessageBoundary } from './message-boundary'
import { MessageReactions } from './message-reactions'
import { type OfferedActions, rowActions } from './row-actions'

/**
 * 'inset' moves the hover surface in by mx-2 and takes px-4 instead of px-6: 0.5rem outside and
 * 1rem inside make the same 1.5rem as 'bleed', so the text starts at the same place in both.
 */
export type RowHover = 'bleed' | 'inset'

/** What the rows of a list share. Its functions stay the same ones while the list stands. */
export interface RowHost {
  orgUsers: readonly OrgUser[]
  rowHover: RowHover
  timeZone: string
  /**
   * Together with a message it decides in rowActions what a row lets the viewer do. It also
   * carries the viewer's id, by which their own reactions are marked.
   */
  offered: OfferedActions
  toggleReaction: (messageId: string, emoji: string) => void
  sendAgain: (messageId: string) => void
  /** What the clipboard gets. */
  copyText: (message: ChatMessage) => string
  startDiscussion: (messageId: string) => void
  startEdit: (message: ChatMessage) => void
  forward: (message: ChatMessage, senderName: string) => void
}

/**
 * There is no usable default: the parts of a row read it with a non-null assertion, so a row
 * outside a provider throws at its first render. A new value redraws the rows in spite of their
 * memo.
 */
export const RowHostContext = createContext<RowHost | null>(null)

interface MessageRowProps {
  /**
   * A change has to come as a new object. The memo compares by identity, and so does
   * MessageBoundary when it decides whether to try a failed message again.
   */
  message: ChatMessage
  senderName: string
  /** The first one under its avatar. */
  isFirst: boolean
  isHighlighted: boolean
  isEditing: boolean
  /** Of its discussion. */
  replyCount: number
}

/**
 * Reads the store at the time of the click, so that rows don't subscribe to the popover and redraw
 * when it opens. Someone who isn't among the members is still opened, by the id that the message
 * gives.
 */
const openProfileOf = (userId: string, orgUsers: readonly OrgUser[]) =>
  useProfilePopover.getState().openProfile(findOrgUser(orgUsers, userId)?.id ?? userId)

interface SenderAvatarProps extends Pick<MessageRowProps, 'message' | 'senderName'> {
  /** The agent has written the message a moment ago. */
  hasJustFinished: boolean
}

/**
 * The first case that fits wins: a user with an account gets a button that opens the profile, then
 * an icon emoji goes before an image address. Only the last case plays the settling animation.
 */
function SenderAvatar({ message, senderName, hasJustFinished }: SenderAvatarProps) {
  const { orgUsers } = useContext(RowHostContext)!
  const { isUser, senderUserId, senderIconEmoji, senderIconUrl, senderIsAgent } = message
  if (isUser && senderUserId) {
    const user = findOrgUser(orgUsers, senderUserId)
    return (
      <button
        type="button"
        tabIndex={-1} // the name beside it does the same
        aria-label={`View profile for ${senderName}`}
        onClick={() => openProfileOf(senderUserId, orgUsers)}
        className="rounded-full"
      >
        <MemberAvatar label={senderName} userId={senderUserId} member={user} />
      </button>
    )
  }
  if (senderIconEmoji) {
    return (
      <DrawnImage
        label={senderName}
        className="inline-flex size-9 items-center justify-center rounded-lg bg-muted text-xl"
      >
        {senderIconEmoji}
      </DrawnImage>
    )
  }
  return (
    <UserAvatar
      label={senderName}
      imageUrl={senderIconUrl}
      shape="rounded"
      isBot={!isUser || senderIsAgent}
      className={cn(hasJustFinished && 'agent-settle-in')}
    />
  )
}

const StoppedBadge = () => (
  <Tooltip label="This request did not complete" side="top">
    <span>
      <Badge tone="danger" icon={<CirclePause />}>
        Stopped
      </Badge>
    </span>
  </Tooltip>
)

/** For a message that the backend doesn't have yet. Most are there before this shows. */
const UnsentMark = ({ className }: { className?: string }) => (
  <DrawnImage
    label="Not sent yet"
    title="Not sent yet"
    className={cn('animate-[veil-in_150ms_1s_both] text-muted-foreground [&_.lucide]:size-3.5', className)}
  >
    <Clock />
  </DrawnImage>
)

/**
 * A message from the user side with neither an account nor the agent flag gets the App badge. The
 * clock is left out once isUnsent is set, as RowFurniture then says "Not sent" and offers to send
 * again.
 */
function SenderLine({ message, senderName }: Pick<MessageRowProps, 'message' | 'senderName'>) {
  const { orgUsers, timeZone } = useContext(RowHostContext)!
  const { isUser, senderUserId, senderIsAgent, timestamp, editedAt } = message
  return (
    <>
      {isUser && senderUserId ? (
        <button
          type="button"
          onClick={() => openProfileOf(senderUserId, orgUsers)}
          className="truncate font-semibold hover:underline"
        >
          {senderName}
        </button>
      ) : (
        <span className="truncate font-semibold">{senderName}</span>
      )}
      {isUser && !senderUserId && !senderIsAgent && <Badge>App</Badge>}
      <span className="shrink-0 text-xs text-muted-foreground">
        {formatTime(timestamp, timeZone)}
        {editedAt && ' (edited)'}
      </span>
      {isLocalEcho(message) && !message.isUnsent && <UnsentMark className="self-center" />}
    </>
  )
}

interface RowFurnitureProps extends MessageRowProps {
  /** The pointer or the focus has been in the row. */
  isAwake: boolean
  /**
   * Unlike isAwake it goes back to false, as soon as the focus leaves.
   */
  hasKeyFocus: boolean
}

function RowFurniture({
  message,
  senderName,
  isEditing,
  replyCount,
  isAwake,
  hasKeyFocus,
}: RowFurnitureProps) {
  const host = useContext(RowHostContext)!
  const { id, isUser, reactions } = message
  const can = rowActions(message, host.offered)
  // Comes before the check of what is allowed: a message that wasn't sent gets the button to send
  // it again and neither reactions nor an action bar, whatever rowActions says.
  if (message.isUnsent)
    return (
      <p className="mt-1 flex items-center gap-2 text-sm text-danger">
        Not sent
        <Button size="sm" onClick={() => host.sendAgain(id)}>
          Send again
        </Button>
      </p>
    )
  // This one permission covers all that follows: without it there is no link to the replies and no
  // action bar either, even if copying or editing were allowed.
  if (!can.react) return null
  const toggleReaction = (emoji: string) => host.toggleReaction(id, emoji)
  return (
    <>
      <MessageReactions
        reactions={reactions}
        currentUserId={host.offered.currentUserId}
        orgUsers={host.orgUsers}
        onToggleReaction={toggleReaction}
      />
      {can.discuss && replyCount > 0 && (
        <button
          type="button"
          onClick={() => host.startDiscussion(id)}
          className="mt-1 inline-flex items-center gap-1.5 text-sm font-medium text-primary hover:underline"
        >
          <MessagesSquare className="size-3.5" />
          {replyCount} {replyCount === 1 ? 'reply' : 'replies'}
        </button>
      )}
      {!isEditing && (
        <MessageActionBar
          isAwake={isAwake}
          hasKeyFocus={hasKeyFocus}
          isInset={host.rowHover === 'inset'}
          quickEmojis={isUser ? undefined : AGENT_REACTIONS}
          onToggleReaction={toggleReaction}
          copyText={can.copy ? () => host.copyText(message) : undefined}
          onStartDiscussion={can.discuss ? () => host.startDiscussion(id) : undefined}
          onForward={() => host.forward(message, senderName)}
          onEdit={can.edit ? () => host.startEdit(message) : undefined}
        />
      )}
    </>
  )
}

export const MessageRow = memo((props: MessageRowProps) => {
  const { message, senderName, isFirst, isHighlighted, isEditing } = props
  const { orgUsers, rowHover, timeZone } = useContext(RowHostContext)!
  // Nothing sets it back, so the row stays awake while it is mounted, also after the pointer has
  // left.
  const [isAwake, setIsAwake] = useState(false)
  /** A click leaves the focus behind, too, but whoever uses the pointer has moved on. */
  const [hasKeyFocus, setHasKeyFocus] = useState(false)
  const row = useRef<HTMLDivElement>(null)
  // React tells of no blur while it takes elements away.
  const noteLostFocus = () => {
    // When a focused button is removed, the browser's active element is no longer inside the row,
    // and the mark has to go. Asking for hasKeyFocus first keeps rows without it from looking at
    // the document.
    if (hasKeyFocus && !row.current!.contains(document.activeElement)) setHasKeyFocus(false)
  }
  // Runs after each render, without a list of dependencies, as any of them may have removed the
  // focused element. It can't go round in circles: once the flag is false, it sets nothing.
  useEffect(noteLostFocus)
  const { id, isUser, status, timestamp, editedAt, toolDetails, agentTrace, activityLabel } = message
  // A message of a user never counts as live, even if it is marked as streaming.
  const isLiveAgent = !isUser && Boolean(message.isStreaming)
  const hasJustFinished = !isUser && recentlyFinishedStreaming(id, isLiveAgent)
  // While the stream still runs, the status alone doesn't bring up the badge.
  const isStopped = status === 'stopped' && !message.isStreaming
  const waitsForApproval = toolDetails?.some(isToolCallAwaitingApproval) ?? false
  // Decides only how high the status line is: h-6 above content, otherwise h-9, the height of the
  // mascot beside it. A message of blanks with no stream status, no waiting approval and no
  // message step in the trace counts as empty and gets h-9.
  const hasLiveContent =
    isLiveAgent &&
    (message.message.trim() !== '' ||
      Boolean(message.streamStatus?.trim()) ||
      waitsForApproval ||
      (agentTrace?.some(({ type }) => type === 'message') ?? false))

  // The order counts. A live answer shows the mascot even when it isn't the first under its
  // avatar. A later row has no SenderLine to hold the clock of an unsent echo, so the clock stands
  // here; the remaining rows show their time on hover.
  let left: ReactNode
  if (isLiveAgent) left = <AgentMascotAvatar waiting={waitsForApproval} className="size-9" />
  else if (isFirst) left = <SenderAvatar {...{ message, senderName, hasJustFinished }} />
  else if (isLocalEcho(message) && !message.isUnsent)
    left = <UnsentMark className="flex h-6 items-center self-end" />
  else
    left = (
      // Wider than its column in some languages: it takes no room, so that it can't push the rows apart.
      <span className="-mr-1.5 h-0 self-end pt-1.5 text-right text-2xs leading-3 whitespace-nowrap text-muted-foreground opacity-0 group-hover/message:opacity-100">
        {formatTime(timestamp, timeZone)}
        {editedAt && <span className="block">(edited)</span>}
      </span>
    )

  // Focus and blur events bubble in React, so those of the buttons and fields inside arrive here
  // as well. When the focus moves within the row, onBlur clears the mark and onFocus decides anew.
  return (
    <div
      ref={row}
      data-message-id={id}
      onPointerEnter={() => setIsAwake(true)}
      onFocus={({ target }) => {
        setIsAwake(true)
        // The target is the element that got the focus, not the row. The browser judges it: a
        // button clicked with the mouse usually doesn't match, while a text field matches even
        // after a click.
        setHasKeyFocus(target.matches(':focus-visible'))
      }}
      onBlur={() => setHasKeyFocus(false)}
      className={cn(
        'group/message relative grid grid-cols-[2.25rem_minmax(0,1fr)] gap-x-3 px-6 pb-1 hover:bg-hover',
        isFirst || isLiveAgent ? 'mt-2.5 pt-2' : 'pt-0.5',
        rowHover === 'inset' && 'mx-2 rounded-lg px-4',
        hasKeyFocus && 'bg-hover',
        isHighlighted && 'message-search-highlight',
        isEditing && 'bg-primary-soft',
        isStopped && isUser && 'opacity-95',
      )}
    >
      <div className="flex flex-col">{left}</div>
      <div className="min-w-0">
        {isLiveAgent ? (
          <div className={cn('flex items-center', hasLiveContent ? 'h-6' : 'h-9')}>
            <AgentStreamStatus trace={agentTrace} toolDetails={toolDetails} activityLabel={activityLabel} />
          </div>
        ) : (
          (isFirst || isStopped) && (
            <div className="flex h-6 items-baseline gap-2">
              {isFirst && <SenderLine message={message} senderName={senderName} />}
              {isStopped && <StoppedBadge />}
            </div>
          )
        )}
        <div className={cn('flex flex-col gap-2', messageTextClass, isUser && typedLinesClass)}>
          <MessageBoundary message={message}>
            <MessageBody msg={message} orgUsers={orgUsers} />
          </MessageBoundary>
        </div>
        <RowFurniture {...props} isAwake={isAwake} hasKeyFocus={hasKeyFocus} />
      </div>
    </div>
  )
})
