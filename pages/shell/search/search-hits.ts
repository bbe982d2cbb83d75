/** What the rows of the search say of their hits, and where they lead. */
import { cutText } from '@/core/cut-text'
import type { MessageHit, SearchHit, ThreadHit, UserHit } from '@/core/endpoints/search'
import type { MentionLookups } from '@/core/markup/mention-labels'
import { markupToPlainText } from '@/core/markup/plain-text'
import { authState } from '@/core/accounts/auth-state'
import { threadsApi } from '@/core/endpoints/threads'
import { projectThreadPath } from '@/core/paths'
import { queryClient } from '@/core/query/query-cache'
import type { KeyOf } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import { previewText } from '@/ui/preview-text'
import { shellNames } from '@/workspace/page-names'

const MOST_CHARACTERS = 80

export interface HitTexts {
  title: string
  detail: string
}

const cut = (text: string): string =>
  text.length <= MOST_CHARACTERS ? text : cutText(text, MOST_CHARACTERS - 1)

/** The first piece of the field in which something was found. */
const foundIn = <Source>({ highlight }: SearchHit<Source>, field: keyof Source): string | undefined =>
  highlight?.[field]?.[0]?.replace(/<\/?em>/g, '')

const plain = (markup: string, lookups?: MentionLookups): string =>
  previewText(markupToPlainText(markup, lookups)).replace(/\s+/g, ' ').trim()

/** So much of a row is seen in a narrow window too. */
const IN_SIGHT = 55
const WORDS_BEFORE = 30

/** Begins shortly before the word that was found, where a row would else end before it. */
function fromFoundWord(text: string, [piece = '']: string[] = []): string {
  const word = /<em>(.+?)<\/em>/s.exec(piece)?.[1] ?? ''
  const place = text.toLowerCase().indexOf(word.toLowerCase())
  if (place + word.length <= IN_SIGHT) return text
  return `…${text.slice(text.indexOf(' ', place - WORDS_BEFORE - 1) + 1)}`
}

/** A piece may begin in the middle of a mention. */
const withoutPartialMention = (piece: string): string => piece.replace(/^\s*[^\s<>]*>>/, '')

export const isChannel = ({ source }: ThreadHit): boolean => source.thread_type === 'topic'

export const threadTexts = (hit: ThreadHit): HitTexts => ({
  title: plain(foundIn(hit, 'title') || hit.source.title || '') || '(untitled thread)',
  detail: cut(hit.source.description || shellNames().project(hit.source.project_id ?? '') || ''),
})

/** As far as its list has been read. */
function conversationName(id: string): string | undefined {
  const { topic, thread, dm } = shellNames()
  const channel = topic(id)
  return channel ? `#${channel}` : (thread(id) ?? dm(id) ?? undefined)
}

export const messageTexts = (hit: MessageHit, lookups: MentionLookups): HitTexts => {
  const { content, sender_name, sender_user_id, thread_id } = hit.source
  const found = plain(withoutPartialMention(foundIn(hit, 'content') ?? ''), lookups)
  const place = thread_id && conversationName(thread_id)
  return {
    title:
      fromFoundWord(found, hit.highlight?.content) || cut(plain(content ?? '', lookups)) || '(empty message)',
    // An agent has the same name in all its conversations.
    detail: [...new Set([sender_name || sender_user_id || 'Unknown', place])].filter(Boolean).join(' · '),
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

/** The page of a conversation, of which a hit names the id alone. */
async function pathOfConversation(id: string): Promise<string> {
  const company = authState.getState().activeWorkspaceId
  const isListed = (key: KeyOf<{ id: string }[]>) =>
    queryClient.getQueryData(key)?.some((one) => one.id === id) ?? false
  if (isListed(queryKeys.discuss.topics(company))) return `/topics/${id}`
  if (isListed(queryKeys.discuss.dms(company))) return `/dms/${id}`
  try {
    const { thread_type, project_id } = await queryClient.fetchQuery({
      queryKey: queryKeys.projects.thread(company, id),
      queryFn: () => threadsApi.get(id),
    })
    return threadPath({ id, source: { thread_type, project_id } })
  } catch {
    // Its page says why it can't be opened.
    return `/threads/${id}`
  }
}

/** Opens the conversation at the message, with the searched text at hand. None for a message without one. */
export async function messagePath({ id, source }: MessageHit, text: string): Promise<string | null> {
  if (!source.thread_id) return null
  const found = text ? `&q=${encodeURIComponent(text)}` : ''
  return `${await pathOfConversation(source.thread_id)}?messageId=${id}${found}`
}
