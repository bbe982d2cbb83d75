/** Reads the stored messages of a conversation, also ahead, while somebody is about to open it. */
import { authState } from '@/core/accounts/auth-state'
import { isAbortError } from '@/core/api/errors'
import { type HistoryQuery, messagesApi } from '@/core/endpoints/messages'
import { recordsOf } from '@/core/json-record'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { wait } from '@/core/wait'
import type { ToolCallPolicy } from './message/chat-message'
import { isFinished } from './message/message-status'
import { isClientToolPolicy, toolCallPoliciesOf } from './message/policy'
import type { HistoryPage, RawHistoryMessage } from './rows/stored-message'
import { toHistoryPage } from './rows/history-rows'

const FIRST_PAGE: HistoryQuery = { limit: 50 }
const FRESH_MS = 30_000
/** Longer than a slow answer takes: what comes later moves the messages that show. */
const PATIENCE_MS = 2800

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
  askedAt: number
  /** Nothing where it has failed: the page of the conversation reads it again and tells what is wrong. */
  answer: Promise<HistoryPage | undefined>
}

const readAhead = new Map<string, PageAhead>()

/** Nobody sees what was read for another account. */
const keyOf = ({ threadId, projectId, isTopic }: ConversationRef): string =>
  [authState.getState().dataEpoch, isTopic ? 'topic' : 'thread', projectId ?? '', threadId].join(':')

async function readMessages({ threadId, projectId, isTopic, page }: HistoryRequest): Promise<HistoryPage> {
  if (isTopic) return toHistoryPage(await messagesApi.listTopic(threadId, page))
  try {
    return toHistoryPage(await messagesApi.listByThread(threadId, page))
  } catch (error) {
    if (!projectId || isAbortError(error)) throw error
    return toHistoryPage(await messagesApi.list(projectId, threadId, page))
  }
}

async function readToolCalls({ threadId, page, skipToolCalls }: HistoryRequest): Promise<ToolCallPolicy[]> {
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

/** So does what an agent had said before it asked somebody. */
async function attachWordsBeforeAsking(
  threadId: string,
  rows: RawHistoryMessage[],
  toolCalls: readonly ToolCallPolicy[],
): Promise<Pick<HistoryPage, 'late'>> {
  const policies = new Map(toolCalls.map((policy) => [policy.tool_call_id, policy]))
  const asking = rows.filter(
    ({ content, tool_calls = [] }) =>
      typeof content === 'string' &&
      content.trim() !== '' &&
      tool_calls.some(({ id = '', function: { name } }) => {
        const policy = policies.get(id)
        return policy ? !isClientToolPolicy(policy) : name === 'ask'
      }),
  )
  if (asking.length === 0) return {}
  const attach = async (row: RawHistoryMessage) => {
    const { id } = row
    if (!id) return
    const { steps } = await queryClient.fetchQuery({
      queryKey: queryKeys.messages.agentRun(authState.getState().activeWorkspaceId, id),
      queryFn: () => messagesApi.getThreadMessageAgentRun(threadId, id),
      staleTime: isFinished(row.status) ? Infinity : 0,
    })
    row.steps = recordsOf(steps)
  }
  // The messages don't wait for late ones. Until they come, the decisions stand above the text.
  const attached = Promise.allSettled(
    asking.map((row) =>
      attach(row).catch(() => {
        // The words that led to the decisions are among these.
        if (isFinished(row.status)) row.steps = [{ type: 'message', content: row.content }]
      }),
    ),
  )
  const isLate = await Promise.race([attached.then(() => false), wait(PATIENCE_MS).then(() => true)])
  return isLate ? { late: attached } : {}
}

export async function loadThreadHistory(request: HistoryRequest): Promise<HistoryPage> {
  const { threadId, isTopic, skipToolCalls, page } = request
  const [history, listed] = await Promise.all([readMessages(request), readToolCalls(request)])
  const { rawMessages } = history
  const toolCalls = [...history.toolCalls, ...listed]
  const [words] = await Promise.all([
    attachWordsBeforeAsking(threadId, rawMessages, toolCalls),
    !isTopic && !skipToolCalls && !page?.before && attachRunningPlan(threadId, rawMessages),
  ])
  return { ...history, ...words, toolCalls }
}

export function prefetchThreadHistory(conversation: ConversationRef): void {
  const key = keyOf(conversation)
  if (readAhead.has(key)) return
  const answer = loadThreadHistory({ ...conversation, page: FIRST_PAGE }).catch((error: unknown) => {
    if (!isAbortError(error)) console.warn('[chat] The history could not be read ahead:', error)
    return undefined
  })
  const ahead: PageAhead = { askedAt: Date.now(), answer }
  readAhead.set(key, ahead)
  setTimeout(() => {
    if (readAhead.get(key) === ahead) readAhead.delete(key)
  }, FRESH_MS)
}

/**
 * What was read ahead may show at once, unless the conversation has shown something newer. It knows nothing of what has
 * happened since, and is no answer of now.
 */
export function takePageAhead(
  conversation: ConversationRef,
  shownAt: number,
): PageAhead['answer'] | undefined {
  const key = keyOf(conversation)
  const ahead = readAhead.get(key)
  readAhead.delete(key)
  return ahead && ahead.askedAt > shownAt ? ahead.answer : undefined
}
