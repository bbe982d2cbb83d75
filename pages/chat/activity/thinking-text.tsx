/** Words about what an agent does right now. */
import { type ReactNode, useEffect, useState } from 'react'
import { cn } from '@/ui/cn'
import './thinking-text.css'

/**
 * Each dot starts 150 ms after the one before, which makes the bounce run along the row.
 */
const DOT_DELAYS = [0, 150, 300]

function BouncingDots({ className }: { className?: string }) {
  return (
    <span aria-hidden className={cn('inline-flex', className)}>
      {DOT_DELAYS.map((delay) => (
        <span key={delay} className="thinking-dot" style={{ animationDelay: `${delay}ms` }}>
          .
        </span>
      ))}
    </span>
  )
}

interface ThinkingTextProps {
  children: ReactNode
  className?: string
  showDots?: boolean
}

/** One line. The copy that lights up is no second text to read. */
export function ThinkingText({ children, className, showDots = true }: ThinkingTextProps) {
  // The same element is rendered twice below, so the lit copy has the same text, dots and
  // truncation as the one it covers.
  const line = (
    <span className="flex min-w-0">
      <span className="truncate">{children}</span>
      {showDots && <BouncingDots className="shrink-0" />}
    </span>
  )
  // The relative position anchors the copy laid over the line. That copy is hidden from screen
  // readers and lets pointer events through to the text beneath.
  return (
    <span className={cn('relative inline-flex max-w-full min-w-0 text-muted-foreground', className)}>
      {line}
      <span aria-hidden className="thinking-shimmer pointer-events-none absolute inset-0 text-foreground">
        {line}
      </span>
    </span>
  )
}

const THINKING_VERBS = [
  'Thinking',
  'Weighing',
  'Noodling',
  'Percolating',
  'Marinating',
  'Brewing',
  'Tinkering',
  'Pondering',
  'Conjuring',
  'Cooking',
  'Doodling',
]

/**
 * A Fisher-Yates shuffle on a copy, so the shared list of verbs keeps its order. An item may also
 * swap with itself, which an even shuffle needs.
 */
const shuffled = <Item,>(items: readonly Item[]): Item[] => {
  const order = [...items]
  for (let last = order.length - 1; last > 0; last -= 1) {
    const place = Math.floor(Math.random() * (last + 1))
    ;[order[last], order[place]] = [order[place]!, order[last]!]
  }
  return order
}

/** Another verb every few seconds, for as long as nothing better is known. */
export function ThinkingVerb() {
  // The initializer runs on mount only, so the order holds across renders and no verb repeats
  // until all have been shown.
  const [verbs] = useState(() => shuffled(THINKING_VERBS))
  const [place, setPlace] = useState(0)
  useEffect(() => {
    // Each change of place sets the next timeout, 5 to 8 seconds ahead. After the last of the
    // eleven verbs, place 10, the remainder leads back to 0.
    const timer = setTimeout(() => setPlace((place + 1) % verbs.length), 5000 + Math.random() * 3000)
    // Clears the pending timeout on unmount or before the next one is set, so there is one timer
    // at a time.
    return () => clearTimeout(timer)
  }, [place, verbs])
  return <ThinkingText>{verbs[place]}</ThinkingText>
}
