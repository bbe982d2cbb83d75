/** A screen or so before an element is seen. */
const AHEAD = '800px'

const followers = new WeakMap<Element, (isNear: boolean) => void>()
let observer: IntersectionObserver | undefined

const tell = (entries: readonly IntersectionObserverEntry[]): void => {
  for (const { isIntersecting, target } of entries) followers.get(target)?.(isIntersecting)
}

/** Tells whether the reader is near the element, now and whenever that changes. Answers how to stop. */
export function followNearView(element: Element, follow: (isNear: boolean) => void): () => void {
  // The margin of what scrolls inside the page, which is where messages are.
  const options: IntersectionObserverInit & { scrollMargin: string } = { scrollMargin: AHEAD }
  observer ??= new IntersectionObserver(tell, options)
  followers.set(element, follow)
  observer.observe(element)
  return () => observer!.unobserve(element)
}

/** Acts once the reader comes near the element. Answers how to give that up. */
export function whenNearView(element: Element, act: () => void): () => void {
  const stop = followNearView(element, (isNear) => {
    if (!isNear) return
    stop()
    act()
  })
  return stop
}
