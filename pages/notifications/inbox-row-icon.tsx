/*
 * Draws the round picture at the start of an inbox row. The kind of the notification decides its
 * form: a member's avatar, the logo of an integration with an icon to fall back on, or a tinted
 * circle around an icon. Each form has a smaller size for quiet rows.
 */
import { IntegrationLogo } from '@/integrations/integration-logo'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { MemberAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { findOrgUser } from '@/ui/members'
import { type InboxNotification, notificationActorUserId, notificationFields } from './notification-body'
import { kindOf } from './notification-kinds'
import { type Names, notificationActor } from './notification-texts'

const tints = {
  success: 'bg-success/10 text-success',
  warning: 'bg-warning/10 text-warning',
  danger: 'bg-danger/10 text-danger',
  muted: 'bg-muted text-muted-foreground',
}

interface InboxRowIconProps {
  notification: InboxNotification
  names: Names
  /** Small and without colour, for what is history. */
  isQuiet: boolean
}

/** Whom or what a notification comes from. */
export function InboxRowIcon({ notification, names, isQuiet }: InboxRowIconProps) {
  const { getLogo } = useIntegrationLogos()
  const { picture } = kindOf(notification)
  if (picture === 'person') {
    const actorId = notificationActorUserId(notification)
    // An actor who isn't among the known users still gets an avatar, from the id and the label
    // that the notification gives.
    const user = findOrgUser(names.users ?? [], actorId)
    return (
      <MemberAvatar
        size={isQuiet ? 'sm' : 'md'}
        label={notificationActor(notification, names)}
        userId={user?.id ?? actorId}
        member={user}
      />
    )
  }
  if ('logoElse' in picture)
    return (
      <IntegrationLogo
        src={getLogo(notificationFields(notification).provider)}
        fallback={<picture.logoElse />}
        className={cn('rounded-full', isQuiet ? 'size-6 p-1' : 'size-9 p-2')}
      />
    )
  // A quiet row turns its tint to muted, except danger: a quiet success looks muted, while a quiet
  // danger keeps its colour.
  return (
    <span
      aria-hidden
      className={cn(
        'grid shrink-0 place-items-center rounded-full',
        isQuiet ? 'size-6' : 'size-9',
        tints[isQuiet && picture.tint !== 'danger' ? 'muted' : picture.tint],
      )}
    >
      <picture.icon />
    </span>
  )
}
