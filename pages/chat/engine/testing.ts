/** A backend for one conversation, played in the test: it stores, tells what happens, and can be cut off. */
import { socketRegistry } from '@/core/realtime/realtime-socket'
import type { RegistrySocket } from '@/core/realtime/socket-registry'
import { wait } from '@/core/wait'
import type { ChatEngineOptions } from './engine-contract'
import type { HistoryPage } from './rows/stored-message'
import { toHistoryPage } from './rows/history-rows'
import { Outbox, outboxes, outboxOf } from './outbox'
import { ME } from './message/testing'

export type Row = Record<string, unknown> & { id: string; role: string }
export type Frame = Record<string, unknown>

export const SESSION = 'session'

export class PlayedBackend {
  constructor() {
    const outbox = outboxOf(SESSION, ME)
    for (const { row } of outbox.all) outbox.delete(row.id)
    outboxes.clear()
  }

  rows: Row[] = []
  toolCalls: Frame[] = []
  /** What the page has sent, subscriptions aside. */
  received: Frame[] = []
  /** How each frame reaches the page. */
  deliver = (text: string): void => socketRegistry.handleMessage(text)
  onMessage: (frame: Frame) => void = () => {}
  /** What the agent has said so far, for a page that comes in mid-sentence. */
  streamSnapshot: () => Frame | null = () => null
  /** The line is dead, and the page doesn't know it yet. */
  isDeaf = false
  private socket: RegistrySocket | null = null

  connect(): void {
    const socket: RegistrySocket = {
      readyState: 1,
      send: (text) => this.hear(socket, JSON.parse(text as string) as Frame),
    }
    this.socket = socket
    socketRegistry.attach(socket, 'W')
  }

  lose(): void {
    const { socket } = this
    this.socket = null
    this.isDeaf = false
    if (socket) socketRegistry.detach(socket)
  }

  private hear(socket: RegistrySocket, frame: Frame): void {
    if (socket !== this.socket || this.isDeaf) return
    if (frame.type === 'subscribe')
      queueMicrotask(() => {
        if (socket !== this.socket) return
        socketRegistry.handleMessage(JSON.stringify({ ...frame, type: 'subscribed' }))
        const snapshot = this.streamSnapshot()
        if (snapshot) this.tell({ type: 'stream_snapshot', ...snapshot })
      })
    else if (frame.type !== 'unsubscribe' && frame.type !== 'mark_read') {
      this.received.push(frame)
      if (frame.type === 'message') this.onMessage(frame)
    }
  }

  /** Nobody hears it while the socket is lost. */
  tell(frame: Frame): void {
    if (this.socket && !this.isDeaf) this.deliver(JSON.stringify({ session_id: SESSION, ...frame }))
  }

  tellAgent(type: string, data: Frame): void {
    this.tell({ type, data })
  }

  /** Milliseconds that an answer is under way, while things go on. */
  latency = (): number => 0

  readonly fetch = async (): Promise<HistoryPage> => {
    const answer = structuredClone({ messages: this.rows, tool_calls: this.toolCalls, has_more: false })
    await wait(this.latency())
    return toHistoryPage(answer)
  }
}

/** That of a window which shows the conversation. */
export function openOutbox(storageKey: string | null): Outbox {
  const outbox = new Outbox(storageKey)
  outbox.attend(() => {})
  return outbox
}

export const engineOptions = (
  backend: PlayedBackend,
  options: Partial<ChatEngineOptions> = {},
): ChatEngineOptions => ({
  sessionId: SESSION,
  workerId: 'main',
  workerName: 'Orvel',
  currentUserId: ME,
  currentUserName: 'Yara',
  history: {
    enabled: true,
    loadKey: 'thread',
    cacheKey: null,
    fetch: backend.fetch,
    resolveUserId: (id) => id,
  },
  resolveThreadId: () => 'thread',
  resolveRunThreadId: () => 'thread',
  ...options,
})
