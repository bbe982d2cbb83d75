/**
 * Mention tokens: `<<user:ID>>` and a few bare ones such as `<<orvel>>`. An id is anything without ">" that
 * doesn't begin with a colon: `<<name::x>>` is a placeholder for personal data, never a mention.
 */
import { outsideCode } from './code-spans'
import { decodeMarkupEntities } from './entities'

export const AGENT_MENTION_TOKEN = '<<orvel>>'
export const CHROME_MENTION_TOKEN = '<<chrome>>'
export const BUILD_CANVAS_MENTION_TOKEN = '<<build_canvas>>'

const SCOPES = ['all', 'here', 'channel'] as const
export type BroadcastScope = (typeof SCOPES)[number]

/** What is mentioned by nothing but its id. */
const KINDS_BY_ID = [
  'user',
  'group',
  'schedule',
  'flow',
  'canvas',
  'chrome_tab',
  'channel',
  'page',
  'thread',
] as const
type ById = (typeof KINDS_BY_ID)[number]

const BARE_WORDS = ['orvel', 'chrome', 'build_canvas'] as const
export type Bare = (typeof BARE_WORDS)[number]

/** What a mention points at. */
export type MentionTarget =
  | { type: ById; id: string }
  | { type: 'skill'; slug: string }
  | { type: 'connection'; id: string; provider?: string }
  | { type: 'browser_tab'; encoded: string }

export type MentionToken = { raw: string } & (
  | MentionTarget
  | { type: Bare; id: '' }
  | { type: 'broadcast'; id: BroadcastScope }
  | { type: 'file'; path: string }
)

export type MentionSegment = { kind: 'text'; text: string } | { kind: 'mention'; token: MentionToken }

// Writing

const token = (type: string) => (id: string) => `<<${type}:${id}>>`

export const userMentionToken = token('user')
export const groupMentionToken = token('group')
export const fileMentionToken = token('file')
export const skillMentionToken = token('skill')
export const channelMentionToken = token('channel')
export const canvasMentionToken = token('canvas')
export const broadcastMentionToken = (scope: BroadcastScope): string => `<<${scope}>>`
export const connectionMentionToken = (provider: string, id: string): string =>
  token('connection')(provider.trim() ? `${provider.trim()}:${id.trim()}` : id.trim())

// Reading

const oneOf = <Word extends string>(words: readonly Word[]) => {
  const known: ReadonlySet<string> = new Set(words)
  return (word: string): word is Word => known.has(word)
}
export const isBroadcastScope = oneOf(SCOPES)
export const isBareWord = oneOf(BARE_WORDS)
const isKindById = oneOf(KINDS_BY_ID)

const parseConnectionValue = (value: string): { id: string; provider?: string } => {
  const colon = value.indexOf(':')
  return colon > 0 && colon < value.length - 1
    ? { provider: value.slice(0, colon), id: value.slice(colon + 1) }
    : { id: value }
}

/** The target of "type" and "value" as tokens and links write them; null for a type that nobody knows. */
export const mentionTarget = (type: string, value: string): MentionTarget | null => {
  if (isKindById(type)) return { type, id: value }
  if (type === 'skill') return { type, slug: value }
  if (type === 'connection') return { type, ...parseConnectionValue(value) }
  if (type === 'browser_tab') return { type, encoded: value }
  return null
}

const bareMention = (word: string): MentionToken => {
  const raw = `<<${word}>>`
  if (isBroadcastScope(word)) return { raw, type: 'broadcast', id: word }
  return { raw, type: word === 'build_artifact' ? 'build_canvas' : (word as Bare), id: '' }
}

const typedMention = (type: string, value: string): MentionToken | null => {
  const raw = `<<${type}:${value}>>`
  if (type === 'file') return { raw, type, path: value }
  const name = type === 'artifact' ? 'canvas' : type
  // An opening tag of an artifact block carries attributes; a canvas id holds neither blanks nor "=".
  if (name === 'canvas' && /[\s=]/.test(value)) return null
  const target = mentionTarget(name, value)
  return target && { raw, ...target }
}

const WORDS = [...BARE_WORDS, 'build_artifact', ...SCOPES].join('|')
const TYPES = [...KINDS_BY_ID, 'file', 'skill', 'connection', 'browser_tab', 'artifact'].join('|')
const HEAD = new RegExp(`<<(?:(${WORDS})>>|(${TYPES}):(?=[^:>]))`, 'g')

/** The text, its entities decoded, in order as plain pieces and mentions. */
export const tokenizeMentions = (text: string): MentionSegment[] =>
  tokenizeDecoded(decodeMarkupEntities(text))

const tokenizeDecoded = (decoded: string): MentionSegment[] => {
  const segments: MentionSegment[] = []
  let written = 0
  let bracket = -1
  const add = (start: number, end: number, mention: MentionToken | null): void => {
    if (!mention) return
    if (start > written) segments.push({ kind: 'text', text: decoded.slice(written, start) })
    segments.push({ kind: 'mention', token: mention })
    written = end
  }
  const head = new RegExp(HEAD)
  for (let match = head.exec(decoded); match; match = head.exec(decoded)) {
    const [, word, type] = match
    const valueStart = head.lastIndex
    if (word) {
      add(match.index, valueStart, bareMention(word))
      continue
    }
    // The next ">" is looked up once for all heads before it, so that a hostile text stays cheap to read.
    if (bracket < valueStart) bracket = decoded.indexOf('>', valueStart)
    if (bracket < 0) break
    if (decoded[bracket + 1] !== '>') continue
    head.lastIndex = bracket + 2
    add(match.index, head.lastIndex, typedMention(type!, decoded.slice(valueStart, bracket)))
  }
  if (written < decoded.length) segments.push({ kind: 'text', text: decoded.slice(written) })
  return segments
}

/** The text, its entities decoded, with each mention as the caller writes it. In code they stay as typed. */
export const replaceMentions = (text: string, write: (token: MentionToken) => string): string =>
  outsideCode(decodeMarkupEntities(text), (prose) =>
    tokenizeDecoded(prose)
      .map((segment) => (segment.kind === 'text' ? segment.text : write(segment.token)))
      .join(''),
  )

/**
 * What may stand after the last "<<" of a text that breaks off in its markup: the beginning of a word, a mention, an
 * artifact's tag, a placeholder. "cout << x" and a shell's "<<EOF" with its lines are none.
 */
const UNFINISHED = new RegExp(`^(?:\\w*(?::(?::\\w*)?)?>?|/\\w*>?|(?:${TYPES}):(?:[^:>][^>]*>?)?)[….]?$`)

/** Drops a token that is still being written at the end of a reply, with the "…" before it. */
export const cutPartialMention = (text: string): string => {
  const decoded = decodeMarkupEntities(text)
  const opening = decoded.lastIndexOf('<<')
  if (opening < 0) return text
  if (decoded.includes('>>', opening) || !UNFINISHED.test(decoded.slice(opening + 2)))
    return /&lt;&lt;|&gt;&gt;/.test(text) ? decoded : text
  return decoded.slice(0, opening).trimEnd().replace(/[….]$/, '').trimEnd()
}

const NAMES = [...WORDS.split('|'), ...TYPES.split('|')]

/** Whether a complete text ends in words of its own that only look like markup: "1<<n", "cat <<EOF". */
export const endsInOwnWords = (text: string): boolean => {
  const word = /(?:<<|&lt;&lt;)(\w+)[….]?$/.exec(text)?.[1]
  return word !== undefined && !NAMES.some((name) => name.startsWith(word))
}

/** A channel's name being typed, from its "#" to the caret. */
export const CHANNEL_TRIGGER_PATTERN = /(?:^|\s)#([^\s#<>]*)$/
