/*
 * Checks when syncLocalProjectClone really asks the desktop to sync and when it answers from what
 * it remembers. A mocked bridge counts the calls, fake timers move the clock short of the
 * freshness limit or up to it, and the refresh store brings the news of changed files. Sync times
 * outlive a single test, so the tests use different project ids.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useProjectFileRefreshStore } from './file-refresh'
import { syncLocalProjectClone } from './local-clone'

vi.mock('@/core/accounts/auth-state', async (original) => ({
  ...(await original<object>()),
  getPageAccessToken: () => Promise.resolve('token'),
}))

const projectFilesSync = vi.fn(async () => ({ success: true }))
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.stubGlobal('desktopBridge', { projectFilesSync, projectFilesRead: vi.fn() })
  projectFilesSync.mockClear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const clone = (projectId: string) => ({ workspaceId: 'w', projectId, fileSystemType: 'git' }) as const

it('syncs once for all who ask, and not again for half a minute unless it must', async () => {
  // The first call enters its sync as running before it awaits anything, so the forced one joins
  // it.
  const answers = [syncLocalProjectClone(clone('a')), syncLocalProjectClone({ ...clone('a'), force: true })]
  expect(await Promise.all(answers)).toEqual([true, true])
  vi.advanceTimersByTime(29_000)
  expect(await syncLocalProjectClone(clone('a'))).toBe(true)
  expect(projectFilesSync).toHaveBeenCalledOnce()
  expect(projectFilesSync).toHaveBeenCalledWith({ ...clone('a'), authToken: 'token' })
  await syncLocalProjectClone({ ...clone('a'), force: true })
  // Exactly 30,000 ms is no longer below the limit, so the next call makes the third sync.
  vi.advanceTimersByTime(30_000)
  await syncLocalProjectClone(clone('a'))
  expect(projectFilesSync).toHaveBeenCalledTimes(3)
  // The clock of the machine was wrong.
  vi.setSystemTime(Date.now() - 3_600_000)
  await syncLocalProjectClone(clone('a'))
  expect(projectFilesSync).toHaveBeenCalledTimes(4)
})

it('syncs once more for a file that has changed at the backend, also while a sync is running', async () => {
  await syncLocalProjectClone(clone('c'))
  useProjectFileRefreshStore.getState().invalidateFile('c', 'a.txt')
  const early = syncLocalProjectClone(clone('c'))
  useProjectFileRefreshStore.getState().invalidateFile('c', 'a.txt')
  // Sync two was outdated while it ran: the second caller waits for it, then starts sync three,
  // which the last call finds fresh.
  expect(await Promise.all([early, syncLocalProjectClone(clone('c'))])).toEqual([true, true])
  await syncLocalProjectClone(clone('c'))
  expect(projectFilesSync).toHaveBeenCalledTimes(3)
})

it('tries again at once after a failure, and does nothing without a desktop', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  projectFilesSync.mockRejectedValueOnce(new Error('no disk'))
  // Awaited one after the other, so the second call meets no running sync; a failure leaves no
  // sync time behind.
  expect([await syncLocalProjectClone(clone('b')), await syncLocalProjectClone(clone('b'))]).toEqual([
    false,
    true,
  ])
  vi.stubGlobal('desktopBridge', undefined)
  expect(await syncLocalProjectClone(clone('b'))).toBe(false)
})
