import { ByteBoundedLruCache } from './stores/byte-bounded-lru'
import { isRecord } from './json-record'
import { pageDatabase } from './page-database'

/** What the cache touches of a message. */
interface SnapshotMessage {
  message?: string
  timestamp: Date
}

/** A conversation as its screen last showed it, the oldest message first. */
export interface ChatSnapshot<Message extends SnapshotMessage = SnapshotMessage, ContextUsage = unknown> {
  messages: Message[]
  /** The backend holds older messages. */
  hasMore: boolean
  /** Where the page before the oldest message starts. */
  nextBefore: string | null
  contextUsage: ContextUsage
  /** Milliseconds since the epoch. */
  savedAt: number
}

interface StoredThread {
  key: string
  savedAt: number
  snapshot: ChatSnapshot
}

const DATABASE = 'orvel-chat-cache'
const STORE = 'threads'
const MOST_STORED_THREADS = 50
const MOST_STORED_MESSAGES = 100
const WRITE_DELAY = 1000

const memory = new ByteBoundedLruCache<string, ChatSnapshot>({
  maxEntries: 30,
  maxBytes: 20 * 1024 * 1024,
  sizeOf: ({ messages }) =>
    messages.reduce((bytes, { message = '' }) => bytes + 512 + 2 * message.length, 256),
})
const pendingWrites = new Map<string, ReturnType<typeof setTimeout>>()
/** Raised by each full clear: what was read or scheduled before it must not come back. */
let generation = 0

const ask = pageDatabase(DATABASE, STORE, (database) => {
  database.createObjectStore(STORE, { keyPath: 'key' }).createIndex('savedAt', 'savedAt')
})

/** Null while a part is unknown: then nothing is read or written. */
export const chatCacheKey = (parts: {
  userId?: string | null
  companyId?: string | null
  threadKey?: string | null
}): string | null => {
  const { userId, companyId, threadKey } = parts
  return userId && companyId && threadKey ? `${userId}:${companyId}:${threadKey}` : null
}

/** What this page still holds, at once. */
export const getCachedChatSnapshot = <Snapshot extends ChatSnapshot = ChatSnapshot>(
  key: string | null,
): Snapshot | undefined => (key === null ? undefined : (memory.get(key) as Snapshot | undefined))

/** What an earlier run of the application has left. */
export async function loadChatSnapshot<Snapshot extends ChatSnapshot = ChatSnapshot>(
  key: string | null,
): Promise<Snapshot | undefined> {
  if (key === null) return undefined
  const begun = generation
  const record = await ask<StoredThread>('readonly', (threads) => threads.get(key))
  const snapshot = revive(record)
  if (!snapshot || begun !== generation) return undefined
  if (!memory.has(key)) memory.set(key, snapshot)
  return snapshot as Snapshot
}

/** Keeps the whole snapshot in the page and, a second after the last change, `stored` for the next start. */
export function saveChatSnapshot(
  key: string | null,
  snapshot: ChatSnapshot,
  stored: ChatSnapshot | null,
): void {
  if (key === null) return
  memory.set(key, snapshot)
  if (!stored) return
  const record = { key, savedAt: stored.savedAt, snapshot: newestOf(stored) }
  clearTimeout(pendingWrites.get(key))
  pendingWrites.set(
    key,
    setTimeout(() => {
      pendingWrites.delete(key)
      void write(record)
    }, WRITE_DELAY),
  )
}

export function deleteChatSnapshot(key: string | null): void {
  if (key === null) return
  memory.delete(key)
  clearTimeout(pendingWrites.get(key))
  pendingWrites.delete(key)
  void ask('readwrite', (threads) => threads.delete(key))
}

/** Completes when nothing is left on this machine. */
export async function clearChatSnapshots(): Promise<void> {
  generation += 1
  memory.clear()
  for (const timer of pendingWrites.values()) clearTimeout(timer)
  pendingWrites.clear()
  await ask('readwrite', (threads) => threads.clear())
}

/** A shortened list has no cursor: older messages wait for the backend's own history. */
const newestOf = (snapshot: ChatSnapshot): ChatSnapshot =>
  snapshot.messages.length > MOST_STORED_MESSAGES
    ? {
        ...snapshot,
        messages: snapshot.messages.slice(-MOST_STORED_MESSAGES),
        hasMore: true,
        nextBefore: null,
      }
    : snapshot

function revive(record: StoredThread | undefined): ChatSnapshot | undefined {
  const snapshot = record?.snapshot
  if (!snapshot || !Array.isArray(snapshot.messages)) return undefined
  const messages = snapshot.messages
    .filter(isRecord)
    .map((message) => ({ ...message, timestamp: new Date(message.timestamp) }))
  return { ...snapshot, messages }
}

async function write(record: StoredThread): Promise<void> {
  await ask('readwrite', (threads) => threads.put(record))
  const count = (await ask('readonly', (threads) => threads.count())) ?? 0
  if (count <= MOST_STORED_THREADS) return
  const oldest = await ask('readonly', (threads) =>
    threads.index('savedAt').getAllKeys(null, count - MOST_STORED_THREADS),
  )
  for (const key of oldest ?? []) await ask('readwrite', (threads) => threads.delete(key))
}
