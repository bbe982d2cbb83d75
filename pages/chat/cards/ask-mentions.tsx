/** The mentions in what an agent asks. */
import { Fragment, type ReactNode } from 'react'
import { Link } from 'react-router'
import { CanvasIcon } from '@/ui/canvas-icon'
import { useCanvas } from '@/core/data/canvases'
import { parseBrowserTabRef } from '@/core/markup/browser-tabs'
import { connectionLabel, findConnection, mentionLabel, shortId } from '@/core/markup/mention-labels'
import { type MentionToken, tokenizeMentions } from '@/core/markup/mentions'
import type { IntegrationConnection, OrgUser } from '@/core/records'
import { formatSkillName, skillDetailPath } from '@/core/skill-paths'
import { findOrgUser, listOrgGroups, orgUserDisplayName } from '@/ui/members'
import { aiGradientChipStaticClass, mentionLinkClass, mentionTextClass } from '@/ui/text-styles'
import { lastPathSegment } from '../engine/steps/step-text'
import { BrowserTabChip, BuildCanvasChip, ChromeChip, ChromeTabChip } from '../mentions/browser-chips'
import { CachedLogoImage } from '../mentions/cached-logo-image'
import { FileMention } from '../mentions/file-mention'
import { MentionButton } from '../mentions/mention-elements'
import { useProfilePopover } from '../place/profile-popover'

export interface MentionOptions {
  orgUsers?: readonly OrgUser[] | undefined
  integrationConnections?: readonly IntegrationConnection[] | undefined
  connectionLogoLookup?: ((provider: string, connectionId?: string) => string | undefined) | undefined
}

function CanvasMentionName({ canvasId }: { canvasId: string }) {
  const artifact = useCanvas(canvasId).data?.artifact
  const name = artifact?.name || 'Canvas'
  return (
    <span title={name} className={aiGradientChipStaticClass}>
      <CanvasIcon icon={artifact?.metadata?.icon} className="size-3.5" />
      <span className="truncate">{name}</span>
    </span>
  )
}

const Named = ({ title, children }: { title?: string; children: ReactNode }) => (
  <span title={title} className={mentionTextClass}>
    {children}
  </span>
)

function PersonMention({ id, orgUsers = [] }: { id: string } & MentionOptions) {
  const user = findOrgUser(orgUsers, id)
  return (
    <MentionButton
      title={user ? `${orgUserDisplayName(user)} · ${user.email}` : id}
      onClick={() => useProfilePopover.getState().openProfile(user?.id ?? id)}
    >
      @{orgUserDisplayName(user, id)}
    </MentionButton>
  )
}

type ConnectionToken = Extract<MentionToken, { type: 'connection' }>

function ConnectionMention({
  token: { id, provider },
  integrationConnections = [],
  connectionLogoLookup,
}: { token: ConnectionToken } & MentionOptions) {
  const connection = findConnection(integrationConnections, id, provider)
  const service = connection?.provider ?? provider
  const logo = service && connectionLogoLookup?.(service, connection?.connection_id ?? id)
  return (
    <span title={service ? `${service} · ${id}` : id} className={aiGradientChipStaticClass}>
      {logo && <CachedLogoImage src={logo} className="size-3.5" />}
      {connectionLabel(integrationConnections, id, provider)}
    </span>
  )
}

function drawMention(token: MentionToken, options: MentionOptions): ReactNode {
  const { orgUsers = [] } = options
  switch (token.type) {
    case 'orvel':
      return <Named title="Main AI agent">@orvel</Named>
    case 'chrome':
      return <ChromeChip />
    case 'build_canvas':
      return <BuildCanvasChip />
    case 'canvas':
      return <CanvasMentionName canvasId={token.id} />
    case 'group':
    case 'broadcast':
      return <Named>{mentionLabel(token, { users: orgUsers, groups: listOrgGroups(orgUsers) })}</Named>
    case 'skill':
      return (
        <Link to={skillDetailPath(token.slug)} title={token.slug} className={mentionLinkClass}>
          /{formatSkillName(lastPathSegment(token.slug))}
        </Link>
      )
    case 'file':
      return <FileMention path={token.path} label={mentionLabel(token)} />
    case 'connection':
      return <ConnectionMention token={token} {...options} />
    case 'browser_tab': {
      const tab = parseBrowserTabRef(token.encoded)
      return tab && <BrowserTabChip payload={tab} />
    }
    case 'chrome_tab':
      return <ChromeTabChip payload={token.id} />
    case 'schedule':
      return <Named title={token.id}>{shortId(token.id)}</Named>
    case 'flow':
      return <Named title={token.id}>flow:{shortId(token.id)}</Named>
    case 'user':
      return <PersonMention id={token.id} orgUsers={orgUsers} />
    default:
      return <Named>{mentionLabel(token)}</Named>
  }
}

/** The text with each mention drawn as what it is. */
export const renderMentionTokens = (text: string, options: MentionOptions = {}): ReactNode =>
  tokenizeMentions(text).map((segment, place) => (
    <Fragment key={place}>
      {segment.kind === 'text' ? segment.text : drawMention(segment.token, options)}
    </Fragment>
  ))
