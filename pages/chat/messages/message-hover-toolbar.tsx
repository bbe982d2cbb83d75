import { type FocusEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { cn } from '@/ui/cn'

interface MessageHoverToolbarProps {
  /** The pointer or the focus has been in the row. Until then the bar is empty, as most rows are only read. */
  isAwake: boolean
  /** It stays, wherever the pointer is. */
  pinnedOpen?: boolean
  className?: string
  children: ReactNode
}

/**
 * Floats over the corner of a message row, which has to be a `group/message`. An empty bar takes the focus in place of
 * its buttons, and hands it on as soon as they are there.
 */
export function MessageHoverToolbar({
  isAwake,
  pinnedOpen = false,
  className,
  children,
}: MessageHoverToolbarProps) {
  const bar = useRef<HTMLDivElement>(null)
  const isEnteredFromBelow = useRef(false)
  const noteWay = ({ target, relatedTarget }: FocusEvent) => {
    isEnteredFromBelow.current =
      relatedTarget instanceof Node &&
      Boolean(target.compareDocumentPosition(relatedTarget) & Node.DOCUMENT_POSITION_FOLLOWING)
  }
  useLayoutEffect(() => {
    if (!isAwake || document.activeElement !== bar.current) return
    const buttons = [...bar.current!.querySelectorAll('button')]
    buttons.at(isEnteredFromBelow.current ? -1 : 0)?.focus()
  }, [isAwake])
  return (
    // As high as the row: the bar of a long answer stays in view while its beginning is not.
    <div className={cn('pointer-events-none absolute inset-y-0 right-3 z-1', className)}>
      <div
        ref={bar}
        role="toolbar"
        aria-label="Message actions"
        tabIndex={isAwake ? -1 : 0}
        onFocus={isAwake ? undefined : noteWay}
        className={cn(
          'flex -translate-y-1/2 items-center gap-0.5 rounded-lg border border-border bg-surface-raised p-0.5 shadow-raised',
          isAwake && 'sticky top-5',
          pinnedOpen
            ? 'pointer-events-auto'
            : 'opacity-0 group-hover/message:pointer-events-auto group-hover/message:opacity-100',
        )}
      >
        {isAwake && children}
      </div>
    </div>
  )
}

export const ToolbarDivider = () => <span aria-hidden className="mx-0.5 h-4 w-px bg-border" />
