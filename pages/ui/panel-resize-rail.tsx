import type { KeyboardEventHandler, PointerEventHandler } from 'react'
import { cn } from './cn'

interface PanelResizeRailProps {
  /** The side of the container from which `offset` counts. */
  side: 'left' | 'right'
  /** What is resized, such as "sidebar". */
  name: string
  offset?: number
  width: number
  min?: number
  max: number
  title?: string
  isResizing: boolean
  onPointerDown: PointerEventHandler<HTMLElement>
  onKeyDown: KeyboardEventHandler<HTMLElement>
}

/** The edge of a panel, over the full height of its container: drag it, or press the arrow keys on it. */
export function PanelResizeRail({
  side,
  name,
  offset = 0,
  width,
  min = 0,
  max,
  title = 'Drag to resize — drag past the edge to collapse',
  isResizing,
  onPointerDown,
  onKeyDown,
}: PanelResizeRailProps) {
  return (
    <div
      data-app-titlebar-handle
      style={{ [side]: offset }}
      className={cn(
        'absolute inset-y-0 z-1301 w-0 [-webkit-app-region:no-drag]',
        !isResizing && 'duration-180 ease-panel motion-safe:transition-[left,right]',
      )}
    >
      <button
        type="button"
        // oxlint-disable-next-line jsx-a11y/no-interactive-element-to-noninteractive-role, jsx-a11y/prefer-tag-over-role -- one that takes the focus is a splitter
        role="separator"
        aria-orientation="vertical"
        aria-label={`Resize ${name}`}
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuenow={width}
        title={title}
        onPointerDown={onPointerDown}
        onKeyDown={onKeyDown}
        className="group absolute inset-y-0 -left-1.5 flex w-3 cursor-col-resize touch-none justify-center focus-visible:outline-offset-0"
      >
        <span
          className={cn(
            'h-full w-px transition-colors',
            isResizing ? 'bg-primary' : 'group-hover:bg-primary/50',
          )}
        />
      </button>
    </div>
  )
}
