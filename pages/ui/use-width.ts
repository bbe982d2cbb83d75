import { useCallback, useState } from 'react'

/** How wide the element is that takes the ref, which has no padding; undefined where nothing is laid out. */
export function useWidth() {
  const [width, setWidth] = useState<number>()
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return undefined
    // The observer tells it first after a paint, which would show what doesn't fit.
    setWidth(element.getBoundingClientRect().width || undefined)
    const observer = new ResizeObserver(([entry]) => setWidth(entry?.contentRect.width))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return { ref, width }
}
