// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { readSidebar, resizeSidebarByKey, sidebarDrag, useSidebarStore } from './sidebar-width'

const WIDTH = 'orvel:dashboard-sidebar-width'
const stored = () => [localStorage.getItem(WIDTH), localStorage.getItem('orvel:dashboard-sidebar-collapsed')]

/** As in a page that starts with this in its storage. */
function start(width: string, isCollapsed = false) {
  localStorage.setItem(WIDTH, width)
  localStorage.setItem('orvel:dashboard-sidebar-collapsed', String(isCollapsed))
  // Writing to the storage doesn't reach a store that already holds its state, so it is read in
  // again. That also sets `isResizing` back to false for each case.
  useSidebarStore.setState(readSidebar())
}

// Widths are held between 240 and 440. 'abc' becomes NaN, which is falsy, so the default of 272
// takes its place before the limits apply.
it.each([
  ['900', 440],
  ['100', 240],
  ['abc', 272],
  ['', 272],
])('a stored width of "%s" opens at %i', (width, shown) => {
  start(width)
  expect(useSidebarStore.getState().width).toBe(shown)
})

// 230 is below the least width but not narrow enough to collapse, so it is raised to 240. 150
// collapses the sidebar, and the width from before the drag is stored instead.
it.each([
  ['230 stores the least width', '300', false, 230, ['240', 'false']],
  ['150 collapses and keeps the width', '300', false, 150, ['300', 'true']],
  ['150 leaves a collapsed one as it was', '300', true, 150, ['300', 'true']],
  ['320 expands a collapsed one', '300', true, 320, ['320', 'false']],
])('a drag to %s', (_case, width, isCollapsed, end, after) => {
  start(width, isCollapsed)
  expect(sidebarDrag.getWidth()).toBe(isCollapsed ? 0 : 300)
  sidebarDrag.onResizeStart()
  sidebarDrag.setWidth(end)
  // Until the drag ends the state holds the raw width at the pointer, so 150 and 230 stand there
  // although the least width is 240.
  expect(useSidebarStore.getState()).toMatchObject({ width: end, isResizing: true })
  sidebarDrag.onResizeEnd(end)
  expect(stored()).toEqual(after)
  expect(useSidebarStore.getState()).toMatchObject({ width: Number(after[0]), isResizing: false })
})

// One step is 12, as from 300 to 288. From 245 it would lead to 233, below the least width, so the
// sidebar collapses and keeps 245; from 435 it would lead to 447, which is cut to 440. On a
// collapsed one ArrowLeft means nothing and ArrowRight opens it at the width it kept.
it.each([
  ['ArrowLeft', '300', false, ['288', 'false']],
  ['ArrowLeft', '245', false, ['245', 'true']],
  ['ArrowLeft', '300', true, ['300', 'true']],
  ['ArrowRight', '300', true, ['300', 'false']],
  ['ArrowRight', '435', false, ['440', 'false']],
  ['Home', '300', true, ['240', 'false']],
  ['End', '300', false, ['440', 'false']],
  ['Enter', '300', false, ['300', 'true']],
  ['a', '300', false, ['300', 'false']],
])('%s on the edge at %s', (key, width, isCollapsed, after) => {
  start(width, isCollapsed)
  resizeSidebarByKey(key)
  expect(stored()).toEqual(after)
})
