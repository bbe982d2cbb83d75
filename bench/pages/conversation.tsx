/** A conversation of any length and nothing around it, for measuring. */
import type { ChatMessage } from '@/chat/engine/message/chat-message'
import { ChatScrollContainer } from '@/chat/timeline/chat-scroll-container'
import { MessageList } from '@/chat/timeline/message-list'
import { clear, painted, show } from './stage'

const TEN_MINUTES = 600_000
const LAST = Date.UTC(2026, 5, 1)

const ANSWER = `Two thirds go into \`recalculateTotals()\`: it runs **once for each item**.

1. Call it once a change.
2. Keep the sum of each row.

| Step | Before | After |
|---|---:|---:|
| Totals | 2.7 s | 0.1 s |

\`\`\`ts
const totals = cart.items.reduce((sum, item) => add(sum, item.price), zero)
\`\`\``

const messageAt = (place: number, count: number): ChatMessage => ({
  id: `00000000-0000-4000-8000-${String(place).padStart(12, '0')}`,
  message:
    place % 3 === 2
      ? `Answer ${place}\n\n${ANSWER}`
      : `Message ${place} ${'and some words '.repeat(place % 9)}`,
  timestamp: new Date(LAST - (count - place) * TEN_MINUTES),
  isUser: place % 3 !== 2,
  workerName: place % 3 === 2 ? 'Orvel' : 'Yara',
  status: 'done',
  ...(place % 3 === 2 ? {} : { senderUserId: 'yara' }),
})

let messages: readonly ChatMessage[] = []

/** Made once: the collector would move messages that are new while they are opened, and count as work of the page. */
const conversations = new Map<number, readonly ChatMessage[]>()

const bench = {
  /** Gets the messages, and an empty page for them. */
  async prepare(count: number): Promise<void> {
    clear()
    messages =
      conversations.get(count) ?? Array.from({ length: count }, (_, place) => messageAt(place, count))
    conversations.set(count, messages)
    await painted()
  },
  /** Until the newest messages are on the screen. */
  async open(): Promise<void> {
    show(
      <ChatScrollContainer scrollKey={String(messages.length)}>
        <MessageList messages={messages} currentUserId="me" onToggleReaction={() => {}} />
      </ChatScrollContainer>,
    )
    await painted()
  },
  /** One frame in which older messages come by. */
  async scroll(step: number): Promise<void> {
    document.querySelector('[data-chat-scroll]')!.scrollTop -= step
    await painted()
  },
}

declare global {
  interface Window {
    bench: typeof bench
  }
}
window.bench = bench
