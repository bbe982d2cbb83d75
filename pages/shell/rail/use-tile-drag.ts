/*
 * Turns pointer and key events on a list into calls of `move`, and returns the props that draw a
 * drag. A press starts a timer; if the pointer stays near until it fires, a loop of animation
 * frames follows pointer and scrolling and writes the drag state until release, cancel or blur.
 * Meanwhile the tiles are only shifted by transforms, and the order changes at the drop. Places
 * are indexes among the list's children, so `tileProps` must be called with those same indexes.
 */
import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent as ReactPointerEvent,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react'
import { useLatest } from '@/core/use-latest'
import { givesWay, offsetOf, placeAt, scrollStep, stepOf } from './tile-order'
import { centreOf, GLIDE, useGlide } from './use-glide'

/** A press this long, by a pointer that stays near, takes hold of a tile. A shorter one is a click. */
const HOLD_TIME = 200
/**
 * Pixels the pointer may stray up or down before the hold begins; beyond that the press is given
 * up.
 */
const HOLD_SLACK = 24

interface Drag {
  from: number
  to: number
  /** Pixels from the tile's own place. */
  offset: number
  step: number
}

/** The click that ends a drag comes right after it, and means nothing. */
function swallowClick(): void {
  const swallow = (click: MouseEvent) => {
    click.preventDefault()
    click.stopPropagation()
  }
  // Capturing on the window stops the click before it reaches the tile's own handlers. The timeout
  // takes the listener away even if no click follows.
  window.addEventListener('click', swallow, true)
  setTimeout(() => window.removeEventListener('click', swallow, true))
}

/**
 * Lets the tiles of a list be put into another order, by dragging or with Alt and the arrow keys. `move` has to change
 * the order at once.
 */
export function useTileDrag(
  scroller: RefObject<HTMLElement | null>,
  move: (from: number, to: number) => void,
) {
  const list = useRef<HTMLUListElement>(null)
  const [drag, setDrag] = useState<Drag | null>(null)
  const latestMove = useLatest(move)
  const glide = useGlide(list)
  const stopGesture = useRef(() => {})
  // The ref is read at unmount, so it is the latest gesture whose timer, frame and listeners are
  // ended.
  useEffect(() => () => stopGesture.current(), [])

  const onPointerDown = (down: ReactPointerEvent) => {
    if (drag) return
    // A second pointer may press while the first still waits for its hold; the earlier gesture
    // ends here.
    stopGesture.current()
    const tiles = Array.from(list.current!.children)
    const from = tiles.findIndex((tile) => tile.contains(down.target as Node))
    const opensMenu = down.button !== 0 || down.ctrlKey
    // A single tile has nowhere to go, and `stepOf` would divide by zero.
    if (opensMenu || from < 0 || tiles.length < 2) return

    const { pointerId, clientY: startY } = down
    const column = scroller.current!
    const startScroll = column.scrollTop
    // Measured once, before this drag shifts any tile. Later scrolling is added to the pointer's
    // position instead.
    const places = { first: centreOf(tiles[0]!), last: centreOf(tiles.at(-1)!), count: tiles.length }
    let y = startY
    let to = from
    let frame: number | undefined

    const follow = () => {
      column.scrollTop += scrollStep(y, column.getBoundingClientRect())
      // Read back from the element, because the browser stops `scrollTop` at both ends of the
      // column.
      const scrolled = column.scrollTop - startScroll
      to = placeAt(y + scrolled, places)
      setDrag({ from, to, offset: offsetOf(from, y - startY + scrolled, places), step: stepOf(places) })
      frame = requestAnimationFrame(follow)
    }
    const hold = setTimeout(() => {
      list.current!.setPointerCapture(pointerId)
      follow()
    }, HOLD_TIME)

    const gesture = new AbortController()
    const stop = () => {
      clearTimeout(hold)
      gesture.abort()
      if (frame !== undefined) cancelAnimationFrame(frame)
    }
    stopGesture.current = stop
    const release = (isDropped = false) => {
      stop()
      // Without a frame the hold never began, so the click that follows must get through.
      if (frame === undefined) return
      swallowClick()
      // Has to come before the state changes, as it notes where the tiles are seen now. The next
      // layout effect uses those notes up, which is why `move` must change the order at once.
      glide()
      setDrag(null)
      if (isDropped && to !== from) latestMove()(from, to)
    }

    const listen = (type: 'pointermove' | 'pointerup' | 'pointercancel', answer: (y: number) => void) => {
      const ofThisPointer = (event: PointerEvent) => event.pointerId === pointerId && answer(event.clientY)
      // The controller itself serves as the options object: its `signal` removes the listener on
      // abort.
      window.addEventListener(type, ofThisPointer, gesture)
    }
    listen('pointermove', (movedTo) => {
      y = movedTo
      if (frame === undefined && Math.abs(y - startY) > HOLD_SLACK) stop()
    })
    listen('pointerup', () => release(true))
    listen('pointercancel', () => release())
    window.addEventListener('blur', () => release(), gesture)
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const way = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!event.altKey || way === undefined) return
    event.preventDefault()
    const tiles = Array.from(list.current!.children)
    const from = tiles.findIndex((tile) => tile.contains(event.target as Node))
    if (!tiles[from + way]) return
    glide()
    move(from, from + way)
  }

  const tileProps = (place: number): { style?: CSSProperties; 'data-dragged'?: true } => {
    if (!drag) return {}
    if (place === drag.from)
      return { 'data-dragged': true, style: { transform: `translateY(${drag.offset}px) scale(1.08)` } }
    // Dragging tile 0 to place 2 with a step of 48 moves tiles 1 and 2 by -48 pixels and leaves
    // tile 3 where it is.
    return {
      style: {
        transform: `translateY(${givesWay(place, drag) * drag.step}px)`,
        transition: `transform ${GLIDE.duration}ms ${GLIDE.easing}`,
      },
    }
  }
  return { listProps: { ref: list, onPointerDown, onKeyDown }, tileProps }
}
