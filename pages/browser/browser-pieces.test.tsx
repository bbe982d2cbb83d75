// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { describe, expect, it, vi } from 'vitest'
import type { BrowserDownloadState, BrowserTabState } from '@host/bridge'
import { TooltipProvider } from '@/ui/tooltip'
import { AddressBar } from './address-bar'
import { BrowserDownloadsBar, downloadDetail, formatDownloadBytes } from './browser-downloads-bar'
import { browserTabTooltip } from './browser-tab-item'
import { FindInPageBar } from './find-in-page-bar'
import { isOverlayOpen, watchOverlayOpen } from './overlay-watch'

/**
 * Lets the cases sit right at the edges between units.
 */
const MB = 1024 * 1024

it.each([
  [undefined, '—'],
  [-1, '—'],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [MB - 1, '1024.0 KB'],
  [5120 * MB, '5120.0 MB'],
])('%s bytes read %s', (bytes, text) => expect(formatDownloadBytes(bytes)).toBe(text))

// A total of 0 stands for an unknown size: no slash part, and 0% while it runs. The third case has
// received twice the total and stays at 100%.
it.each([
  [2 * MB, 0, 'completed', '2.0 MB · Done'],
  [2 * MB, 0, 'progressing', '2.0 MB · 0%'],
  [2 * MB, MB, 'progressing', '2.0 MB / 1.0 MB · 100%'],
  [512, 1024, 'interrupted', '512 B / 1.0 KB · Interrupted'],
] as const)('%i of %i bytes, %s: %s', (receivedBytes, totalBytes, state, text) =>
  expect(downloadDetail({ receivedBytes, totalBytes, state })).toBe(text),
)

it('shows eight of nine downloads, and clears what only the ninth has done', () => {
  // Only the download at index 8 is completed, and the limit of eight rows cuts off just that one.
  const downloads = Array.from({ length: 9 }, (_, at) => ({
    id: String(at),
    fileName: `file-${at}`,
    state: at === 8 ? 'completed' : 'progressing',
  })) as BrowserDownloadState[]
  // One spy stands for all four callbacks, so the count of one also shows that no row's action ran
  // along.
  const clear = vi.fn()
  const other = { onCancel: clear, onOpen: clear, onShowInFolder: clear }
  render(<BrowserDownloadsBar downloads={downloads} onClearCompleted={clear} {...other} />, {
    wrapper: TooltipProvider,
  })
  expect(screen.getAllByRole('listitem')).toHaveLength(8)
  fireEvent.click(screen.getByText('Clear done'))
  expect(clear).toHaveBeenCalledOnce()
})

// The query prop stays "or" because onQueryChange does nothing here. The edit therefore searches
// for "orv", while both Enter steps that follow still carry "or".
it('searches anew with each edit, and steps with Enter', () => {
  const onFind = vi.fn()
  const onClose = vi.fn()
  render(
    <FindInPageBar
      open
      query="or"
      activeMatch={3}
      totalMatches={12}
      onQueryChange={() => {}}
      onFind={onFind}
      onClose={onClose}
    />,
    { wrapper: TooltipProvider },
  )
  const field = screen.getByPlaceholderText('Find in page')
  // Checks two things at once: getByText throws if the counter is missing, and as the counter is
  // not the field, the field must be the focused element.
  expect([document.activeElement, screen.getByText('3/12')]).toContain(field)
  fireEvent.change(field, { target: { value: 'orv' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  fireEvent.keyDown(field, { key: 'Enter', shiftKey: true })
  fireEvent.keyDown(field, { key: 'Escape' })
  expect(onFind.mock.calls).toEqual([
    ['orv', { findNext: false }],
    ['or', { forward: true, findNext: true }],
    ['or', { forward: false, findNext: true }],
  ])
  expect(onClose).toHaveBeenCalledOnce()
})

describe('the address bar', () => {
  it('follows the page except while somebody works in it', () => {
    const go = vi.fn()
    const { rerender } = render(<AddressBar url="data:text/html,new" onNavigate={go} />)
    const bar = screen.getByLabelText<HTMLInputElement>('Address bar')
    expect(bar.value).toBe('')
    rerender(<AddressBar url="https://a/" onNavigate={go} />)
    expect(bar.value).toBe('https://a/')

    // Focus freezes the shown text at the first address, so the move to the second one shows only
    // after blur, which also drops what was typed.
    fireEvent.focus(bar)
    rerender(<AddressBar url="https://b/" onNavigate={go} />)
    expect(bar.value).toBe('https://a/')
    fireEvent.change(bar, { target: { value: 'typed' } })
    fireEvent.blur(bar)
    expect(bar.value).toBe('https://b/')

    // Blank text is trimmed to nothing and doesn't navigate, hence no call for this submit.
    fireEvent.change(bar, { target: { value: '  ' } })
    fireEvent.submit(bar)
    fireEvent.change(bar, { target: { value: ' words to find ' } })
    fireEvent.submit(bar)
    expect(bar.value).toBe('https://b/')
    // Pressed twice, Enter leads back nowhere.
    fireEvent.submit(bar)
    // The remembered words belong to the page they were asked from. On a new address they no
    // longer count, and Enter asks for what the bar shows.
    rerender(<AddressBar url="https://c/" onNavigate={go} />)
    fireEvent.submit(bar)
    expect(go.mock.calls).toEqual([['words to find'], ['words to find'], ['https://c/']])
  })
})

// An empty title falls back to "New Tab", and a data page gets no address line, as its address
// would be the whole page.
it.each([
  [{ url: 'https://a/', isAudible: true }, ['https://a/', 'Playing audio']],
  [{ url: 'data:text/html,all%20of%20it' }, []],
])('tells about the tab %j', (tab, lines) =>
  expect(browserTabTooltip({ title: '', ...tab } as BrowserTabState).split('\n')).toEqual([
    'New Tab',
    ...lines,
    'Drag to chat or search to ask Orvel about this page',
  ]),
)

// A fixed element counts only if it is open and also fills the window, whatever the order of its
// classes. A dialog counts even when its state is closed, for as long as it is in the document.
it.each([
  ['<p data-state="open" class="fixed">', false],
  ['<p data-state="closed" role="dialog">', true],
  ['<p data-slot="app-overlay">', true],
  ['<p data-state="open" class="z-1 fixed inset-0">', true],
  ['<p data-state="closed" class="fixed inset-0">', false],
])('%s is an open overlay: %s', (html, isOpen) => {
  const root = document.createElement('div')
  root.innerHTML = html
  expect(isOverlayOpen(root)).toBe(isOpen)
})

// The site begins at x = 300. A menu 300 wide merely touches that edge and doesn't cover it; one
// of 310 overlaps by 10.
it.each([
  [300, false],
  [310, true],
])('a menu that is %i wide covers a site beside it: %s', (width, isCovered) => {
  document.body.innerHTML = '<p role="menu" data-state="open"></p><p data-browser-viewport></p>'
  const [menu, site] = document.querySelectorAll('p')
  // The test DOM does no layout, so both rectangles are set by hand, and before the watch begins,
  // because it reports at once.
  menu!.getBoundingClientRect = () => new DOMRect(0, 0, width, 50)
  site!.getBoundingClientRect = () => new DOMRect(300, 0, 100, 100)
  const report = vi.fn()
  // Starts the watch and stops it in the same line: the one report must come synchronously from
  // the start.
  watchOverlayOpen(report)()
  expect(report).toHaveBeenCalledExactlyOnceWith(isCovered)
})
