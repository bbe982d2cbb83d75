// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useRef } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useTileDrag } from './use-tile-drag'

const move = vi.fn()
const open = vi.fn()

/**
 * Three tiles whose buttons record their clicks. `move` is a mock that leaves the order as it is,
 * so the tests look at its arguments and not at the list.
 */
function Column() {
  const scroller = useRef<HTMLDivElement>(null)
  const { listProps, tileProps } = useTileDrag(scroller, move)
  return (
    <div ref={scroller}>
      <ul {...listProps}>
        {['A', 'B', 'C'].map((name, place) => (
          <li key={name} {...tileProps(place)}>
            <button type="button" onClick={() => open(name)}>
              {name}
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}

/** Each tile is 40 pixels high, with 8 to the next. */
function measure(this: Element) {
  // The centres of the tiles come out at 120, 168 and 216. The scroller counts as 600 pixels high,
  // which keeps the pointer out of the bands where the column would scroll.
  const place = this.parentElement ? Array.from(this.parentElement.children).indexOf(this) : 0
  return this.tagName === 'LI' ? new DOMRect(0, 100 + place * 48, 40, 40) : new DOMRect(0, 0, 72, 600)
}

const pass = (time: number) => {
  act(() => void vi.advanceTimersByTime(time))
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(measure)
  Element.prototype.setPointerCapture = () => {}
  render(<Column />)
})
afterEach(() => {
  // Lets the timeout that removes the click listener run while the fake timers are still in place;
  // otherwise the listener could swallow a click of the next test.
  pass(1)
  cleanup()
  vi.restoreAllMocks()
  vi.clearAllMocks()
  vi.useRealTimers()
})

/** Presses the first tile, moves the pointer after `hold`, and lets go after `rest`. */
function press(
  hold: number,
  distance: number,
  rest: number,
  last: 'pointerUp' | 'pointerCancel' = 'pointerUp',
) {
  const tile = screen.getByText('A')
  fireEvent.pointerDown(tile, { button: 0, pointerId: 1, clientY: 120 })
  pass(hold)
  fireEvent.pointerMove(window, { pointerId: 1, clientY: 120 + distance })
  pass(rest)
  fireEvent[last](window, { pointerId: 1, clientY: 120 + distance })
  // A browser sends the click by itself after the pointer is let go, but `fireEvent` does not. It
  // has to come before any more time passes, while a drag's click is still being swallowed.
  fireEvent.click(tile)
}

// The centres are 48 pixels apart, so 50 pixels round to one place further and 10 to none. In the
// second case 30 pixels exceed the slack of 24 before the 200 ms are over, and the press remains a
// click.
test.each([
  ['a short press opens the tile', 100, 0, 50, [], ['A']],
  ['a press that moves away at once takes no hold', 100, 30, 300, [], ['A']],
  ['a held and moved tile changes places instead of opening', 200, 50, 50, [0, 1], []],
  ['a held tile that returns stays, and opens nothing', 200, 10, 50, [], []],
])('%s', (_case, hold, distance, rest, moved, opened) => {
  press(hold, distance, rest)
  expect([move.mock.calls.flat(), open.mock.calls.flat()]).toEqual([moved, opened])
})

test('a drag that is taken away changes nothing, and the next press is a click again', () => {
  // A distance of 100 would reach the third tile, so a cancel treated as a drop would call `move`
  // with 0 and 2.
  press(200, 100, 50, 'pointerCancel')
  pass(1)
  press(50, 0, 0)
  expect(move).not.toHaveBeenCalled()
  expect(open.mock.calls).toEqual([['A']])
})
