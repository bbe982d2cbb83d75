// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { useLayoutStore, useRightPanelStore } from '@/workspace/layout-store'
import { RightSidePanel } from './right-side-panel'

afterEach(cleanup)

/** The panel's edge in a window of 1280 pixels, whose page begins at 344. */
function openPanel(width: number): HTMLElement {
  window.innerWidth = 1280
  useLayoutStore.getState().setLeadWidth(344)
  // The stores are filled before rendering, so the panel's first render already has its place and
  // width.
  useRightPanelStore.setState({ open: true, width })
  render(
    <RightSidePanel label="Panel" header="Header">
      Body
    </RightSidePanel>,
    { wrapper: AtomRegistryProvider },
  )
  return screen.getByRole('separator', { name: 'Resize side panel' })
}

/**
 * Reads what is remembered, which can differ from the width that is drawn.
 */
const shown = () => {
  const { open, width } = useRightPanelStore.getState()
  return [open, width]
}

// The edge is the panel's left one, so ArrowLeft widens it: 320 + 12 = 332. ArrowRight from 285
// wants 273, which is under the minimum of 280, so the panel closes and keeps 285 for its next
// opening. Enter closes it in the same way.
it.each<[key: string, width: number, after: [boolean, number]]>([
  ['ArrowLeft', 320, [true, 332]],
  ['ArrowRight', 285, [false, 285]],
  ['Home', 320, [true, 280]],
  ['End', 320, [true, 560]],
  ['Enter', 320, [false, 320]],
])('%s on the edge at %i', (key, width, after) => {
  fireEvent.keyDown(openPanel(width), { key })
  expect(shown()).toEqual(after)
})

it('takes no focus while it is closed, neither in its header nor below', () => {
  openPanel(320)
  // The header is drawn into a host outside the panel's own element, so it needs an inert wrapper
  // of its own.
  const header = document.body.appendChild(document.createElement('header'))
  act(() => {
    useLayoutStore.getState().setPanelHost(header)
    useRightPanelStore.setState({ open: false })
  })
  for (const text of ['Header', 'Body']) expect(screen.getByText(text).closest('[inert]')).not.toBeNull()
})

it('keeps the edge that is being dragged, also where nothing is left of the panel', async () => {
  const edge = openPanel(320)
  // The edge lies at 1280 - 320 = 960. Moving it to 1280 leaves a width of 0.
  fireEvent.pointerDown(edge, { clientX: 960, pointerId: 1 })
  fireEvent.pointerMove(window, { clientX: 1280, pointerId: 1 })
  await vi.waitFor(() => expect(edge.getAttribute('aria-valuenow')).toBe('0'))
  // If the rail were taken away at width 0, the drag would lose the element it began on.
  expect(edge.isConnected).toBe(true)
  // Ends the drag, so that none is left running for the next test.
  fireEvent.pointerUp(window, { pointerId: 1 })
})

// 240 is narrow enough to close the panel, and the former 320 stays remembered. 260 is still open
// but under the minimum, so it becomes 280.
it.each<[end: number, after: [boolean, number]]>([
  [240, [false, 320]],
  [260, [true, 280]],
  [400, [true, 400]],
])('a drag to %i', (end, after) => {
  fireEvent.pointerDown(openPanel(320), { clientX: 960, pointerId: 1 })
  fireEvent.pointerMove(window, { clientX: 1280 - end, pointerId: 1 })
  fireEvent.pointerUp(window, { pointerId: 1 })
  expect(shown()).toEqual(after)
})

it('leaves the page its place in a smaller window, and takes its width back in a larger one', () => {
  const edge = openPanel(560)
  // Only the drawn width shrinks: the smaller window allows 396 of the wanted 560, while the store
  // keeps 560 for when there is room again.
  const widthIn = (windowWidth: number) => {
    window.innerWidth = windowWidth
    fireEvent(window, new Event('resize'))
    return edge.getAttribute('aria-valuenow')
  }
  expect([widthIn(1100), widthIn(1280)]).toEqual(['396', '560'])
})
