// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import type { AppUpdaterState } from '@host/bridge'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useInboxStore } from '@/notifications/inbox-store'
import { TooltipProvider } from '@/ui/tooltip'
import { NotificationBell } from './notification-bell'
import { UpdateAvailablePill } from './update-available-pill'

// Rendering the list throws, which the failure test below relies on. The tests that only read the
// bell's button never click it.
vi.mock('@/notifications/notifications-list', () => ({
  NotificationsList: () => {
    throw new Error('gone')
  },
}))

// Unmounts what a test drew before the stubbed desktopBridge goes, so that no case meets the page
// or the updater of the one before.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * The workspace id has to be the 'w' that the details are cached under below, or the bell would
 * look for them under another key.
 */
const wrapper = ({ children }: { children: ReactNode }) => (
  <AtomRegistryProvider>
    <AuthContext value={{ activeWorkspaceId: 'w' } as AuthContextValue}>
      <TooltipProvider>
        <MemoryRouter>{children}</MemoryRouter>
      </TooltipProvider>
    </AuthContext>
  </AtomRegistryProvider>
)

// Each row holds the count, the unread flag, the button's accessible name and its visible text.
// Unread ones without a count change the name but leave the badge empty.
it.each([
  [3, false, 'Notifications, 3 need you', '3'],
  [0, true, 'Notifications, unread', ''],
  [0, false, 'Notifications', ''],
])('the bell tells that %i need the user', (count, hasUnread, name, badge) => {
  // A count of 3 gives the ids '0', '1' and '2', and 0 gives none.
  const ids = Array.from({ length: count }, (_, n) => `${n}`)
  const body = JSON.stringify({ v: 1, kind: 'jam_started' })
  // All of them are read, so the 3 has to come from the jams that are still active in the details.
  useInboxStore.setState({ notifications: ids.map((id) => ({ id, body, isRead: true })) })
  const details = new Map(ids.map((id) => [id, { kind: 'jam', jam: { status: 'active' } }]))
  // Fills the cache before the render, under the same ids in the same order as in the store.
  queryClient.setQueryData(queryKeys.notifications.details('w', ids), details)
  render(<NotificationBell active={false} hasUnread={hasUnread} />, { wrapper })
  expect(screen.getByRole('button', { name }).textContent).toBe(badge)
})

it('the bell stands, and says so, when its list fails', async () => {
  // React reports an error that a boundary catches on the console too, which would clutter the
  // output of a passing test.
  vi.spyOn(console, 'error').mockReturnValue()
  render(<NotificationBell active={false} hasUnread={false} />, { wrapper })
  fireEvent.click(screen.getByRole('button', { name: 'Notifications' }))
  expect(await screen.findByText('This page hit an unexpected error.')).toBeTruthy()
  vi.mocked(console.error).mockRestore()
})

// The last column names the updater's method that a click has to call, and null stands for no
// button and no call.
it.each<[AppUpdaterState['status'], string | null, 'install' | 'openDownload' | null]>([
  ['ready', 'Restart to update', 'install'],
  ['manual', 'Update available', 'openDownload'],
  ['downloading', null, null],
  ['error', null, null],
])('the pill for an updater that is %s', async (status, name, action) => {
  const updater = {
    onState: () => () => {},
    getState: async () => ({ status, currentVersion: '1.0.0', version: '1.1.0' }),
    install: vi.fn(),
    openDownload: vi.fn(),
  }
  vi.stubGlobal('desktopBridge', { updater })
  // Until the updater has answered.
  await act(async () => void render(<UpdateAvailablePill />, { wrapper }))
  // queryAllByRole returns an empty list where getByRole would throw, so the cases without a
  // button can be counted as well.
  expect(screen.queryAllByRole('button')).toHaveLength(name ? 1 : 0)
  if (!name || !action) return
  fireEvent.click(screen.getByRole('button', { name }))
  expect(updater[action]).toHaveBeenCalledOnce()
})
