/** For strips of tabs that have no scroll bar. */
import { type RefObject, useEffect, type WheelEvent } from 'react'

export const scrollSideways = ({ currentTarget, deltaX, deltaY }: WheelEvent): void => {
  if (Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollLeft += deltaY
}

/** Keeps the chosen tab in sight: it may have been opened from elsewhere, and the strip become narrower. */
export function useActiveTabInView(strip: RefObject<HTMLElement | null>, activeIndex: number): void {
  useEffect(() => {
    const observer = new ResizeObserver(() => {
      const tabs = strip.current?.querySelectorAll('[role="tab"]')
      tabs?.[activeIndex]?.parentElement?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    })
    observer.observe(strip.current!)
    return () => observer.disconnect()
  }, [strip, activeIndex])
}
