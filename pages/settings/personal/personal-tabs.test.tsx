// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { AppUpdaterState } from '@host/bridge'
import { gatewayPage, refuse } from '@/workspace/testing'
import { updateStatusText } from './app-update-row'
import { showSettings } from '../testing'

// No automatic clean-up is relied on here. The stubbed `desktopBridge` has to go too, or later
// tests would run as if inside the desktop application.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

it('names the apps that may reach the workspace, and takes that from them', async () => {
  const grant = { id: 'g', company_name: 'Northwind', created_at: '2025-01-05T12:00:00Z' }
  // Reassigned by the answer to the second deletion, so that the next reading of the list no
  // longer has the app. The third grant has neither name nor scopes, for the fallback texts.
  let grants: object[] = [
    {
      ...grant,
      client_name: ' desk',
      scopes: ['x', 'orvel:approvals'],
      last_used_at: '2025-02-01T12:00:00Z',
    },
    { ...grant, id: 'h', client_name: 'Notes', scopes: [] },
    { id: 'i', client_name: null, scopes: null },
  ]
  const { written } = await showSettings(
    '/settings/mcp',
    {},
    {
      'GET /oauth/grants': () => grants,
      'DELETE /oauth/grants/g': gatewayPage,
      'DELETE /oauth/grants/h': () => (grants = grants.slice(0, 1)),
    },
  )
  await screen.findByText(/^Northwind · Can approve actions · Connected .*2025 · Last used .*2025$/)
  screen.getByText('Unnamed app')
  // The class without a middle dot proves that nothing follows the date: a grant that lacks
  // `last_used_at` gets no "Last used" part.
  screen.getByText(/^Northwind · Can't approve actions · Connected [^·]*2025$/)
  // The buttons are looked up anew at each call. The first deletion fails and leaves its row in
  // place, so place 1 is still Notes.
  const disconnect = (place: number) =>
    fireEvent.click(screen.getAllByRole('button', { name: 'Disconnect' })[place]!)
  disconnect(0)
  await screen.findByText("Couldn't disconnect the app. Try again.")
  disconnect(1)
  await waitFor(() => expect(screen.queryByText('Notes')).toBeNull())
  expect(written()).toEqual(['DELETE /oauth/grants/g', 'DELETE /oauth/grants/h'])

  // Sent as a mousedown because the tab changes on that event, which `fireEvent.click` would not
  // send.
  fireEvent.mouseDown(screen.getByRole('tab', { name: 'Cursor' }))
  const { textContent } = screen.getByLabelText('Cursor configuration')
  expect(JSON.parse(textContent).mcpServers.orvel.url).toMatch(/\/v1$/)
})

it('keeps a message to the support until it is sent', async () => {
  let isAway = true
  const show = () =>
    showSettings(
      '/settings/help',
      {},
      { 'POST /support/contact': () => (isAway ? refuse(503, { error: 'Away' })() : {}) },
    )
  await show()
  fireEvent.change(screen.getByLabelText('Subject'), { target: { value: ' Help ' } })
  fireEvent.change(screen.getByLabelText('Message'), { target: { value: 'It broke.' } })
  // Unmounts the page with the message unsent. The fields are not filled again below, so what is
  // sent must come from a draft kept outside the page.
  cleanup()
  const { written } = await show()
  press('Send message')
  await screen.findByText('Away')
  isAway = false
  press('Send message')
  await screen.findByText('Message sent')
  // Index 0 is the attempt that got the 503. The second carries the same draft, with the subject
  // trimmed from " Help " to "Help".
  expect(written()[1]).toBe(
    'POST /support/contact {"category":"question","subject":"Help","message":"It broke."}',
  )
  press('Send another message')
  expect(screen.getByLabelText<HTMLInputElement>('Subject').value).toBe('')
})

const MINUTE = 60_000

// `lastCheckedAt` holds an age in this table, not a point in time; the test turns it into one. The
// 36 hours are one and a half days and read as 2d, so days are not simply cut off.
it.each<[Partial<AppUpdaterState>, string]>([
  [{ status: 'idle' }, 'Updates are checked automatically'],
  [{ status: 'not-available' }, 'Up to date'],
  [{ status: 'not-available', lastCheckedAt: 5 * MINUTE }, 'Up to date · checked 5m ago'],
  [{ status: 'not-available', lastCheckedAt: 36 * 60 * MINUTE }, 'Up to date · checked 2d ago'],
  [{ status: 'downloading', version: '2.0' }, 'Downloading v2.0 — 0%'],
  [{ status: 'error', message: 'no network' }, "Couldn't check for updates: no network"],
])('says of the updater in the state %j: %s', (state, text) => {
  const now = 1e12
  // For an age of 5 minutes this gives 1e12 - 300000. A row without an age keeps undefined, which
  // must lead to the text without "checked".
  const lastCheckedAt = state.lastCheckedAt ? now - state.lastCheckedAt : undefined
  expect(updateStatusText({ ...state, lastCheckedAt } as AppUpdaterState, now)).toBe(text)
})

it('follows the updater of the desktop application', async () => {
  // Does nothing until the page subscribes through `onState`, which puts the page's own listener
  // here.
  let push: (state: AppUpdaterState) => void = () => {}
  const install = vi.fn<() => Promise<void>>().mockResolvedValue()
  const state = { status: 'idle', currentVersion: '1.0' } as AppUpdaterState
  const updater = {
    getState: async () => state,
    onState: (listener: typeof push) => {
      push = listener
      return () => {}
    },
    install,
  }
  vi.stubGlobal('desktopBridge', { updater })
  await showSettings('/settings/help')
  await screen.findByText('Orvel desktop v1.0')
  // The push comes from outside React, so `act` is needed for the new button to be there when it
  // is pressed on the next line.
  act(() => push({ ...state, status: 'ready', version: '1.1' }))
  press('Restart to update')
  expect(install).toHaveBeenCalledOnce()
})
