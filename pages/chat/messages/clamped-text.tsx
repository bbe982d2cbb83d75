import { type ReactNode, useId, useState } from 'react'
import { cn } from '@/ui/cn'
import { typedLinesClass } from '@/ui/text-styles'

const MOST_CHARACTERS = 360
const MOST_LINES = 6

export const isLongQuote = (text: string): boolean =>
  text.length > MOST_CHARACTERS || text.split('\n').length > MOST_LINES

/** A quoted text, of which a long one shows its beginning until the reader wants more. */
export function ClampedText({ clamp, children }: { clamp: boolean; children: ReactNode }) {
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
