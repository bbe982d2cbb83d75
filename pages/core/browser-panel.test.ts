// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { authState } from './accounts/auth-state'
import { AtomRegistryProvider } from './atom-registry'
import {
  readBrowserPanelWidth,
  useBrowserAccount,
  useBrowserPanelOpenListener,
  useBrowserPanelStore,
} from './browser-panel'

const panel = () => useBrowserPanelStore.getState()
const shown = () => [panel().open, panel().profileId]

// The store lives as long as the module, so an open panel or a chosen profile would otherwise
// carry over into the next test.
beforeEach(() => useBrowserPanelStore.setState(useBrowserPanelStore.getInitialState(), true))
afterEach(() => vi.unstubAllGlobals())

// '960px' reads as 960 because `parseInt` stops at the first character that is no digit. Widths
// outside 360 to 960 fall back to 520 instead of being clamped, and so does 'wide', whose NaN
// fails both comparisons.
it.each([
  ['700', 700],
  ['360', 360],
  ['960px', 960],
  ['1200', 520],
  ['200', 520],
  ['wide', 520],
])('stored width %s reads as %i', (stored, width) => {
  localStorage.setItem('orvel:browser-panel-width', stored)
  expect(readBrowserPanelWidth()).toBe(width)
})

it('stores the width only when asked', () => {
  localStorage.clear()
  panel().setWidth(500)
  expect([panel().width, localStorage.length]).toEqual([500, 0])
  panel().persistWidth(480)
  expect([panel().width, readBrowserPanelWidth()]).toEqual([480, 480])
})

it('opens on the default profile, then on the one it showed last', async () => {
  const ensureDefaultProfile = vi.fn(async () => ({ success: true, profileId: 'p0' }))
  vi.stubGlobal('desktopBridge', { browser: { ensureDefaultProfile } })
  await panel().toggleBrowser()
  expect(shown()).toEqual([true, 'p0'])
  await panel().toggleBrowser()
  expect(shown()).toEqual([false, 'p0'])
  await panel().toggleBrowser()
  expect(shown()).toEqual([true, 'p0'])
  // The third toggle finds the profile that closing had kept, so the host was asked at the first
  // one alone.
  expect(ensureDefaultProfile).toHaveBeenCalledOnce()
})

// Without a bridge the optional chain gives undefined, a refusal has a false `success`, and a
// rejection ends in the `catch`; `toggleBrowser` itself resolves in all three cases.
it.each([
  ['a browser tab', undefined],
  ['a host that refuses', { browser: { ensureDefaultProfile: async () => ({ success: false }) } }],
  ['a host that fails', { browser: { ensureDefaultProfile: () => Promise.reject(new Error('gone')) } }],
])('stays closed in %s', async (_case, bridge) => {
  vi.stubGlobal('desktopBridge', bridge)
  await panel().toggleBrowser()
  expect(shown()).toEqual([false, null])
})

it('closes with its account, and tells the host of each that the page shows', () => {
  const showAccount = vi.fn(async () => {})
  vi.stubGlobal('desktopBridge', { browser: { showAccount } })
  const show = (state: Parameters<typeof authState.setState>[0]) => act(() => authState.setState(state))
  onTestFinished(authState.subscribe(() => {})) // without a reader it would forget
  // Loading without a stored session means that the account is not known yet, so the effect
  // returns before it calls the host.
  show({ isLoading: true, hasStoredSession: false })
  renderHook(useBrowserAccount, { wrapper: AtomRegistryProvider })
  expect(showAccount).not.toHaveBeenCalled()
  show({ hasStoredSession: true, activeAccountSessionId: 'yara' })
  panel().openProfile('p0')
  // The account is the same as before, so the effect does not run again and the panel stays open.
  show({ isLoading: false })
  expect(shown()).toEqual([true, 'p0'])
  // Now that loading is over, no session means null: the cleanup of yara's effect closes the
  // panel, then the host is told of no account, which is the `{}` below.
  show({ hasStoredSession: false }) // her session has ended
  expect(shown()).toEqual([false, null])
  show({ hasStoredSession: true, activeAccountSessionId: 'mina' })
  expect(showAccount.mock.calls).toEqual([[{ account: 'yara' }], [{}], [{ account: 'mina' }]])
})

it('opens when the host asks for a profile, until the page goes', () => {
  let ask: (event: { profileId: string }) => void = () => {}
  // The effect returns this function, so React calls it on unmount.
  const remove = vi.fn()
  vi.stubGlobal('desktopBridge', {
    browser: { onOpenPanel: (listener: typeof ask) => ((ask = listener), remove) },
  })
  const { unmount } = renderHook(useBrowserPanelOpenListener)
  act(() => ask({ profileId: '  ' }))
  expect(shown()).toEqual([false, null])
  // A focused field inside an `aside` counts as the panel being in use. The request is dropped,
  // not queued, so the host has to ask again once the field is gone.
  document.body.innerHTML = '<aside><input></aside>'
  document.querySelector('input')!.focus()
  act(() => ask({ profileId: 'p1' }))
  expect(shown(), 'while somebody writes in its place').toEqual([false, null])
  document.body.innerHTML = ''
  act(() => ask({ profileId: ' p1 ' }))
  expect(shown()).toEqual([true, 'p1'])
  unmount()
  expect(remove).toHaveBeenCalledOnce()
})
