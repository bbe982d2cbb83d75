/**
 * What the user hasn't read. A thread key is the id of an agent thread, a channel or a direct message; only
 * keys with unread messages have a count.
 */
import { authState } from '@/core/accounts/auth-state'
import { isAbortError } from '@/core/api/errors'
import { unreadApi } from '@/core/endpoints/unread'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { KeyedStore, useAllKeys, useKey, useKeysAmong } from '@/core/stores/keyed-store'
import { loadAgainSoon } from './load-target'
import { archivedProjectThreads } from './project-threads'

const counts = new KeyedStore<number>()
const lastReads = new KeyedStore<string>()

/** For a row: redraws with this conversation's count alone. */
export const useUnreadOf = (threadKey: string | null | undefined): number => useKey(counts, threadKey) ?? 0

/** When the user last read the conversation, as far as this page knows. */
export const lastReadAtOf = (threadKey: string): string | null => lastReads.get(threadKey) ?? null

/** For a row that stands for several conversations. */
export const useUnreadAmong = (threadKeys: readonly string[]) => useKeysAmong(counts, threadKeys)

/** For a screen that looks at all conversations at once. */
export const useUnreadByKey = () => useAllKeys(counts)

/** Apart from what is archived, which no list shows as unread. */
export function useIsAnythingUnread(): boolean {
  useAllKeys(archivedProjectThreads.store)
  return Object.keys(useUnreadByKey()).some((key) => !archivedProjectThreads.projectOf(key))
}

/** What has come and what has been read since the summary was asked for, which may not know of it. */
const countedMeanwhile = new Map<string, number>()
const readMeanwhile = new Set<string>()

export function countUnread(threadKey: string): void {
  counts.set(threadKey, (counts.get(threadKey) ?? 0) + 1)
  countedMeanwhile.set(threadKey, (countedMeanwhile.get(threadKey) ?? 0) + 1)
  untoldReads.delete(threadKey)
}

/** The ids of the latest events that have been counted: repeated ones come soon, and a busy day has many. */
const counted = new ByteBoundedLruCache<string, true>({ maxEntries: 1000 })

/** An event may come more than once, and is news once. */
export function isNews(eventId: string): boolean {
  const isKnown = counted.has(eventId)
  counted.set(eventId, true)
  return !isKnown
}

/** The user has read the conversation, here or elsewhere. */
export function clearUnread(threadKey: string, lastReadAt = new Date().toISOString()): void {
  readMeanwhile.add(threadKey)
  countedMeanwhile.delete(threadKey)
  counts.set(threadKey, undefined)
  lastReads.set(threadKey, lastReadAt)
}

/**
 * Nobody can tell whether a summary counts what has come, or been read, since it was asked for. Then it is asked for again
 * after the pause, which grows where that happens all the time.
 */
export async function loadUnread(isWanted: () => boolean, pause = 1000): Promise<void> {
  countedMeanwhile.clear()
  readMeanwhile.clear()
  // The service doesn't know yet.
  for (const [key, { toldAt }] of untoldReads) if (toldAt === Infinity) readMeanwhile.add(key)
  try {
    const entries = await unreadApi.summary()
    if (!isWanted()) return
    const news = entries.filter(({ thread_key }) => !readMeanwhile.has(thread_key))
    const unread = new Map(news.map(({ thread_key, unread_count }) => [thread_key, unread_count]))
    const isInDoubt = (key: string) => countedMeanwhile.has(key) || readMeanwhile.has(key)
    if (entries.some(({ thread_key, unread_count }) => unread_count > 0 && isInDoubt(thread_key)))
      setTimeout(() => isWanted() && void loadUnread(isWanted, 2 * pause), pause)
    for (const [key, count] of countedMeanwhile) unread.set(key, Math.max(count, unread.get(key) ?? 0))
    counts.replaceAll([...unread].filter(([, count]) => count > 0))
    lastReads.replaceAll([
      ...Object.entries(lastReads.all()).filter(([key]) => readMeanwhile.has(key)),
      ...news.flatMap(({ thread_key, last_read_at }) =>
        last_read_at ? [[thread_key, last_read_at] as const] : [],
      ),
    ])
  } catch (error) {
    if (!isAbortError(error)) console.warn('[Dashboard] Failed to load unread summary:', error)
    loadAgainSoon(error)
  }
}

/** So long may a connection be dead, as after a sleep of the machine, before anybody notices. */
const UNNOTICED_MS = 60_000
/** One that lives gives a sign more often. */
const LONGEST_PAUSE_MS = 20_000

/**
 * By thread key, the last message read, for the next connection to tell again: it was told on one that may have been
 * dead, or without any (`toldAt` is infinite).
 */
const untoldReads = new Map<string, { messageId: string | undefined; toldAt: number }>()

/** Clears the conversation's count here and in the user's other windows. */
export function markThreadRead(threadKey: string, lastReadMessageId?: string): void {
  if (!threadKey || !authState.getState().activeWorkspaceId) return
  clearUnread(threadKey)
  const toldAt = socketRegistry.connected ? Date.now() : Infinity
  untoldReads.set(threadKey, { messageId: lastReadMessageId, toldAt })
  socketRegistry.sendRaw({
    type: 'mark_read',
    thread_key: threadKey,
    ...(lastReadMessageId ? { last_read_message_id: lastReadMessageId } : {}),
  })
}

/** For a connection that has ended. What was told while it lived has arrived: told again, it would hide later news. */
export function forgetToldReads(): void {
  const { lastPongAt } = socketRegistry
  const livedUntil = Date.now() - lastPongAt > LONGEST_PAUSE_MS ? lastPongAt : Date.now()
  for (const [threadKey, { toldAt }] of untoldReads) if (toldAt <= livedUntil) untoldReads.delete(threadKey)
}

/** For a new connection. */
export function tellReads(): void {
  for (const [threadKey, { messageId, toldAt }] of untoldReads)
    if (toldAt > Date.now() - UNNOTICED_MS) markThreadRead(threadKey, messageId)
  untoldReads.clear()
}

/** For another workspace. */
export function forgetUnread(): void {
  counted.clear()
  counts.replaceAll([])
  lastReads.replaceAll([])
  untoldReads.clear()
}
