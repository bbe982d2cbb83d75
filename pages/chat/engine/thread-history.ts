/** Reads the stored messages of a conversation, also ahead, while somebody is about to open it. */
import { isAbortError } from '@/core/api/errors'
import { atomRegistry } from '@/core/atom-registry'
import { type HistoryQuery, messagesApi } from '@/core/endpoints/messages'
import { socketRegistry, socketStatus } from '@/core/realtime/realtime-socket'
import type { RealtimeListener } from '@/core/realtime/socket-registry'
import { toolCallPoliciesOf } from './message/policy'
import type { HistoryPage, RawHistoryMessage } from './rows/stored-message'
import { toHistoryPage } from './rows/history-rows'

const FIRST_PAGE: HistoryQuery = { limit: 50 }
const FRESH_MS = 30_000

export interface ConversationRef {
  threadId: string
  /** Of an agent thread. */
  projectId?: string | null | undefined
  isTopic?: boolean | undefined
}

interface HistoryRequest extends ConversationRef {
  page?: HistoryQuery
  skipToolCalls?: boolean
}

interface PageAhead {
  page: Promise<HistoryPage>
  forget: () => void
}

const readAhead = new Map<string, PageAhead>()

const keyOf = ({ threadId, projectId, isTopic }: ConversationRef): string =>
  [isTopic ? 'topic' : 'thread', projectId ?? '', threadId].join(':')

async function readMessages({ threadId, projectId, isTopic, page }: HistoryRequest): Promise<HistoryPage> {
  if (isTopic) return toHistoryPage(await messagesApi.listTopic(threadId, page))
  try {
    return toHistoryPage(await messagesApi.listByThread(threadId, page))
  } catch (error) {
    if (!projectId || isAbortError(error)) throw error
    return toHistoryPage(await messagesApi.list(projectId, threadId, page))
  }
}

async function readToolCalls({
  threadId,
  page,
  skipToolCalls,
}: HistoryRequest): Promise<HistoryPage['toolCalls']> {
  if (skipToolCalls || page?.before) return []
  try {
    return toolCallPoliciesOf(await messagesApi.listThreadToolCalls(threadId))
  } catch (error) {
    if (!isAbortError(error)) console.warn('Failed to fetch thread tool calls:', error)
    return []
  }
}

/** The plan of a turn that goes on stands only in the record of the agent's run. */
async function attachRunningPlan(threadId: string, rows: RawHistoryMessage[]): Promise<void> {
  const running = rows.findLast(
    ({ role, status, id }) => role === 'assistant' && status === 'processing' && id,
  )
  if (!running?.id || running.tool_calls?.length) return
  try {
    const { steps } = await messagesApi.getThreadMessageAgentRun(threadId, running.id)
    const plan = steps?.findLast(({ name }) => name === 'todo')?.arguments
    if (typeof plan === 'string')
      running.tool_calls = [{ id: `${running.id}:plan`, function: { name: 'todo', arguments: plan } }]
  } catch {
    // The plan comes with its next change.
  }
}

async function readPage(request: HistoryRequest): Promise<HistoryPage> {
  const [history, toolCalls] = await Promise.all([readMessages(request), readToolCalls(request)])
  if (!request.isTopic && !request.skipToolCalls && !request.page?.before)
    await attachRunningPlan(request.threadId, history.rawMessages)
  return { ...history, toolCalls: [...history.toolCalls, ...toolCalls] }
}

/** Something may have happened there: the workspace tells of a message, or could tell nothing for a while. */
function followNews({ threadId, projectId }: ConversationRef, onNews: () => void): () => void {
  const listener: RealtimeListener = (_text, { thread_key, thread_id }) => {
    if (thread_key === threadId || thread_id === threadId) onNews()
  }
  const ends = [
    atomRegistry.subscribe(socketStatus, onNews),
    ...(projectId ? ['', projectId] : ['']).map((key) => socketRegistry.subscribe('company', key, listener)),
  ]
  return () => {
    for (const end of ends) end()
  }
}

export function prefetchThreadHistory(conversation: ConversationRef): void {
  const key = keyOf(conversation)
  if (readAhead.has(key)) return
  const forget = () => {
    clearTimeout(timer)
    unfollow()
    if (readAhead.get(key) === entry) readAhead.delete(key)
  }
  const unfollow = followNews(conversation, forget)
  const timer = setTimeout(forget, FRESH_MS)
  const entry = { page: readPage({ ...conversation, page: FIRST_PAGE }), forget }
  readAhead.set(key, entry)
  entry.page.catch((error: unknown) => {
    forget()
    // The page of the conversation reads it again and tells what is wrong.
    if (!isAbortError(error)) console.warn('[chat] The history could not be read ahead:', error)
  })
}

/** A page that was read ahead is used once, while nothing has come since. */
export async function loadThreadHistory(request: HistoryRequest): Promise<HistoryPage> {
  const { page = FIRST_PAGE } = request
  const isFirst = !page.before && page.limit === FIRST_PAGE.limit
  const ahead = isFirst ? readAhead.get(keyOf(request)) : undefined
  ahead?.forget()
  return ahead?.page ?? readPage({ ...request, page })
}
