/** Draws the text of a message: markdown, and in it what the message mentions, quotes or hands over. */
import { memo, type ReactNode, useCallback, useContext, useMemo } from 'react'
import { parseBrowserTabRef } from '@/core/markup/browser-tabs'
import { artifactBlocksToMarkdown, artifactIndexFromHref } from '@/core/markup/artifact-blocks'
import { fileLinksToMentions, filePathFromHref } from '@/core/markup/links'
import { connectionLabel, findConnection } from '@/core/markup/mention-labels'
import { type MentionHref, mentionTokensToMarkdown, parseMentionHref } from '@/core/markup/mention-links'
import { piiPlaceholdersToLinks } from '@/core/markup/pii'
import type { IntegrationConnection, OrgUser } from '@/core/records'
import { listOrgGroups } from '@/ui/members'
import { aiGradientChipStaticClass, mentionTextClass } from '@/ui/text-styles'
import { useConversationPlace } from '../place/conversation-place'
import { FlowMention } from './flow-chip'
import { ArtifactCard } from '../markup/artifact-card'
import { MarkdownContent } from '../markup/markdown-content'
import { BrowserTabChip, BuildCanvasChip, ChromeChip, ChromeTabChip } from './browser-chips'
import { CachedLogoImage } from './cached-logo-image'
import { CanvasChip } from './canvas-chip'
import { FileMention } from './file-mention'
import { ScheduleMention } from './schedule-mention'
import { ChannelMentionLink, PageMentionLink, ThreadMentionLink, UserMention } from './mention-elements'
import { PiiValuesContext } from './use-pii-reveal'

export interface MessageContentOptions {
  orgUsers?: readonly OrgUser[] | undefined
  integrationConnections?: readonly IntegrationConnection[] | undefined
  connectionLogoLookup?: ((provider?: string, connectionId?: string) => string | undefined) | undefined
  artifactsEnabled?: boolean
  /** Milliseconds since the epoch. */
  messageTimestamp?: number | undefined
  /** More of the text is to come. */
  streaming?: boolean
  autoOpenArtifacts?: boolean
}

const NOBODY: readonly OrgUser[] = []
const NO_CONNECTIONS: readonly IntegrationConnection[] = []

const Mention = ({ title, children }: { title: string; children: ReactNode }) => (
  <span title={title} className={mentionTextClass}>
    {children}
  </span>
)

function drawMention(mention: MentionHref, label: ReactNode, options: MessageContentOptions): ReactNode {
  const { orgUsers = NOBODY, integrationConnections = NO_CONNECTIONS, connectionLogoLookup } = options
  const { autoOpenArtifacts = false } = options
  switch (mention.type) {
    case 'broadcast':
      return <Mention title="Everyone in this conversation">{label || `@${mention.scope}`}</Mention>
    case 'group':
      return <Mention title="Everyone in this group">{label || '@group'}</Mention>
    case 'user':
      return <UserMention id={mention.id} label={label} orgUsers={orgUsers} />
    case 'skill':
      return <Mention title={mention.slug}>{label || `/${mention.slug.split('/').at(-1)}`}</Mention>
    case 'channel':
      return <ChannelMentionLink id={mention.id} />
    case 'thread':
      return <ThreadMentionLink id={mention.id} />
    case 'page':
      return <PageMentionLink id={mention.id} />
    case 'orvel':
      return <Mention title="Main AI agent">{label || '@orvel'}</Mention>
    case 'chrome':
      return <ChromeChip />
    case 'build_canvas':
      return <BuildCanvasChip />
    case 'canvas':
      return <CanvasChip canvasId={mention.id} autoOpen={autoOpenArtifacts} />
    case 'browser_tab': {
      const tab = parseBrowserTabRef(mention.encoded)
      return (
        tab && (
          <BrowserTabChip
            payload={tab}
            label={typeof label === 'string' ? label : undefined}
            className="max-w-[14rem]"
          />
        )
      )
    }
    case 'chrome_tab':
      return <ChromeTabChip payload={mention.id} className="max-w-[14rem]" />
    case 'schedule':
      return <ScheduleMention id={mention.id} label={label} />
    case 'flow':
      return <FlowMention id={mention.id} label={label} autoOpen={autoOpenArtifacts} />
    case 'connection': {
      const { id, provider } = mention
      const connection = findConnection(integrationConnections, id, provider)
      const names = connection ? [connection.provider, connection.connection_id] : [provider, id]
      const logo = connectionLogoLookup?.(names[0], names[1])
      return (
        <span title={names.filter(Boolean).join(' · ')} className={aiGradientChipStaticClass}>
          {logo && <CachedLogoImage src={logo} className="size-3.5" />}
          {connectionLabel(integrationConnections, id, provider)}
        </span>
      )
    }
    default:
      return mention satisfies never
  }
}

interface MessageContentProps extends MessageContentOptions {
  text: string
}

const MessageContent = memo(({ text, ...options }: MessageContentProps) => {
  const {
    orgUsers = NOBODY,
    integrationConnections = NO_CONNECTIONS,
    connectionLogoLookup,
    artifactsEnabled = true,
    messageTimestamp,
    streaming = false,
    autoOpenArtifacts = false,
  } = options
  const { projectId, worktreeSessionId: sessionId } = useConversationPlace()
  const piiValues = useContext(PiiValuesContext)
  const groups = useMemo(() => listOrgGroups(orgUsers), [orgUsers])
  const { markdown, blocks } = useMemo(() => {
    const { markdown, blocks } = artifactBlocksToMarkdown(fileLinksToMentions(text))
    const withValues = piiPlaceholdersToLinks(markdown, piiValues)
    const lookups = { users: orgUsers, groups, connections: integrationConnections }
    return { markdown: mentionTokensToMarkdown(withValues, lookups), blocks }
  }, [text, orgUsers, groups, integrationConnections, piiValues])

  const renderLink = useCallback(
    (href: string, label: ReactNode): ReactNode => {
      if (href.startsWith('pii:')) {
        return (
          <span className="pii" title={href.slice('pii:'.length)}>
            {label}
          </span>
        )
      }
      const place = artifactIndexFromHref(href)
      if (place !== null) {
        const block = blocks[place]
        if (!block) return <></>
        const { identifier, type, title, file, language, content } = block
        return (
          <ArtifactCard
            {...{ identifier, type, title, file, language, content, messageTimestamp, projectId, sessionId }}
            enabled={artifactsEnabled}
            autoOpen={autoOpenArtifacts}
          />
        )
      }
      const path = filePathFromHref(href)
      if (path !== null) return <FileMention path={path} label={label} />
      const mention = parseMentionHref(href)
      return (
        mention &&
        drawMention(mention, label, {
          orgUsers,
          integrationConnections,
          connectionLogoLookup,
          autoOpenArtifacts,
        })
      )
    },
    [
      blocks,
      orgUsers,
      integrationConnections,
      connectionLogoLookup,
      artifactsEnabled,
      autoOpenArtifacts,
      messageTimestamp,
      projectId,
      sessionId,
    ],
  )
  return (
    <MarkdownContent
      linkRenderer={renderLink}
      {...{ streaming, artifactsEnabled, autoOpenArtifacts, messageTimestamp, projectId, sessionId }}
    >
      {markdown}
    </MarkdownContent>
  )
})

export const renderMessageContent = (text: string, options: MessageContentOptions = {}): ReactNode => (
  <MessageContent text={text} {...options} />
)
