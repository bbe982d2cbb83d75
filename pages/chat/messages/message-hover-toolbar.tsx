import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import { RowList, rowMark } from '@/ui/row-list'

interface MessageHoverToolbarProps {
  /** The pointer or the focus has been in the row. Until then the bar is empty, as most rows are only read. */
  isAwake: boolean
  /** It stays, wherever the pointer is. */
  pinnedOpen?: boolean
  className?: string
  children: ReactNode
}

/**
 * Floats over the corner of a message row, which has to be a `group/message`. It is one stop of the Tab key, also while
 * it is empty: then it hands the focus on as soon as its buttons are there.
 */
export function MessageHoverToolbar({
  isAwake,
  pinnedOpen = false,
  className,
  children,
}: MessageHoverToolbarProps) {
  const actions = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { parentElement: bar } = actions.current!
    if (isAwake && document.activeElement === bar) actions.current!.querySelector('button')?.focus()
  }, [isAwake])
  return (
    // As high as the row: the bar of a long answer stays in view while its beginning is not.
    <div className={cn('pointer-events-none absolute inset-y-0 right-3 z-1', className)}>
      <RowList
        role="toolbar"
        aria-label="Message actions"
        className={cn(
          '-translate-y-1/2 rounded-lg border border-border bg-surface-raised p-0.5 shadow-raised',
          isAwake && 'sticky top-5',
          pinnedOpen
            ? 'pointer-events-auto'
            : 'opacity-0 group-hover/message:pointer-events-auto group-hover/message:opacity-100',
        )}
      >
        <div ref={actions} {...rowMark} className="flex items-center gap-0.5">
          {isAwake && children}
        </div>
      </RowList>
    </div>
  )
}

export const ToolbarDivider = () => <span aria-hidden className="mx-0.5 h-4 w-px bg-border" />
