/** The content of the editable field as message markup, and back. */
import { parseBrowserTabRef } from '@/core/markup/browser-tabs'
import { connectionLabel, findConnection } from '@/core/markup/mention-labels'
import {
  AGENT_MENTION_TOKEN,
  broadcastMentionToken,
  BUILD_CANVAS_MENTION_TOKEN,
  canvasMentionToken,
  channelMentionToken,
  CHROME_MENTION_TOKEN,
  connectionMentionToken,
  fileMentionToken,
  groupMentionToken,
  isBroadcastScope,
  type MentionToken,
  skillMentionToken,
  tokenizeMentions,
  userMentionToken,
} from '@/core/markup/mentions'
import type { IntegrationConnection, OrgUser, Topic, WorkspaceSkill } from '@/core/records'
import { listOrgGroups } from '@/ui/members'
import {
  channelChipLabel,
  createAgentChip,
  createBroadcastChip,
  createBrowserTabChip,
  createBuildCanvasChip,
  createCanvasChip,
  createChannelChip,
  createChromeChip,
  createChromeTabChip,
  createConnectionChip,
  createFileChip,
  createGroupChip,
  createSkillChipForSlug,
  createUserChip,
} from './chips'

/** What the names and pictures of chips are looked up in. */
export interface ChipLookups {
  /**
   * Groups have no list of their own; they are gathered from the users' memberships.
   */
  orgUsers: readonly OrgUser[]
  skills: readonly WorkspaceSkill[]
  connections: readonly IntegrationConnection[]
  /**
   * Asked only for a connection that was found in the list.
   */
  getLogo: (provider: string, connectionId: string) => string | undefined
  channels: readonly Pick<Topic, 'id' | 'title'>[]
}

/** Gives the caret a place on a line that holds nothing yet, or nothing before its first chip. */
export const ZERO_WIDTH_SPACE = '\u200b'
/**
 * Without the m flag the $ is the end of the whole text, so this finds the space only when it ends
 * the text and is alone on its line: it matches after "a\n" but not after "a".
 */
export const OPEN_LINE = /(?<=^|\n)\u200b$/

/**
 * Takes null, so a sibling can be passed without a check. It doesn't tell whether the chip has the
 * id that its token needs.
 */
export const isChip = (node: Node | null | undefined): node is HTMLElement =>
  node instanceof HTMLElement && Boolean(node.dataset.mentionType)

/** None for what is no chip, or one that lacks what it stands for. */
function chipToken({ dataset }: HTMLElement): string | null {
  const { mentionType, broadcastScope, filePath } = dataset
  if (mentionType === 'orvel') return AGENT_MENTION_TOKEN
  if (mentionType === 'chrome') return CHROME_MENTION_TOKEN
  if (mentionType === 'build_canvas') return BUILD_CANVAS_MENTION_TOKEN
  if (mentionType === 'broadcast' && broadcastScope && isBroadcastScope(broadcastScope))
    return broadcastMentionToken(broadcastScope)
  if (mentionType === 'canvas' && dataset.canvasId) return canvasMentionToken(dataset.canvasId)
  if (mentionType === 'skill' && dataset.skillSlug) return skillMentionToken(dataset.skillSlug)
  if (mentionType === 'file' && filePath) return fileMentionToken(filePath)
  // Ends the path in a slash, whether or not it had one: "src" and "src/" both give "src/". That
  // slash is what makes the token a folder when it is read again.
  if (mentionType === 'folder' && filePath) return fileMentionToken(filePath.replace(/\/?$/, '/'))
  if (mentionType === 'browser_tab' && dataset.browserTabEncoded)
    return `<<browser_tab:${dataset.browserTabEncoded}>>`
  if (mentionType === 'chrome_tab' && dataset.chromeTabId) return `<<chrome_tab:${dataset.chromeTabId}>>`
  if (mentionType === 'group' && dataset.groupId) return groupMentionToken(dataset.groupId)
  if (mentionType === 'channel' && dataset.channelId) return channelMentionToken(dataset.channelId)
  // This doesn't ask for a mention type, so any element with a mentionId that got this far counts
  // as a person. A connection chip must therefore not carry one.
  if (dataset.mentionId) return userMentionToken(dataset.mentionId)
  if (mentionType === 'connection' && dataset.connectionSlug)
    return connectionMentionToken(dataset.connectionProvider ?? '', dataset.connectionSlug)
  return null
}

const serializeChildren = (node: Node): string => {
  let text = ''
  for (let child = node.firstChild; child; child = child.nextSibling) text += serializeEditorNode(child)
  return text
}

/**
 * Works through the tree together with serializeChildren. A chip is written as its token and its
 * label is not read, so a changed label does no harm to the markup.
 */
export function serializeEditorNode(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) {
    const text = node.nodeValue!
    // The space that holds the caret's place before a chip is not part of the message: "a\n" with
    // it becomes "a\n" without it.
    return isChip(node.nextSibling) ? text.replace(OPEN_LINE, '') : text
  }
  if (node instanceof HTMLElement) {
    const token = chipToken(node)
    if (token !== null) return token
    if (node.nodeName === 'BR') return '\n'
    // The break goes before the block and not after it, so neighbouring blocks are parted by one
    // break and the last leaves none behind.
    if (node.nodeName === 'DIV' || node.nodeName === 'P') return `\n${serializeChildren(node)}`
  }
  // Reached by other elements too, such as a chip without its id, which then counts as the words
  // inside it.
  return serializeChildren(node)
}

/**
 * Removes the one break that a block at the very beginning would have added, since no line comes
 * before it.
 */
export const serializeEditor = (editor: Node): string => serializeChildren(editor).replace(/^\n/, '')

/** Mentions that stand as text because the lists didn't know them when they were read. */
const unknownMentions = new WeakMap<Node, MentionToken>()

/**
 * Answers a string where no chip can be made and the mention has to stand as text. The callers
 * rely on that difference to tell whether a mention was resolved.
 */
function mentionNode(token: MentionToken, lookups: ChipLookups): Node | string {
  const { orgUsers, connections } = lookups
  switch (token.type) {
    case 'orvel':
      return createAgentChip()
    case 'chrome':
      return createChromeChip()
    case 'build_canvas':
      return createBuildCanvasChip()
    case 'broadcast':
      return createBroadcastChip(token.id)
    case 'canvas':
      // The token holds only the id, so the chip begins without a name.
      return createCanvasChip({ id: token.id, name: '' })
    case 'group':
      // A group that isn't in the list still becomes a chip, with its id and an empty name, and
      // doesn't turn into text.
      return createGroupChip(
        listOrgGroups(orgUsers).find(({ id }) => id === token.id) ?? { id: token.id, name: '' },
      )
    case 'user': {
      const user = orgUsers.find(({ id }) => id === token.id)
      return user ? createUserChip(user) : `@${token.id}`
    }
    case 'skill':
      return createSkillChipForSlug(token.slug, lookups.skills)
    case 'file': {
      const path = token.path.trim()
      // The slash at the end is the only sign of a folder. It is cut off here and handed on as the
      // flag: "src/" becomes "src" and true.
      return path.endsWith('/') ? createFileChip(path.slice(0, -1), true) : createFileChip(path, false)
    }
    case 'browser_tab': {
      const tab = parseBrowserTabRef(token.encoded)
      return tab ? createBrowserTabChip(tab) : 'Browser tab'
    }
    case 'chrome_tab':
      return createChromeTabChip(token.id)
    case 'channel':
      // The title may be undefined here; updateMentions puts in the right label once the channel
      // is known.
      return createChannelChip(token.id, lookups.channels.find(({ id }) => id === token.id)?.title)
    case 'connection': {
      const connection = findConnection(connections, token.id, token.provider)
      if (!connection) return connectionLabel(connections, token.id, token.provider)
      return createConnectionChip(connection, lookups.getLogo(connection.provider, connection.connection_id))
    }
    default:
      // Kinds of mention that have no chip stay in the field exactly as they were written.
      return token.raw
  }
}

/** The markup as nodes for the field. */
export const markupNodes = (text: string, lookups: ChipLookups): Node[] =>
  tokenizeMentions(text).map((segment) => {
    if (segment.kind === 'text') return document.createTextNode(segment.text)
    const { token } = segment
    const node = mentionNode(token, lookups)
    if (typeof node !== 'string') return node
    const standIn = document.createTextNode(node)
    // Only these two can become chips later, when their lists arrive. The node itself is the key,
    // so the memory goes with it when the field drops it.
    if (token.type === 'user' || token.type === 'connection') unknownMentions.set(standIn, token)
    return standIn
  })

/**
 * Replaces everything that the field held before.
 */
export const loadMarkupIntoEditor = (editor: HTMLElement, text: string, lookups: ChipLookups): void =>
  editor.replaceChildren(...markupNodes(text, lookups))

/**
 * Lists arrive after a draft was restored: channels then get their names, and people and connections that had to
 * stand as text become chips. Answers whether the markup has changed.
 */
export function updateMentions(editor: HTMLElement, lookups: ChipLookups): boolean {
  let hasNewChips = false
  // Only direct children are visited. The list is live, but each replacement puts one node in the
  // place of one, so the loop neither skips nor repeats any.
  for (const node of editor.childNodes) {
    const token = unknownMentions.get(node)
    if (token) {
      const known = mentionNode(token, lookups)
      // What was written on in the meantime is the writer's own text.
      if (typeof known === 'string' || !isStandInFor(node, token)) continue
      node.replaceWith(known)
      hasNewChips = true
    } else if (isChip(node) && node.dataset.channelId) {
      const channel = lookups.channels.find(({ id }) => id === node.dataset.channelId)
      const label = channelChipLabel(channel?.title)
      // Written only when it differs, which spares the field needless changes. It doesn't count as
      // a new chip, since the token of a channel holds the id and not the name.
      if (channel && node.textContent !== label) node.textContent = label
    }
  }
  return hasNewChips
}

const isStandInFor = (node: Node, token: MentionToken): boolean => {
  if (token.type === 'user') return node.nodeValue === `@${token.id}`
  return token.type === 'connection' && node.nodeValue === connectionLabel([], token.id, token.provider)
}
