/** What a frame's document can't refuse to strangers, and the page has to notice itself. */
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { useLatest } from '@/core/use-latest'

/** No picture above all others, and no focus that the user hasn't given, in browsers that know of it. */
export const FRAME_PERMISSIONS = ['picture-in-picture', 'focus-without-user-activation']
  .filter((feature) => document.featurePolicy?.features().includes(feature))
  .map((feature) => `${feature} 'none'`)
  .join('; ')

type Frame = RefObject<HTMLIFrameElement | null>

/** A frame may send this many messages at once, and a fifth of that in each second that follows. */
const MOST_MESSAGES = 1000
const MESSAGES_PER_MS = 0.2

/**
 * Tells when the frame sends more than the page can bear: a message counts once, and once more for each millisecond
 * that it keeps the page busy. Those that wait in line by then are read by nobody.
 */
export function useFloodWatch(frame: Frame, onFlood: () => void): void {
  const latest = useLatest(onFlood)
  useEffect(() => {
    let room = MOST_MESSAGES
    let last = 0
    let isFlooded = false
    const isOwn = ({ source }: MessageEvent) => source !== null && source === frame.current?.contentWindow
    const take = (event: MessageEvent) => {
      if (!isOwn(event)) return
      if (isFlooded) {
        event.stopImmediatePropagation()
        return
      }
      const now = performance.now()
      room = Math.min(MOST_MESSAGES, room + (now - last) * MESSAGES_PER_MS) - 1
      last = now
      Reflect.get(event, 'data') // the browser reads it when somebody first asks for it
      count(event)
      window.removeEventListener('message', count)
      window.addEventListener('message', count) // after all who answer it
    }
    const count = (event: MessageEvent) => {
      if (!isOwn(event) || isFlooded) return
      const now = performance.now()
      room -= now - last
      last = now
      if (room >= 0) return
      isFlooded = true
      latest()()
    }
    window.addEventListener('message', take, true) // before all who would read it
    return () => {
      window.removeEventListener('message', take, true)
      window.removeEventListener('message', count)
    }
  }, [frame, latest])
}

const isTypedInto = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement && (element.isContentEditable || element.matches('input, textarea'))

/** More in half a minute are no accident of a page that likes to be typed into. */
const MOST_THEFTS = 5
const THEFTS_COUNT_MS = 30_000
const HIDDEN_MS = 50

/**
 * Any frame may call for the focus, and would get what the user types into the page, passwords too. While somebody
 * writes in the page, an empty shield lies over the frame until the pointer comes to it: so a focus that arrives there
 * without it was taken, and goes back.
 */
export function useKeptKeyboard(frame: Frame, onTaken: () => void) {
  const [isWriting, setWriting] = useState(false)
  const [isPointedAt, setPointedAt] = useState(false)
  const pointer = useRef(false)
  const latest = useLatest(onTaken)
  /** Whether the pointer is over the frame, as far as the page can know. */
  const setPointer = useCallback((isOver: boolean) => {
    pointer.current = isOver
    setPointedAt(isOver)
  }, [])

  useEffect(() => {
    let field: HTMLElement | null = null
    let isTabbing = false
    let thefts: number[] = []
    const follow = () => {
      const { activeElement } = document
      if (activeElement === frame.current) return
      field = isTypedInto(activeElement) ? activeElement : null
      setWriting(field !== null)
    }
    const press = ({ key }: KeyboardEvent) => {
      isTabbing = key === 'Tab'
    }
    const leave = ({ timeStamp }: FocusEvent) => {
      const { current } = frame
      const isTaken = (field !== null && !pointer.current) || !navigator.userActivation.isActive
      if (!current || document.activeElement !== current || isTabbing || !isTaken) return
      thefts = [...thefts.filter((time) => timeStamp - time < THEFTS_COUNT_MS), timeStamp]
      // Only a frame that isn't drawn lets go of the focus for certain.
      current.style.display = 'none'
      const taken = field
      // The browser is still handing the keyboard over: what is focused now would not get it.
      setTimeout(() => {
        taken?.focus({ preventScroll: true })
        if (thefts.length > MOST_THEFTS) latest()()
        else setTimeout(() => (current.style.display = ''), HIDDEN_MS)
      })
    }
    // Over the frame, the pointer tells the page nothing.
    const point = ({ target }: PointerEvent) => {
      if (!frame.current?.parentElement?.contains(target as Node)) setPointer(false)
    }
    follow()
    const listening = new AbortController()
    const { signal } = listening
    document.addEventListener('pointerover', point, { signal })
    document.addEventListener('focusin', follow, { signal })
    document.addEventListener('pointerup', follow, { signal })
    window.addEventListener('keydown', press, { signal, capture: true })
    window.addEventListener('blur', leave, { signal })
    return () => listening.abort()
  }, [frame, latest, setPointer])

  return { isShielded: isWriting && !isPointedAt, letPointerIn: () => setPointer(true) }
}
