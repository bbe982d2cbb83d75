/** What a message mentions, where it is a person or a place to go to. */
import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { useTopics } from '@/core/data/shared-lists'
import { connectionLabel, findConnection, pageMention } from '@/core/markup/mention-labels'
import { projectThreadPath } from '@/core/paths'
import type { OrgUser } from '@/core/records'
import { useIntegrationConnections } from '@/integrations/use-integration-connections'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { findOrgUser } from '@/ui/members'
import { aiGradientChipStaticClass, mentionLinkClass, mentionTextClass } from '@/ui/text-styles'
import { useProfilePopover } from '../place/profile-popover'
import { useProjectThread } from '../place/use-project-thread'
import { CachedLogoImage } from './cached-logo-image'

/** What leads nowhere. */
export const NamedMention = ({ title, children }: { title?: string; children: ReactNode }) => (
  <span title={title} className={mentionTextClass}>
    {children}
  </span>
)

interface MentionButtonProps {
  title?: string | undefined
  onClick: () => void
  children: ReactNode
}

/** The row around it has a click of its own. */
export function MentionButton({ title, onClick, children }: MentionButtonProps) {
  return (
    <button
      type="button"
      title={title}
      onClick={(event) => {
        // The event must not bubble, or one click would both follow the mention and set off the
        // row. It is stopped first, so this holds even if onClick throws.
        event.stopPropagation()
        onClick()
      }}
      className={`${mentionLinkClass} text-left`}
    >
      {children}
    </button>
  )
}

/**
 * Works without a match in orgUsers too: the raw id then serves as the tooltip, as the text when
 * there is no label, and as the profile to open.
 */
export function UserMention({
  id,
  label,
  orgUsers,
}: {
  id: string
  label: ReactNode
  orgUsers: readonly OrgUser[]
}) {
  const user = findOrgUser(orgUsers, id)
  // Blank or missing parts drop out before the join, so a user whose name is only spaces gets the
  // email alone, without a stray separator.
  const details = user && [user.name?.trim(), user.email].filter(Boolean).join(' · ')
  return (
    <MentionButton
      title={details || id}
      onClick={() => useProfilePopover.getState().openProfile(user?.id ?? id)}
    >
      {label || `@${user?.name?.trim() || user?.email || id}`}
    </MentionButton>
  )
}

export function ConnectionMention({ id, provider }: { id: string; provider?: string | undefined }) {
  const { connections: integrationConnections } = useIntegrationConnections()
  const { getLogo: connectionLogoLookup } = useIntegrationLogos()
  const connection = findConnection(integrationConnections, id, provider)
  // The provider written in the mention stands in when no connection is found, so a logo can still
  // be looked up by service.
  const service = connection?.provider ?? provider
  const logo = connectionLogoLookup(service, id)
  return (
    <span title={[service, id].filter(Boolean).join(' · ')} className={aiGradientChipStaticClass}>
      {logo && <CachedLogoImage src={logo} className="size-3.5" />}
      {connectionLabel(integrationConnections, id, provider)}
    </span>
  )
}

export function ChannelMentionLink({ id }: { id: string }) {
  const { topics } = useTopics()
  const navigate = useNavigate()
  // The id must be in the shared list of topics to become a link; otherwise a plain "#channel"
  // stands in, and no button leads to a topic the list doesn't hold.
  const channel = topics.find((topic) => topic.id === id)
  if (!channel) return '#channel'
  // What navigate returns may be a promise; void discards it, since nothing here waits for the
  // navigation.
  return (
    <MentionButton onClick={() => void navigate(`/topics/${id}`)}>
      #{channel.title || 'channel'}
    </MentionButton>
  )
}

export function ThreadMentionLink({ id }: { id: string }) {
  const { thread } = useProjectThread(id)
  const navigate = useNavigate()
  // The path is built from the project as well as the thread, so as long as the thread record
  // gives no project_id there is nothing to link to and the plain word is shown.
  const projectId = thread?.project_id
  if (!projectId) return 'thread'
  return (
    <MentionButton onClick={() => void navigate(projectThreadPath(projectId, id))}>
      {thread.title || 'thread'}
    </MentionButton>
  )
}

export function PageMentionLink({ id }: { id: string }) {
  const navigate = useNavigate()
  // Both the path and the label come from this lookup; an id that it doesn't resolve is shown as
  // it stands.
  const page = pageMention(id)
  if (!page) return id
  return <MentionButton onClick={() => void navigate(page.path)}>{page.label}</MentionButton>
}
