/** A screen or so before an element is seen. */
const AHEAD = '800px'

const waiting = new WeakMap<Element, () => void>()
let observer: IntersectionObserver | undefined

const tellNear = (entries: readonly IntersectionObserverEntry[]): void => {
  for (const { isIntersecting, target } of entries) {
    if (!isIntersecting) continue
    observer!.unobserve(target)
    waiting.get(target)?.()
  }
}

/** Acts once the reader comes near the element. Answers how to give that up. */
export function whenNearView(element: Element, act: () => void): () => void {
  // The margin of what scrolls inside the page, which is where messages are.
  const options: IntersectionObserverInit & { scrollMargin: string } = { scrollMargin: AHEAD }
  observer ??= new IntersectionObserver(tellNear, options)
  waiting.set(element, act)
  observer.observe(element)
  return () => observer!.unobserve(element)
}
