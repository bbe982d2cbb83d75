/** Draws the text of a message: markdown, and in it what the message mentions, quotes or hands over. */
import { memo, type ReactNode, useCallback, useContext, useMemo } from 'react'
import { parseBrowserTabRef } from '@/core/markup/browser-tabs'
import { artifactBlocksToMarkdown, artifactIndexFromHref } from '@/core/markup/artifact-blocks'
import { fileLinksToMentions, filePathFromHref } from '@/core/markup/links'
import { type MentionHref, mentionTokensToMarkdown, parseMentionHref } from '@/core/markup/mention-links'
import { piiPlaceholdersToLinks } from '@/core/markup/pii'
import type { OrgUser } from '@/core/records'
import { listOrgGroups, NOBODY } from '@/ui/members'
import { FlowMention } from './flow-chip'
import { ArtifactCard } from '../markup/artifact-card'
import { MarkdownContent } from '../markup/markdown-content'
import { BrowserTabChip, BuildCanvasChip, ChromeChip, ChromeTabChip } from './browser-chips'
import { CanvasChip } from './canvas-chip'
import { FileMention } from './file-mention'
import { ScheduleMention } from './schedule-mention'
import {
  ChannelMentionLink,
  ConnectionMention,
  NamedMention,
  PageMentionLink,
  ThreadMentionLink,
  UserMention,
} from './mention-elements'
import { PiiValuesContext } from './use-pii-reveal'

/**
 * Shared by both ways into this module: drawMention reads only orgUsers and autoOpenArtifacts,
 * while MessageContent also passes the remaining options on to MarkdownContent.
 */
export interface MessageContentOptions {
  orgUsers?: readonly OrgUser[] | undefined
  artifactsEnabled?: boolean
  /** Milliseconds since the epoch. */
  messageTimestamp?: number | undefined
  /** More of the text is to come. */
  streaming?: boolean
  /**
   * Reaches the canvas and flow chips through drawMention, and MarkdownContent directly.
   */
  autoOpenArtifacts?: boolean
}

/** `label`: the words of the text, where it has its own. */
export function drawMention(
  mention: MentionHref,
  label: ReactNode,
  { orgUsers = NOBODY, autoOpenArtifacts = false }: MessageContentOptions,
): ReactNode {
  switch (mention.type) {
    case 'broadcast':
      return <NamedMention title="Everyone in this conversation">{label || `@${mention.scope}`}</NamedMention>
    case 'group':
      return <NamedMention title="Everyone in this group">{label || '@group'}</NamedMention>
    case 'user':
      return <UserMention id={mention.id} label={label} orgUsers={orgUsers} />
    // Only the last segment of the slug is shown, while the tooltip keeps it whole: "team/review"
    // reads "/review".
    case 'skill':
      return <NamedMention title={mention.slug}>{label || `/${mention.slug.split('/').at(-1)}`}</NamedMention>
    // Channels, threads and pages get no label: they name themselves from what they look up, so
    // words that the text supplied for them are dropped.
    case 'channel':
      return <ChannelMentionLink id={mention.id} />
    case 'thread':
      return <ThreadMentionLink id={mention.id} />
    case 'page':
      return <PageMentionLink id={mention.id} />
    case 'orvel':
      return <NamedMention title="Main AI agent">{label || '@orvel'}</NamedMention>
    case 'chrome':
      return <ChromeChip />
    case 'build_canvas':
      return <BuildCanvasChip />
    case 'canvas':
      return <CanvasChip canvasId={mention.id} autoOpen={autoOpenArtifacts} />
    // A reference that parses to nothing draws no chip. The label is a ReactNode here but the chip
    // gets it only when it is a plain string.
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
    case 'connection':
      return <ConnectionMention id={mention.id} provider={mention.provider} />
    // Each mention type has a case above, so the type left here is never. Adding a type to
    // MentionHref without a case for it fails type checking at this line.
    default:
      return mention satisfies never
  }
}

interface MessageContentProps extends MessageContentOptions {
  text: string
}

/**
 * The options arrive spread into separate props, so memo compares their values one by one and a
 * fresh options object alone causes no redraw. A change of PiiValuesContext still redraws it.
 */
const MessageContent = memo((props: MessageContentProps) => {
  // NOBODY is one shared value. A new empty array as the default would differ on each render and
  // make the memos and the link callback below start over.
  const { text, orgUsers = NOBODY, autoOpenArtifacts, ...markdownOptions } = props
  const piiValues = useContext(PiiValuesContext)
  const groups = useMemo(() => listOrgGroups(orgUsers), [orgUsers])
  // Each step works on the text that the one before it returned: file links, artifact blocks,
  // placeholders, then mention tokens. The blocks are kept beside the markdown because links refer
  // to them by index. Newly revealed values change piiValues and so run the whole chain again.
  const { markdown, blocks } = useMemo(() => {
    const { markdown, blocks } = artifactBlocksToMarkdown(fileLinksToMentions(text))
    const withValues = piiPlaceholdersToLinks(markdown, piiValues)
    return { markdown: mentionTokensToMarkdown(withValues, { users: orgUsers, groups }), blocks }
  }, [text, orgUsers, groups, piiValues])

  // Tries the meanings of an href in a fixed order: placeholder, artifact, file, mention. The
  // first that fits decides. It depends on blocks so that an index is looked up in the blocks
  // taken from the same text as the markdown.
  const renderLink = useCallback(
    (href: string, label: ReactNode): ReactNode => {
      // The label shows in the text, while the tooltip holds what follows the prefix: "pii:NAME_1"
      // gives "NAME_1".
      if (href.startsWith('pii:')) {
        return (
          <span className="pii" title={href.slice('pii:'.length)}>
            {label}
          </span>
        )
      }
      const place = artifactIndexFromHref(href)
      // Compared with null because 0 is a valid index; a plain truth test would miss the first
      // block.
      if (place !== null) {
        const block = blocks[place]
        // An index with no block behind it draws an empty fragment and goes no further, so the
        // href isn't tried as a file or a mention.
        if (!block) return <></>
        const { identifier, type, title, file, language, content } = block
        return <ArtifactCard {...{ identifier, type, title, file, language, content }} />
      }
      const path = filePathFromHref(href)
      if (path !== null) return <FileMention path={path} label={label} />
      const mention = parseMentionHref(href)
      return mention && drawMention(mention, label, { orgUsers, autoOpenArtifacts })
    },
    [blocks, orgUsers, autoOpenArtifacts],
  )
  return (
    <MarkdownContent linkRenderer={renderLink} autoOpenArtifacts={autoOpenArtifacts} {...markdownOptions}>
      {markdown}
    </MarkdownContent>
  )
})

/**
 * The hooks live in the component, not here, so this can be called in a loop or under a condition
 * like any plain function.
 */
export const renderMessageContent = (text: string, options: MessageContentOptions = {}): ReactNode => (
  <MessageContent text={text} {...options} />
)
