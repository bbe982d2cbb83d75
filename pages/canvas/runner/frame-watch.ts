/** What the frame's document can't refuse to a canvas, and the page has to notice itself. */
import { type RefObject, useEffect, useRef, useState } from 'react'
import { useLatest } from '@/core/use-latest'

type Frame = RefObject<HTMLIFrameElement | null>

/** More than any canvas needs, and few enough for the page to stay quick. */
const MOST_MESSAGES_IN_A_SECOND = 1000

/** Tells when the canvas sends more than the page can bear. The frame has to go at once: its messages wait in line. */
export function useFloodWatch(frame: Frame, onFlood: () => void): void {
  const latest = useLatest(onFlood)
  useEffect(() => {
    let since = 0
    let count = 0
    const take = ({ source, timeStamp }: MessageEvent) => {
      if (!source || source !== frame.current?.contentWindow) return
      if (timeStamp - since > 1000) [since, count] = [timeStamp, 0]
      count += 1
      if (count === MOST_MESSAGES_IN_A_SECOND) latest()()
    }
    window.addEventListener('message', take)
    return () => window.removeEventListener('message', take)
  }, [frame, latest])
}

const isTypedInto = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement && (element.isContentEditable || element.matches('input, textarea'))

const MOST_THEFTS = 5

/**
 * Any frame may call for the focus, and would get what the user types into the page, passwords too. While somebody
 * writes in the page, an empty shield lies over the frame until the pointer comes to it: so a focus that arrives there
 * without it was taken, and goes back.
 */
export function useKeptKeyboard(frame: Frame, onTaken: () => void) {
  const [field, setField] = useState<HTMLElement | null>(null)
  const [isPointedAt, setPointedAt] = useState(false)
  const isShielded = field !== null && !isPointedAt
  const latest = useLatest({ field, isShielded, onTaken })
  const thefts = useRef(0)

  useEffect(() => {
    let isTabbing = false
    const follow = () => {
      const { activeElement } = document
      if (activeElement !== frame.current) setField(isTypedInto(activeElement) ? activeElement : null)
    }
    const press = ({ key }: KeyboardEvent) => {
      isTabbing = key === 'Tab'
    }
    const leave = () => {
      const { activeElement } = document
      const { field, isShielded, onTaken } = latest()
      const isTaken = isShielded || !navigator.userActivation.isActive
      if (activeElement !== frame.current || !frame.current || isTabbing || !isTaken) return
      thefts.current += 1
      // Only a frame that isn't drawn lets go of the focus for certain.
      const { style } = frame.current
      style.display = 'none'
      field?.focus({ preventScroll: true })
      if (thefts.current > MOST_THEFTS) onTaken()
      else requestAnimationFrame(() => (style.display = ''))
    }
    follow()
    document.addEventListener('focusin', follow)
    document.addEventListener('pointerup', follow)
    window.addEventListener('keydown', press, true)
    window.addEventListener('blur', leave)
    return () => {
      document.removeEventListener('focusin', follow)
      document.removeEventListener('pointerup', follow)
      window.removeEventListener('keydown', press, true)
      window.removeEventListener('blur', leave)
    }
  }, [frame, latest])

  return { isShielded, setPointedAt }
}
