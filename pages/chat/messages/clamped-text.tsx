/*
 * Draws quoted content and, when its source text is long, clamps it to six lines behind a button
 * that shows or hides the rest.
 */
import { type ReactNode, useId, useState } from 'react'
import { cn } from '@/ui/cn'
import { typedLinesClass } from '@/ui/text-styles'

const MOST_CHARACTERS = 360
const MOST_LINES = 6

/**
 * Either limit is enough: 361 characters on a single line are long, and so are seven short lines,
 * while 360 characters on six lines still show whole.
 */
const isLongQuote = (text: string): boolean =>
  text.length > MOST_CHARACTERS || text.split('\n').length > MOST_LINES

/** A quoted text as it is drawn. Of a long one its beginning shows until the reader wants more. */
export function ClampedText({ text, children }: { text: string; children: ReactNode }) {
  const clamp = isLongQuote(text)
  const [isExpanded, setIsExpanded] = useState(false)
  const id = useId()
  return (
    <>
      <div id={id} className={cn('wrap-anywhere', typedLinesClass, clamp && !isExpanded && 'line-clamp-6')}>
        {children}
      </div>
      {clamp && (
        <button
          type="button"
          aria-expanded={isExpanded}
          aria-controls={id}
          onClick={() => setIsExpanded(!isExpanded)}
          className="self-start text-sm font-medium text-primary hover:underline"
        >
          {isExpanded ? 'Show less' : 'Show more'}
        </button>
      )}
    </>
  )
}
