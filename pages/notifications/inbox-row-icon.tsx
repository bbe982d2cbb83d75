import type { ReactNode } from 'react'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { UserAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { findOrgUser, orgUserImageUrl } from '@/ui/members'
import { type InboxNotification, notificationActorUserId, notificationFields } from './notification-body'
import { kindOf } from './notification-kinds'
import { type Names, notificationActor } from './notification-texts'

const tints = {
  success: 'bg-success/10 text-success',
  warning: 'bg-warning/10 text-warning',
  danger: 'bg-danger/10 text-danger',
  muted: 'bg-muted text-muted-foreground',
}

function ServiceLogo({ provider, fallback }: { provider?: string | undefined; fallback: ReactNode }) {
  const { getLogo } = useIntegrationLogos()
  return <IntegrationLogo src={getLogo(provider)} fallback={fallback} className="size-9 rounded-full p-2" />
}

/** Whom or what a notification comes from. */
export function InboxRowIcon({ notification, names }: { notification: InboxNotification; names: Names }) {
  const { picture } = kindOf(notification)
  if (picture === 'person') {
    const actorId = notificationActorUserId(notification)
    const user = findOrgUser(names.users ?? [], actorId)
    return (
      <UserAvatar
        label={notificationActor(notification, names)}
        userId={user?.id ?? actorId}
        imageUrl={orgUserImageUrl(user)}
      />
    )
  }
  if ('logoElse' in picture)
    return (
      <ServiceLogo provider={notificationFields(notification).provider} fallback={<picture.logoElse />} />
    )
  return (
    <span
      aria-hidden
      className={cn('grid size-9 shrink-0 place-items-center rounded-full', tints[picture.tint])}
    >
      <picture.icon />
    </span>
  )
}
