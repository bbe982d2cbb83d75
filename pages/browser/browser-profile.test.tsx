// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { BrowserTabState } from '@host/bridge'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { TooltipProvider } from '@/ui/tooltip'
import { BrowserPanel } from './browser-panel'
import { useBrowserProfileState } from './use-browser-profile-state'

/**
 * Leaves out the zoom factor, so the profile has to fill in 1 itself.
 */
const tab = (id: string, fields: object = {}) =>
  ({ id, url: `https://${id}`, isActive: false, ...fields }) as BrowserTabState

/** A host that keeps a log of requests, and answers as the test wants. */
function startHost(answers: Record<string, (input: never) => unknown> = {}) {
  const requests: string[] = []
  const listeners = new Map<string, (event: unknown) => void>()
  // The proxy has a method for any name, so the optional calls in the profile find one each time.
  // Names that begin with "on" register a listener, one per name; the rest are logged requests,
  // which resolve to undefined unless the test gives an answer.
  const browser = new Proxy(
    {},
    {
      get: (_, name: string) =>
        name.startsWith('on')
          ? (listener: (event: unknown) => void) => {
              listeners.set(name, listener)
              return () => listeners.delete(name)
            }
          : async (input: never) => {
              requests.push([name, ...Object.values(input ?? {})].join(' '))
              return answers[name]?.(input)
            },
    },
  )
  vi.stubGlobal('desktopBridge', { browser })
  return {
    requests,
    // The event belongs to profile "p" unless it names another, as its own fields are spread last.
    // act lets React render before the test reads on.
    push: (name: string, event: object) => act(() => listeners.get(name)?.({ profileId: 'p', ...event })),
  }
}
/**
 * A promise that the test settles when it wants, to put an answer after something else has
 * happened.
 */
const late = () => {
  let answer: (value: unknown) => void = () => {}
  const promise = new Promise((resolve) => (answer = resolve))
  return { promise, answer: (value: unknown) => answer(value) }
}
const opened = (...tabs: BrowserTabState[]) => ({ openProfile: () => ({ success: true, tabs }) })

/**
 * Waits until the host has opened the profile; the lists requested after that may still be under
 * way. state() reads the hook's result anew at each call, since a value kept from before would be
 * out of date after a render.
 */
async function show(profileId = 'p') {
  const hook = renderHook((id) => useBrowserProfileState(id), { initialProps: profileId })
  await waitFor(() => expect(hook.result.current.ready).toBe(true))
  return { ...hook, state: () => hook.result.current }
}

// The page is asked back after the last overlay only while the panel counts as open.
beforeEach(() => useBrowserPanelStore.setState({ open: true }))
// Unmounting comes first, so that the profile is let go while the stubbed bridge still stands. The
// body is emptied because a dialog left in it would count as an open overlay in the next test.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  document.body.innerHTML = ''
})

it('gives a new tab the address bar, unless the user has gone on by then', async () => {
  const created = late()
  startHost({ ...opened(tab('a', { isActive: true })), createTab: () => created.promise })
  render(
    <>
      <BrowserPanel profileId="p" />
      <textarea aria-label="Message" />
    </>,
    { wrapper: TooltipProvider },
  )
  const newTab = await screen.findByRole('button', { name: 'New tab' })
  const bar = screen.getByLabelText('Address bar')
  // A fired click doesn't move the focus as a real one does, and the panel compares the focus
  // before and after the wait.
  const open = () => {
    newTab.focus()
    fireEvent.click(newTab)
  }
  open()
  screen.getByLabelText('Message').focus()
  await act(async () => created.answer({ success: true, tabs: [tab('a'), tab('b', { isActive: true })] }))
  // This frame is requested after the panel's own, so its callback runs later, and the check sees
  // what the panel did.
  await new Promise((resolve) => requestAnimationFrame(resolve))
  expect(document.activeElement).toBe(screen.getByLabelText('Message'))
  // The promise is already settled, so this time the answer comes at once and the focus is still
  // on the button.
  open()
  await waitFor(() => expect(document.activeElement).toBe(bar))
})

it.each([
  ['localhost:3000', 'http://localhost:3000'],
  ['shop.example:8080/a?b', 'http://shop.example:8080/a?b'],
  ['tel:112', 'tel:112'],
])('goes to %s by %s, and says when it leads nowhere', async (typed, asked) => {
  const { requests } = startHost({
    ...opened(tab('a', { isActive: true })),
    navigate: () => ({ success: false, error: 'Invalid URL' }),
  })
  const told = vi.spyOn(toast, 'error')
  const { state } = await show()
  await act(() => state().navigate(typed))
  expect(requests.at(-1)).toBe(`navigate p a ${asked}`)
  expect(told).toHaveBeenCalledWith(
    "Couldn't open the address",
    expect.objectContaining({ description: 'Invalid URL' }),
  )
})

it('leads the keyboard from a tab that it closes to the one that is left', async () => {
  startHost({
    ...opened(tab('a', { title: 'A' }), tab('b', { title: 'B', isActive: true })),
    closeTab: () => ({ success: true, tabs: [tab('a', { title: 'A', isActive: true })] }),
  })
  render(<BrowserPanel profileId="p" />, { wrapper: TooltipProvider })
  // The buttons come in the order of the tabs; skipping the first one closes B, the active tab.
  const [, close] = await screen.findAllByRole('button', { name: 'Close tab' })
  close!.focus()
  fireEvent.click(close!)
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('tab', { name: 'A' })))
})

it('follows the tabs, downloads and searches of its own profile', async () => {
  const { push } = startHost(opened(tab('a', { isActive: true }), tab('b')))
  const { state } = await show()
  const ids = () =>
    state()
      .tabs.map(({ id, isActive }) => (isActive ? id.toUpperCase() : id))
      .join('')
  // Only b is pushed, yet a must lose its active mark, as there is one active tab at most.
  push('onTabUpdated', { tab: tab('b', { isActive: true }) })
  expect(ids()).toBe('aB')
  push('onTabCreated', { tab: tab('c', { isActive: true }) })
  // A tab that is already known is not added twice, and this copy, which is not active, doesn't
  // replace the one that is.
  push('onTabCreated', { tab: tab('c') })
  // An unknown tab must change nothing: if it were allowed to take the active mark from c, no tab
  // would be left with it.
  push('onTabUpdated', { tab: tab('unknown', { isActive: true }) })
  push('onTabClosed', { profileId: 'other', tabId: 'a' })
  expect(ids()).toBe('abC')
  expect(state().activeTab).toMatchObject({ id: 'c', zoomFactor: 1 })
  // No tab is marked active now, so the first in the list stands in.
  push('onTabClosed', { tabId: 'c' })
  expect(state().activeTab?.id).toBe('a')

  // Each string splits into an id and a profile. Download 3 belongs to q and is dropped, although
  // the event around it says p; the second "1p" updates its entry in place, so the order stays 2,
  // 1.
  for (const [id, profileId] of ['1p', '2p', '3q', '1p'])
    push('onDownloadUpdated', { download: { id, profileId } })
  expect(state().downloads.map(({ id }) => id)).toEqual(['2', '1'])

  // Counts that are not final are passed over, which keeps the total from flickering while the
  // host still searches.
  push('onFindResult', { activeMatchOrdinal: 1, matches: 2, finalUpdate: false })
  expect(state().findMatches.total).toBe(0)
  push('onFindResult', { activeMatchOrdinal: 1, matches: 3, finalUpdate: true })
  expect(state().findMatches).toEqual({ active: 1, total: 3 })
})

it('keeps what a push told while slower lists were under way', async () => {
  const permissions = late()
  const { push } = startHost({
    ...opened(tab('a', { isActive: true })),
    listBookmarks: () => [],
    getPermissions: () => permissions.promise,
  })
  const { state } = await show()
  // Lets the empty bookmark list arrive before the push. The permissions are still pending, so if
  // the lists were held back until all had come, that empty one would wipe out the pushed
  // bookmark.
  await act(async () => {})
  push('onBookmarksUpdated', { bookmarks: [{ id: '1', url: 'https://a' }] })
  await act(async () => permissions.answer({ media: 'allow' }))
  expect(state().permissions).toEqual({ media: 'allow' })
  expect(state().isBookmarked).toBe(true)
})

it('drops the late answer of a profile that it has left', async () => {
  const slow = late()
  const { requests } = startHost({
    openProfile: ({ profileId }: { profileId: string }) =>
      profileId === 'slow' ? slow.promise : { success: true, tabs: [tab('fast')] },
  })
  const { result, rerender, unmount } = renderHook((id) => useBrowserProfileState(id), {
    initialProps: 'slow',
  })
  // Leaving the slow profile hides its view and makes its pending answer stale; that answer
  // succeeds later, but its tabs must not replace the ones shown.
  rerender('p')
  await waitFor(() => expect(result.current.ready).toBe(true))
  await act(async () => slow.answer({ success: true, tabs: [tab('slow')] }))
  expect(result.current.tabs.map(({ id }) => id)).toEqual(['fast'])
  expect(requests).toContain('hideViewport slow')
  unmount()
  expect(requests).toContain('hideViewport p')
})

it.each([
  ['there is no desktop', undefined, 'Browser profiles are only available in the Orvel desktop app.'],
  ['the host refuses', { openProfile: () => ({ success: false, error: 'No room.' }) }, 'No room.'],
])('tells why it shows nothing when %s', async (_case, answers, error) => {
  // Without answers no bridge is stubbed, which is the case of a page outside the desktop.
  if (answers) startHost(answers)
  const { result } = renderHook(() => useBrowserProfileState('p'))
  await waitFor(() => expect(result.current).toMatchObject({ error, ready: false }))
})

it('gives way to overlays one request after the other, and shows the page again after the last', async () => {
  let answers = 0
  const { requests } = startHost({
    ...opened(tab('a')),
    // Only the first suppression brings a picture. The second one gets none, and must leave the
    // first picture in place.
    setOverlaySuppressed: ({ suppressed }: { suppressed: boolean }) =>
      suppressed && ++answers === 1 ? { success: true, freezeDataUrl: 'data:picture' } : { success: true },
  })
  const { state } = await show()
  // Empties the log as it reads it, so each call gives just what has come since the last one.
  const sent = () => requests.splice(0).filter((request) => /Overlay|showViewport/.test(request))
  await act(async () => {})
  // Throws away what opening the profile has asked for.
  sent()

  // Two holds overlap from here: the watched dialog takes the first and the direct call the
  // second. Removing the dialog leaves one, so the picture stays; the next release brings the
  // count to 0, clears the picture and shows the page.
  document.body.innerHTML = '<div role="dialog"></div>'
  await waitFor(() => expect(state().overlayFreezeUrl).toBe('data:picture'))
  await act(() => state().setBrowserOverlaySuppressed(true))
  document.body.innerHTML = ''
  await waitFor(() => expect(requests).toContain('setOverlaySuppressed false'))
  expect(state().overlayFreezeUrl).toBe('data:picture')
  await act(() => state().setBrowserOverlaySuppressed(false))
  expect(state().overlayFreezeUrl).toBeNull()
  // A release without a hold sends nothing, which is why the log has two releases and not three.
  await act(() => state().setBrowserOverlaySuppressed(false))
  expect(sent()).toEqual([
    'setOverlaySuppressed true',
    'setOverlaySuppressed true',
    'setOverlaySuppressed false',
    'setOverlaySuppressed false',
    'showViewport',
  ])
})
