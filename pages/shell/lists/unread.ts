/**
 * What the user hasn't read. A thread key is the id of an agent thread, a channel or a direct message; only
 * keys with unread messages have a count.
 */
import { authState } from '@/core/accounts/auth-state'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { KeyedStore, useAllKeys, useKey } from './keyed-store'

const counts = new KeyedStore<number>()
const lastReads = new KeyedStore<string>()

/** For a row: redraws with this conversation's count alone. */
export const useUnreadCount = (threadKey: string | null | undefined): number => useKey(counts, threadKey) ?? 0

/** For a screen that looks at all conversations at once. */
export const useUnreadByKey = () => useAllKeys(counts)
export const useLastReadAtByKey = () => useAllKeys(lastReads)

export const useUnreadTotal = (): number =>
  Object.values(useAllKeys(counts)).reduce((total, count) => total + count, 0)

export const countUnread = (threadKey: string): void =>
  counts.set(threadKey, (counts.get(threadKey) ?? 0) + 1)

/** The user has read the conversation, here or elsewhere. */
export function clearUnread(threadKey: string, lastReadAt = new Date().toISOString()): void {
  counts.set(threadKey, undefined)
  lastReads.set(threadKey, lastReadAt)
}

/** Clears the conversation's count here and in the user's other windows. */
export function markThreadRead(threadKey: string, lastReadMessageId?: string): void {
  if (!threadKey || !authState.getState().activeWorkspaceId) return
  clearUnread(threadKey)
  socketRegistry.sendRaw({
    type: 'mark_read',
    thread_key: threadKey,
    ...(lastReadMessageId ? { last_read_message_id: lastReadMessageId } : {}),
  })
}
