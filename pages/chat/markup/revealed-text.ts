/** Shows text that arrives in bursts at the pace of a calm hand. */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { prefersReducedMotion } from '@/ui/reduced-motion'

const TIME_CONSTANT_MS = 160
const SLOWEST_PER_SECOND = 90
/** For the rest of a text that has stopped growing. */
const CATCH_UP_FACTOR = 3

const RECENT_MS = 1500

/** Fast over a large gap, never crawling over a small one. */
export const revealStep = (current: number, target: number, elapsedMs: number): number => {
  if (current >= target) return target
  const eased = (target - current) * (1 - Math.exp(-elapsedMs / TIME_CONSTANT_MS))
  return Math.min(target, current + Math.max(eased, (SLOWEST_PER_SECOND * elapsedMs) / 1000))
}

const ofLatest = <Value>() => new ByteBoundedLruCache<string, Value>({ maxEntries: 50 })

/** How far each text has come, so that a row that is drawn anew goes on where the old one was. */
const reached = ofLatest<number>()

const characters = new Intl.Segmenter()
/** No character that people see as one is longer. */
const LONGEST_CHARACTER = 32

/** The text up to the position, without the half of a character that may lie there. */
const cutAt = (text: string, position: number): string => {
  const end = Math.floor(position)
  if (end >= text.length) return text
  const start = Math.max(0, end - LONGEST_CHARACTER)
  const around = characters.segment(text.slice(start, end + LONGEST_CHARACTER))
  return text.slice(0, start + (around.containing(end - start)?.index ?? 0))
}

const startOf = (text: string, key: string | undefined): number =>
  Math.min((key === undefined ? undefined : reached.get(key)) ?? text.length, text.length)

/** The part of the text to show now. `live` while more of it is to come. */
export function useRevealedText(text: string, revealKey?: string, live = false): string {
  const [position, setPosition] = useState(() => startOf(text, revealKey))
  const latest = useRef(position)
  const known = useRef(text)

  // What doesn't go on from the text that was shown gathers what stood around it: that has been read.
  useLayoutEffect(() => {
    const goesOn = known.current !== '' && text.startsWith(known.current)
    known.current = text
    if (live || goesOn) return
    latest.current = text.length
    setPosition(text.length)
  }, [text, live])

  useEffect(() => {
    const moveTo = (next: number) => {
      latest.current = next
      setPosition(next)
      if (revealKey === undefined) return
      if (next < text.length || live) reached.set(revealKey, next)
      else reached.delete(revealKey)
    }
    if (latest.current >= text.length || prefersReducedMotion()) {
      moveTo(text.length)
      return undefined
    }
    let before = performance.now()
    let frame = requestAnimationFrame(function step(now) {
      const elapsed = Math.max(0, now - before) * (live ? 1 : CATCH_UP_FACTOR)
      before = now
      moveTo(revealStep(latest.current, text.length, elapsed))
      if (latest.current < text.length) frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [text, revealKey, live])

  return cutAt(text, position)
}

const streaming = ofLatest<true>()
const finishedAt = ofLatest<number>()

/** Whether the message stopped streaming a moment ago. Has to be asked while it streams, too. */
export function recentlyFinishedStreaming(
  key: string,
  isStreaming: boolean,
  now = performance.now(),
): boolean {
  if (isStreaming) {
    streaming.set(key, true)
    return false
  }
  if (streaming.delete(key)) finishedAt.set(key, now)
  return now - (finishedAt.get(key) ?? -Infinity) < RECENT_MS
}
