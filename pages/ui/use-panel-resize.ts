import { type PointerEvent as ReactPointerEvent, useCallback, useEffect, useRef } from 'react'
import { useLatest } from '@/core/use-latest'

interface PanelResizeOptions {
  /** 1 where moving the pointer to the right widens the panel, -1 where moving it to the left does. */
  direction: 1 | -1
  min: number
  max: number
  getWidth: () => number
  setWidth: (width: number) => void
  onResizeStart?: () => void
  onResizeEnd?: (width: number) => void
}

/**
 * Answers the pointer-down event of a panel's handle and follows the drag to its end. The options are read anew at
 * each step, so a drag keeps to bounds that change under it. The width changes at most once a frame.
 */
export const usePanelResize = (options: PanelResizeOptions) => {
  const latest = useLatest(options)
  const endDrag = useRef<(() => void) | null>(null)
  useEffect(() => () => endDrag.current?.(), [])

  return useCallback(
    (down: ReactPointerEvent<HTMLElement>) => {
      if (down.pointerType === 'mouse' && down.button !== 0) return
      endDrag.current?.()
      down.preventDefault()
      down.stopPropagation()

      const handle = down.currentTarget
      const { pointerId, clientX: startX } = down
      const startWidth = latest().getWidth()
      let width = startWidth
      let latestX: number | null = null
      let frame: number | null = null

      const apply = () => {
        frame = null
        if (latestX === null) return
        const { direction, min, max, setWidth } = latest()
        const next = Math.min(max, Math.max(min, Math.round(startWidth + direction * (latestX - startX))))
        latestX = null
        if (next === width) return
        width = next
        setWidth(width)
      }

      const drag = new AbortController()
      const { style } = document.body
      const { cursor, userSelect } = style

      const end = () => {
        endDrag.current = null
        drag.abort()
        if (frame !== null) cancelAnimationFrame(frame)
        apply()
        if (handle.hasPointerCapture(pointerId)) handle.releasePointerCapture(pointerId)
        Object.assign(style, { cursor, userSelect })
        document.documentElement.classList.remove('is-panel-resizing')
        latest().onResizeEnd?.(width)
      }
      endDrag.current = end

      const { signal } = drag
      const endOfPointer = (event: PointerEvent) => {
        if (event.pointerId === pointerId) end()
      }
      window.addEventListener(
        'pointermove',
        (move) => {
          if (move.pointerId !== pointerId) return
          latestX = move.clientX
          frame ??= requestAnimationFrame(apply)
        },
        { signal },
      )
      window.addEventListener('pointerup', endOfPointer, { signal })
      window.addEventListener('pointercancel', endOfPointer, { signal })
      handle.addEventListener('lostpointercapture', endOfPointer, { signal })
      window.addEventListener('blur', end, { signal })

      try {
        handle.setPointerCapture(pointerId)
      } catch {
        // The pointer may be gone already; the window's own events end the drag then.
      }
      Object.assign(style, { cursor: 'col-resize', userSelect: 'none' })
      document.documentElement.classList.add('is-panel-resizing')
      latest().onResizeStart?.()
    },
    [latest],
  )
}
