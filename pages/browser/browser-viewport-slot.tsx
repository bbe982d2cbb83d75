import { useEffect, useRef } from 'react'
import { useLatest } from '@/core/use-latest'

interface BrowserViewportSlotProps {
  /** In the pixels of the page's layout, at most once a frame. */
  onBounds: (bounds: { x: number; y: number; width: number; height: number }) => void
  /** A picture of the site, for as long as its view is away. */
  freezeSrc?: string | undefined
}

/** The place that the pages keep free for the visited site, which the desktop draws there. */
export function BrowserViewportSlot({ onBounds, freezeSrc }: BrowserViewportSlotProps) {
  const slot = useRef<HTMLElement>(null)
  const latest = useLatest(onBounds)
  useEffect(() => {
    const element = slot.current!
    let frame = 0
    const measure = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => {
        const { left, top, width, height } = element.getBoundingClientRect()
        latest()({ x: left, y: top, width, height })
      })
    }
    measure()
    const observer = new ResizeObserver(measure)
    for (
      let watched: Element | null = element;
      watched && watched !== document.body;
      watched = watched.parentElement
    )
      observer.observe(watched)
    window.addEventListener('resize', measure)
    return () => {
      cancelAnimationFrame(frame)
      observer.disconnect()
      window.removeEventListener('resize', measure)
    }
  }, [latest])

  return (
    <section
      ref={slot}
      aria-label="Browser content"
      data-browser-viewport
      data-freeze={freezeSrc ? 'true' : undefined}
      className="relative min-h-0 w-full flex-1 rounded-md border"
    >
      {freezeSrc && (
        <img
          src={freezeSrc}
          alt=""
          draggable={false}
          data-testid="browser-viewport-freeze"
          // Over the border too, as the view.
          className="pointer-events-none absolute -inset-px size-[calc(100%+2px)] max-w-none object-fill select-none"
        />
      )}
    </section>
  )
}
