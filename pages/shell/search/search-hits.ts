/** What the rows of the search say of their hits, and where they lead. */
import type { MessageHit, SearchHit, ThreadHit, UserHit } from '@/core/endpoints/search'
import type { MentionLookups } from '@/core/markup/mention-labels'
import { markupToPlainText } from '@/core/markup/plain-text'
import { projectThreadPath } from '@/core/paths'

const MOST_CHARACTERS = 80

export interface HitTexts {
  title: string
  detail: string
}

const cut = (text: string): string =>
  text.length <= MOST_CHARACTERS ? text : `${text.slice(0, MOST_CHARACTERS - 1)}…`

/** The first piece of the field in which something was found. */
const foundIn = <Source>({ highlight }: SearchHit<Source>, field: keyof Source): string | undefined =>
  highlight?.[field]?.[0]?.replace(/<\/?em>/g, '')

const plain = (markup: string, lookups?: MentionLookups): string =>
  markupToPlainText(markup, lookups).replace(/\s+/g, ' ').trim()

/** A piece may begin in the middle of a mention. */
const withoutPartialMention = (piece: string): string => piece.replace(/^\s*[^\s<>]*>>/, '')

export const isChannel = ({ source }: ThreadHit): boolean => source.thread_type === 'topic'

export const threadTexts = (hit: ThreadHit): HitTexts => ({
  title: plain(foundIn(hit, 'title') || hit.source.title || '') || '(untitled thread)',
  detail: cut(hit.source.description ?? ''),
})

export const messageTexts = (hit: MessageHit, lookups: MentionLookups): HitTexts => {
  const { content, sender_name, sender_user_id } = hit.source
  return {
    title:
      plain(withoutPartialMention(foundIn(hit, 'content') ?? ''), lookups) ||
      cut(plain(content ?? '', lookups)) ||
      '(empty message)',
    detail: sender_name || sender_user_id || 'Unknown',
  }
}

export const userTexts = (hit: UserHit): HitTexts & { label: string } => {
  const { name, email } = hit.source
  const label = name || email || '(unnamed user)'
  return { label, title: foundIn(hit, 'name') || label, detail: email ?? '' }
}

export const threadPath = (hit: ThreadHit): string => {
  const { project_id } = hit.source
  if (isChannel(hit)) return `/topics/${hit.id}`
  return project_id ? projectThreadPath(project_id, hit.id) : `/threads/${hit.id}`
}

/** Opens the thread at the message, with the searched text at hand. None for a message without a thread. */
export const messagePath = ({ id, source }: MessageHit, text: string): string | null => {
  if (!source.thread_id) return null
  const found = text ? `&q=${encodeURIComponent(text)}` : ''
  return `/threads/${source.thread_id}?messageId=${id}${found}`
}
