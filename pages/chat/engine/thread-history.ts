/** The newest stored messages of a conversation, read ahead while somebody is about to open it. */
import { type HistoryPage, type HistoryQuery, messagesApi } from '@/core/endpoints/messages'
import { isAbortError } from '@/core/api/errors'

const FIRST_PAGE: HistoryQuery = { limit: 50 }
const FRESH_MS = 30_000

export interface ConversationRef {
  threadId: string
  /** Of an agent thread. */
  projectId?: string | undefined
  isTopic?: boolean
}

const readAhead = new Map<string, { startedAt: number; page: Promise<HistoryPage> }>()

const keyOf = ({ threadId, projectId = '', isTopic }: ConversationRef): string =>
  [isTopic ? 'topic' : 'thread', projectId, threadId].join(':')

const readPage = (conversation: ConversationRef, page: HistoryQuery): Promise<HistoryPage> =>
  conversation.isTopic
    ? messagesApi.listTopic(conversation.threadId, page)
    : messagesApi.listByThread(conversation.threadId, page)

export function prefetchThreadHistory(conversation: ConversationRef, now = Date.now()): void {
  const key = keyOf(conversation)
  if (now - (readAhead.get(key)?.startedAt ?? 0) < FRESH_MS) return
  const page = readPage(conversation, FIRST_PAGE)
  readAhead.set(key, { startedAt: now, page })
  page.catch((error: unknown) => {
    readAhead.delete(key)
    // The page of the conversation reads it again and tells what is wrong.
    if (!isAbortError(error)) console.warn('[chat] The history could not be read ahead:', error)
  })
}

/** A page that was read ahead is used once, while it is fresh. */
export async function loadThreadHistory(
  conversation: ConversationRef,
  page: HistoryQuery = FIRST_PAGE,
): Promise<HistoryPage> {
  const key = keyOf(conversation)
  const ahead = page.before || page.limit !== FIRST_PAGE.limit ? undefined : readAhead.get(key)
  if (!ahead) return readPage(conversation, page)
  readAhead.delete(key)
  return Date.now() - ahead.startedAt < FRESH_MS ? ahead.page : readPage(conversation, page)
}
