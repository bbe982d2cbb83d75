import { type RefObject, useLayoutEffect, useRef } from 'react'
import { prefersReducedMotion } from '@/ui/reduced-motion'

export const GLIDE = { duration: 160, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)' }

export const centreOf = (element: Element): number => {
  const { top, height } = element.getBoundingClientRect()
  return top + height / 2
}

/**
 * Lets the children of a column glide to their places in a new order. Call the answer just before the change: it
 * notes where they are.
 */
export function useGlide(column: RefObject<HTMLElement | null>): () => void {
  const noted = useRef<Map<Element, number>>(null)
  useLayoutEffect(() => {
    const before = noted.current
    noted.current = null
    if (!before || prefersReducedMotion()) return
    for (const [child, centre] of before) {
      const way = centre - centreOf(child)
      if (way !== 0) child.animate([{ transform: `translateY(${way}px)` }, { transform: 'none' }], GLIDE)
    }
  })
  return () => {
    noted.current = new Map(Array.from(column.current!.children, (child) => [child, centreOf(child)]))
  }
}
