/** Reads the stored messages of a conversation, also ahead, while somebody is about to open it. */
import { isAbortError } from '@/core/api/errors'
import { type HistoryQuery, messagesApi } from '@/core/endpoints/messages'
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

export interface HistoryRequest extends ConversationRef {
  page?: HistoryQuery
  skipToolCalls?: boolean
}

const readAhead = new Map<string, { startedAt: number; page: Promise<HistoryPage> }>()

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

export function prefetchThreadHistory(conversation: ConversationRef, now = Date.now()): void {
  const key = keyOf(conversation)
  if (now - (readAhead.get(key)?.startedAt ?? 0) < FRESH_MS) return
  const entry = { startedAt: now, page: readPage({ ...conversation, page: FIRST_PAGE }) }
  readAhead.set(key, entry)
  entry.page.catch((error: unknown) => {
    if (readAhead.get(key) === entry) readAhead.delete(key)
    // The page of the conversation reads it again and tells what is wrong.
    if (!isAbortError(error)) console.warn('[chat] The history could not be read ahead:', error)
  })
}

/** A page that was read ahead is used once, while it is fresh. */
export async function loadThreadHistory(request: HistoryRequest): Promise<HistoryPage> {
  const { page = FIRST_PAGE } = request
  const key = keyOf(request)
  const isFirst = !page.before && page.limit === FIRST_PAGE.limit
  const ahead = isFirst ? readAhead.get(key) : undefined
  if (ahead) readAhead.delete(key)
  return ahead && Date.now() - ahead.startedAt < FRESH_MS ? ahead.page : readPage({ ...request, page })
}
