import { useLayoutEffect, useRef, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { messageElement } from './wanted-messages'

/** Marks the element in which a conversation scrolls. */
export const CHAT_SCROLL_ATTRIBUTE = 'data-chat-scroll'

const TICK_MS = 100
const MOST_OLDER_PAGES = 20
const MOST_SEARCHES = 20
/** Unchanged this many ticks in a row, the view has come to rest. */
const STILL_TICKS = 3
const MOST_SETTLE_TICKS = 30

export interface DeepLinkHistory {
  messages: readonly { id: string }[]
  hasOlder: boolean
  isLoadingOlder: boolean
  loadOlder: () => unknown
}

const scrollArea = (): HTMLElement | null => document.querySelector(`[${CHAT_SCROLL_ATTRIBUTE}]`)

const scrollToBottom = (): void => {
  const area = scrollArea()
  if (area) area.scrollTop = area.scrollHeight
}

/** Farther than that many views, the way there would only be a blur. */
const FAR = 3

/** Brings the message into the middle of the view. */
function showMessage(messageId: string, mayGlide = false): void {
  const area = scrollArea()
  const element = messageElement(messageId)
  if (!area || !element) return
  const distance = element.getBoundingClientRect().top - area.getBoundingClientRect().top
  const isNear = Math.abs(distance) < FAR * area.clientHeight
  element.scrollIntoView({ behavior: mayGlide && isNear ? 'smooth' : 'instant', block: 'center' })
}

interface Way {
  messageId: string
  /** The reader sees the way there; whoever has just come finds the message without one. */
  mayGlide: boolean
  history: () => DeepLinkHistory | null | undefined
  onEnd: (isFound: boolean) => void
}

/** Loads older history until it holds the message, scrolls there and calls back when the view has come to rest. */
function goToMessage({ messageId, mayGlide, history, onEnd }: Way): () => void {
  let olderPages = 0
  let searches = 0
  let settleTicks = 0
  let stillTicks = 0
  let lastTop = Number.NaN
  let isStopped = false

  const tick = () => {
    if (isStopped) return
    if (settleTicks > 0) {
      const top = scrollArea()?.scrollTop ?? 0
      stillTicks = top === lastTop ? stillTicks + 1 : 0
      lastTop = top
      settleTicks += 1
      if (stillTicks < STILL_TICKS && settleTicks <= MOST_SETTLE_TICKS) return
      // What was drawn on the way may be higher than it was thought to be.
      showMessage(messageId)
      end(true)
      return
    }
    const { messages = [], hasOlder = false, isLoadingOlder = false, loadOlder } = history() ?? {}
    const isLoaded = messages.some(({ id }) => id === messageId)
    if (loadOlder && !isLoaded && isLoadingOlder) return
    if (loadOlder && !isLoaded && hasOlder && olderPages < MOST_OLDER_PAGES) {
      olderPages += 1
      loadOlder()
      return
    }
    searches += 1
    if (messageElement(messageId)) {
      settleTicks = 1
      showMessage(messageId, mayGlide)
    } else if (searches >= MOST_SEARCHES) {
      scrollToBottom()
      end(false)
    }
  }
  const timer = setInterval(tick, TICK_MS)
  // Before the picture: nobody sees another part of the conversation first.
  queueMicrotask(tick)
  const stop = () => {
    clearInterval(timer)
    isStopped = true
  }
  const end = (isFound: boolean) => {
    stop()
    onEnd(isFound)
  }
  return stop
}

interface DeepLinkOptions {
  messageId?: string | null | undefined
  /** Another one each time that somebody follows a link, be it the same link again. */
  visitKey?: string
  /** The conversation's first page is shown. */
  ready: boolean
  history?: DeepLinkHistory | null | undefined
}

/** Brings a linked message into view, with as much of the older history as that takes. */
export function useMessageDeepLink({ messageId = null, visitKey = '', ready, history }: DeepLinkOptions) {
  const [done, setDone] = useState<{ messageId: string; visitKey: string; isFound: boolean } | null>(null)
  const latestHistory = useLatest(history)
  const isPending = messageId !== null && (done?.messageId !== messageId || done.visitKey !== visitKey)
  const firstVisit = useRef(visitKey)

  useLayoutEffect(() => {
    if (!isPending || !ready) return undefined
    return goToMessage({
      messageId,
      mayGlide: visitKey !== firstVisit.current,
      history: latestHistory,
      onEnd: (isFound) => setDone({ messageId, visitKey, isFound }),
    })
  }, [isPending, ready, messageId, visitKey, latestHistory])

  return { highlightId: !isPending && done?.isFound ? messageId : null, suppressAutoScroll: isPending }
}
