import type { ChatMessage } from '../message/chat-message'
import { changeMessage } from '../message/message-edits'
import { settleStreamedMessage } from './row-changes'

const TICK = 16
const LETTERS_A_TICK = 12

export type ListUpdater = (update: (messages: ChatMessage[]) => ChatMessage[]) => void

/** An answer that arrives whole is written out letter by letter. Each conversation has timers of its own. */
export function createTypeOut() {
  const timers = new Map<string, ReturnType<typeof setInterval>>()

  const clearTypeOutTimers = (id: string): void => {
    clearInterval(timers.get(id))
    timers.delete(id)
  }

  const typeOutMessage = (id: string, text: string, update: ListUpdater, onDone: () => void): void => {
    clearTypeOutTimers(id)
    const startedAt = Date.now()
    let shown = 0
    const typeOn = () => {
      // The timers of a hidden window come late: its answers aren't written any slower.
      const due = Math.floor((Date.now() - startedAt) / TICK) * LETTERS_A_TICK
      shown = Math.max(shown + LETTERS_A_TICK, due)
      let isDone = shown >= text.length
      update((messages) => {
        // Whatever has ended it meanwhile, it was told whole.
        isDone ||= messages.findLast((row) => row.id === id)?.isStreaming === false
        return isDone
          ? settleStreamedMessage(messages, id, text)
          : changeMessage(messages, id, (row) => ({ ...row, message: text.slice(0, shown) }))
      })
      if (!isDone) return
      clearTypeOutTimers(id)
      onDone()
    }
    timers.set(id, setInterval(typeOn, TICK))
  }

  const clearAllTypeOutTimers = (): void => {
    for (const id of timers.keys()) clearTypeOutTimers(id)
  }

  return { typeOutMessage, clearTypeOutTimers, clearAllTypeOutTimers }
}
