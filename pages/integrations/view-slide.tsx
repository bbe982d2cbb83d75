/** One view at a time: the old one leaves before the new one comes. */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { usePrefersReducedMotion } from '@/ui/reduced-motion'
import { DIRECTIONAL_SLIDE_VARIANTS } from './app-detail'

const TIMING: KeyframeAnimationOptions = { duration: 180, easing: 'ease-out', fill: 'both' }

type Place = ReturnType<(typeof DIRECTIONAL_SLIDE_VARIANTS)['enter']>

const frame = ({ x, opacity }: Place): Keyframe => ({
  transform: x === 0 ? 'none' : `translateX(${x}px)`,
  opacity,
})
const { enter, center, exit } = DIRECTIONAL_SLIDE_VARIANTS

interface ViewSlideProps<View> {
  view: View
  keyOf: (view: View) => string
  /** From the last view to this one: 1 for further in, -1 for back. */
  direction: 1 | -1
  children: (view: View) => ReactNode
}

export function ViewSlide<View>({ view, keyOf, direction, children }: ViewSlideProps<View>) {
  const box = useRef<HTMLDivElement>(null)
  // Wrapped in a function, here and in `goOn`, as a View may itself be a function, which React
  // would call.
  const [shown, setShown] = useState(() => view)
  const isStill = usePrefersReducedMotion()
  const latest = useLatest({ view, direction, isStill })
  const key = keyOf(view)
  const shownKey = keyOf(shown)

  // A new key slides the old view out, and only the end of that swaps in the latest view. Without
  // an animation there is no finish event, so the swap is immediate. If the key changes meanwhile,
  // the cleanup cancels the slide, and a cancelled one never finishes.
  useLayoutEffect(() => {
    if (key === shownKey) return undefined
    const goOn = () => setShown(() => latest().view)
    const { direction, isStill } = latest()
    const leave = isStill
      ? undefined
      : box.current?.animate?.([frame(center), frame(exit(direction))], TIMING)
    if (!leave) {
      goOn()
      return undefined
    }
    leave.addEventListener('finish', goOn)
    return () => leave.cancel()
  }, [key, shownKey, latest])

  // Starts out as the first key, so the view of the first render doesn't slide in.
  const lastKey = useRef(shownKey)
  useEffect(() => {
    const { direction, isStill } = latest()
    if (lastKey.current !== shownKey && !isStill)
      box.current?.animate?.([frame(enter(direction)), frame(center)], { ...TIMING, fill: 'none' })
    lastKey.current = shownKey
  }, [shownKey, latest])

  // Under an unchanged key the current view is passed on, so its updates show at once.
  return (
    <div ref={box} key={shownKey} className="flex min-h-0 flex-1 flex-col">
      {children(key === shownKey ? view : shown)}
    </div>
  )
}
