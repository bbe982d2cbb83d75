import { Check, Headphones, MessageSquare, Plug, ShieldCheck, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { UserAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { findOrgUser, orgUserImageUrl } from '@/ui/members'
import { messageSender } from './inbox-row-text'
import {
  type InboxNotification,
  isAskNotification,
  isMessageNotification,
  isRunCompletedNotification,
  isRunFailedNotification,
  notificationActorUserId,
  parseNotificationBody,
} from './notification-body'
import { approvalActionFromNotification, type Names } from './notification-texts'

const tints = {
  success: 'bg-success/10 text-success',
  warning: 'bg-warning/10 text-warning',
  danger: 'bg-danger/10 text-danger',
  muted: 'bg-muted text-muted-foreground',
}

const Tile = ({ tint, children }: { tint: keyof typeof tints; children: ReactNode }) => (
  <span aria-hidden className={cn('grid size-9 shrink-0 place-items-center rounded-full', tints[tint])}>
    {children}
  </span>
)

function ServiceLogo({ provider, fallback }: { provider?: string | null; fallback: ReactNode }) {
  const { getLogo } = useIntegrationLogos()
  return <IntegrationLogo src={getLogo(provider)} fallback={fallback} className="size-9 rounded-full p-2" />
}

/** Whom or what a notification comes from. */
export function InboxRowIcon({ notification, names }: { notification: InboxNotification; names: Names }) {
  const body = parseNotificationBody(notification)
  if (isMessageNotification(notification)) {
    const actorId = notificationActorUserId(notification)
    const user = findOrgUser(names.users ?? [], actorId)
    return (
      <UserAvatar
        label={messageSender(notification, names)}
        userId={user?.id ?? actorId}
        imageUrl={orgUserImageUrl(user)}
      />
    )
  }
  if (isAskNotification(notification))
    return (
      <Tile tint="warning">
        <MessageSquare />
      </Tile>
    )
  if (isRunCompletedNotification(notification))
    return (
      <Tile tint="success">
        <Check />
      </Tile>
    )
  if (isRunFailedNotification(notification))
    return (
      <Tile tint="danger">
        <X />
      </Tile>
    )
  if (body?.kind === 'jam_started')
    return (
      <Tile tint="success">
        <Headphones />
      </Tile>
    )
  const approval = approvalActionFromNotification(notification)
  if (approval) return <ServiceLogo provider={approval.provider} fallback={<ShieldCheck />} />
  if (body?.kind === 'integration_access_requested')
    return <ServiceLogo provider={body.provider} fallback={<Plug />} />
  return (
    <Tile tint="muted">
      <MessageSquare />
    </Tile>
  )
}
