import { BellOff } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { Link } from 'react-router'
import { useNow } from '@/core/clock'
import { outdateToolsProfiles } from '@/core/data/mcp'
import { messagesApi } from '@/core/endpoints/messages'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { formatDateTime } from '@/core/time-text'
import { openJamPopup } from '@/jam/call-windows'
import { Button, buttonClass } from '@/ui/button'
import { EmptyState } from '@/ui/states'
import { DetailBadge } from './detail-badges'
import { DetailBody } from './detail-panels'
import { LoadingBars, idBeginning, UserChip } from './detail-parts'
import { detailLink, detailSubject, openAccessRequest, targetOf } from './detail-texts'
import { markNotificationRead } from './inbox'
import { isJamItem, isWaiting } from './inbox-item'
import { knownNotifications, useInboxStore } from './inbox-store'
import type { InboxNotification } from './notification-body'
import { decideAccess } from './use-inbox-decision'
import { useDetailPlace, useNotificationDetails } from './use-notification-details'

interface NotificationDetailProps {
  notificationId: string
  /** The user goes on to what the notification is about. */
  onLeave: () => void
}

/** One notification in full, in which the user can finish what it asks for. */
export function NotificationDetail({ notificationId, onLeave }: NotificationDetailProps) {
  const notification = useInboxStore((inbox) =>
    knownNotifications(inbox).find(({ id }) => id === notificationId),
  )
  const isLoading = useInboxStore(({ status }) => status === 'loading')
  if (notification)
    return <KnownNotification key={notificationId} notification={notification} onLeave={onLeave} />
  if (isLoading)
    return (
      <div className="p-6">
        <output className="sr-only">Loading</output>
        <LoadingBars />
      </div>
    )
  return <NotificationUnavailable />
}

const NotificationUnavailable = () => (
  <EmptyState
    icon={<BellOff />}
    title="Notification unavailable"
    description="This notification isn't in your recent inbox."
  />
)

interface KnownNotificationProps extends Pick<NotificationDetailProps, 'onLeave'> {
  notification: InboxNotification
}

function KnownNotification({ notification, onLeave }: KnownNotificationProps) {
  const { id, isRead } = notification
  const { details, isLoading, tell } = useNotificationDetails(notification)
  const place = useDetailPlace(details)
  useEffect(() => {
    if (!isRead) void markNotificationRead(id)
  }, [id, isRead])

  const toolCall = useToolCallDecision(id, details, tell)
  const access = useAccessDecision(id, details, tell)
  const jam = useJoin(details)
  return (
    <div className="flex flex-col gap-5 p-6">
      <NotificationDetailHeader notification={notification} details={details} place={place} />
      <DetailBody
        notification={notification}
        details={details}
        isLoading={isLoading}
        error={toolCall.error || access.error || jam.error}
        onToolCallUpdated={(snapshot) => void tell({ snapshot })}
      />
      <DetailFooter
        link={detailLink(details, place.projectId)}
        onLeave={onLeave}
        onJoin={jam.join}
        decisions={toolCall.buttons || access.buttons}
      />
    </div>
  )
}

interface NotificationDetailHeaderProps {
  notification: InboxNotification
  details: InboxItemDetails
  place: ReturnType<typeof useDetailPlace>
}

function NotificationDetailHeader({ notification, details, place }: NotificationDetailHeaderProps) {
  const { kind, snapshot, payload, access_request: request } = details
  const subject = detailSubject(notification, details)
  const project = place.projectName ?? (place.projectId && idBeginning(place.projectId))
  const sessionId = payload?.session_id || details.run?.session_id
  const thread = place.threadTitle || payload?.thread_title || (sessionId && idBeginning(sessionId))
  const where = [project, thread === subject ? null : thread].filter(Boolean).join(' / ')
  const now = new Date(useNow(0, false)).toISOString()
  const when = snapshot?.created_at ?? notification.createdAt ?? now

  const isFromSomebody = kind === 'message' || kind === 'integration_access' || isJamItem(details)
  const actor = isFromSomebody
    ? request?.requester_id || payload?.actor_user_id
    : kind !== 'approval' && snapshot?.requested_by_user_id
  return (
    <header className="flex flex-col gap-1.5 pr-8">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <h2 className="min-w-0 text-lg font-semibold wrap-anywhere">{subject}</h2>
        <DetailBadge details={details} />
      </div>
      <p className="flex flex-wrap items-center gap-x-1.5 text-sm text-muted-foreground">
        {where && (
          <>
            <span className="min-w-0 truncate">{where}</span>
            <span aria-hidden>·</span>
          </>
        )}
        <time dateTime={when} title={when}>
          {formatDateTime(when)}
        </time>
        {actor && (
          <>
            <span aria-hidden>·</span>
            {isFromSomebody ? 'from' : 'requested by'}
            <UserChip userId={actor} />
          </>
        )}
      </p>
    </header>
  )
}

interface DetailFooterProps {
  link: ReturnType<typeof detailLink>
  onLeave: () => void
  /** The call is live. */
  onJoin: (() => void) | null
  decisions: ReactNode
}

function DetailFooter({ link, onLeave, onJoin, decisions }: DetailFooterProps) {
  if (!link && !onJoin && !decisions) return null
  const main = onJoin ? (
    <Button variant="primary" onClick={onJoin}>
      Join jam
    </Button>
  ) : (
    link && (
      <Link
        to={link.path}
        onClick={onLeave}
        className={buttonClass({ variant: decisions ? 'ghost' : 'primary' })}
      >
        {link.label}
      </Link>
    )
  )
  return (
    <footer className="flex flex-wrap items-center gap-2 border-t pt-4">
      <div className={decisions ? 'mr-auto' : 'ml-auto'}>{main}</div>
      {decisions}
    </footer>
  )
}

type Tell = ReturnType<typeof useNotificationDetails>['tell']

const TOOL_CALL_DECISIONS = [
  { action: 'deny', needs: 'reject', text: 'Deny', send: messagesApi.denyToolCall },
  {
    action: 'allow_always',
    needs: 'allow_always',
    text: 'Allow always',
    send: messagesApi.allowAlwaysToolCall,
  },
  { action: 'approve', needs: 'allow', text: 'Approve', send: messagesApi.approveToolCall },
] as const

type ToolCallDecision = (typeof TOOL_CALL_DECISIONS)[number]

function useToolCallDecision(
  notificationId: string,
  { kind, payload, snapshot }: InboxItemDetails,
  tell: Tell,
) {
  const toolCallId = payload?.tool_call_id || snapshot?.tool_call_id
  const { mutate, isPending, variables, error } = useCachedMutation({
    mutationFn: ({ send }: ToolCallDecision) => send(toolCallId!),
    onSuccess: async (decided, { action }) => {
      if (action === 'allow_always') outdateToolsProfiles()
      await markNotificationRead(notificationId)
      await tell({ snapshot: decided })
    },
    // Somebody else may have decided.
    onError: () => tell({}),
  })
  const isOpen = kind === 'approval' && isWaiting(snapshot?.status) && Boolean(toolCallId)
  const offered = isOpen
    ? TOOL_CALL_DECISIONS.filter(({ needs }) => snapshot?.viewer_actions?.includes(needs))
    : []
  return {
    error: error && (error.message || `Failed to ${variables?.action} tool call`),
    buttons: offered.length > 0 && (
      <ApprovalActions
        choices={offered}
        pending={isPending ? variables : undefined}
        onChoose={(decision) => mutate(decision)}
      />
    ),
  }
}

const ACCESS_DECISIONS = [
  { action: 'deny', text: 'Deny' },
  { action: 'approve', text: 'Approve access' },
] as const

type AccessDecision = (typeof ACCESS_DECISIONS)[number]

function useAccessDecision(notificationId: string, details: InboxItemDetails, tell: Tell) {
  const request = openAccessRequest(details)
  const { mutate, isPending, variables, error } = useCachedMutation({
    mutationFn: async ({ action }: AccessDecision) => {
      const { integrationId, id } = request!
      const answer = await decideAccess(integrationId, id!, action)
      // Taken without a word; the details tell what came of it.
      if (!answer?.status) return undefined
      const { status, requester_id, requester_name } = answer
      const { provider, connection_label } = details.access_request ?? {}
      return {
        id,
        status,
        requester_id,
        requester_name,
        provider,
        connection_label,
        integration_id: integrationId,
      }
    },
    onSuccess: async (access_request) => {
      await markNotificationRead(notificationId)
      await tell({ access_request })
    },
    // Somebody else may have decided.
    onError: () => tell({}),
  })
  return {
    error: error && (error.message || `Failed to ${variables?.action} access request`),
    buttons: request && (
      <ApprovalActions
        choices={ACCESS_DECISIONS}
        pending={isPending ? variables : undefined}
        onChoose={(decision) => {
          if (request.id) mutate(decision)
        }}
      />
    ),
  }
}

interface ApprovalActionsProps<Choice> {
  choices: readonly Choice[]
  /** The one that is being carried out. */
  pending: Choice | undefined
  onChoose: (choice: Choice) => void
}

/** The last one is the one that lets things go on. */
const ApprovalActions = <Choice extends { action: string; text: string }>({
  choices,
  pending,
  onChoose,
}: ApprovalActionsProps<Choice>) =>
  choices.map((choice) => (
    <Button
      key={choice.action}
      variant={choice.action === 'approve' ? 'primary' : 'secondary'}
      busy={pending?.action === choice.action}
      disabled={pending !== undefined && pending.action !== choice.action}
      onClick={() => onChoose(choice)}
    >
      {choice.text}
    </Button>
  ))

function useJoin(details: InboxItemDetails) {
  const [isRefused, setRefused] = useState(false)
  const { type, id } = targetOf(details)
  const isLive = isJamItem(details) && details.jam?.status === 'active'
  const join = () => {
    if ((type === 'topic' || type === 'dm') && id) setRefused(openJamPopup(type, id) === null)
  }
  return { join: isLive ? join : null, error: isRefused ? 'Allow pop-ups to join jams.' : null }
}
