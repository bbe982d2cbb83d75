import { openDm } from '@/core/data/shared-lists'
import { messagesApi } from '@/core/endpoints/messages'
import type { ForwardTarget } from './forward-targets'

/** Answers the page of the conversation that now holds the message; a refusal is thrown with the words for it. */
export async function forwardMessage(
  messageId: string,
  chosen: readonly ForwardTarget[],
  note: string,
): Promise<string> {
  const channel = chosen.find((target) => target.kind === 'channel')
  let threadId = channel?.threadId
  let path = `/topics/${threadId}`
  if (!channel) {
    const userIds = chosen.flatMap((target) => (target.kind === 'channel' ? [] : target.userIds))
    threadId = (await openDm([...new Set(userIds)])).id
    path = `/dms/${threadId}`
  }
  if (!threadId) throw new Error('No channel selected')
  const { results } = await messagesApi.forward(
    messageId,
    [{ thread_id: threadId }],
    note.trim() || undefined,
  )
  const refusal = results?.find(({ error }) => error)?.error
  if (refusal) throw new Error(refusal)
  return path
}
