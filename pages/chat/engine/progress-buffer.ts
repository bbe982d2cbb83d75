import { dedupeToolCallPolicies } from './rows/policy-merge'
import type { Worker } from './rows/assistant-rows'
import type { ChatMessage } from './message/chat-message'
import { applyProgressEvents } from './rows/progress-reducer'
import type { ProgressEvent } from './rows/stream-events'
import type { ListUpdater } from './rows/type-out'

/** Also when no frame is drawn, as in a hidden window. */
const LONGEST_WAIT = 250

export interface ProgressBufferOptions {
  setMessages: ListUpdater
  progressOpts: Worker
  /** Once for each flush, with the last event of it and the list that it has led to. */
  onAfterFlush?: ((lastEvent: ProgressEvent, messages: ChatMessage[]) => void) | undefined
}

/**
 * Events come faster than the screen is drawn: those of two frames change the list at once. Words appear one after the
 * other anyway, and each change has the whole conversation looked at.
 */
export function createProgressBuffer(options: () => ProgressBufferOptions) {
  let events: ProgressEvent[] = []
  let frame: number | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  const flushBuffer = (): void => {
    clearTimeout(timer)
    timer = undefined
    if (frame !== undefined) cancelAnimationFrame(frame)
    frame = undefined
    const lastEvent = events.at(-1)
    if (!lastEvent) return
    const batch = events
    events = []
    const { setMessages, progressOpts, onAfterFlush } = options()
    let result: ChatMessage[] = []
    setMessages((messages) => {
      result = dedupeToolCallPolicies(applyProgressEvents(messages, batch, progressOpts))
      return result
    })
    onAfterFlush?.(lastEvent, result)
  }

  const enqueueProgressEvent = (event: ProgressEvent): void => {
    events.push(event)
    if (timer !== undefined) return
    timer = setTimeout(flushBuffer, LONGEST_WAIT)
    if (typeof requestAnimationFrame !== 'function') return
    // In a task apart from the drawing, so that a key or a click waits for one of them at most.
    const flushSoon = () => {
      clearTimeout(timer)
      timer = setTimeout(flushBuffer)
    }
    frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(flushSoon)
    })
  }

  return { enqueueProgressEvent, flushBuffer }
}
