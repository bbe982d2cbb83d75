// @vitest-environment happy-dom
import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '../accounts/auth-provider'
import { AtomRegistryProvider } from '../atom-registry'
import { dmsApi } from '../endpoints/dms'
import { projectsApi } from '../endpoints/projects'
import { usersApi } from '../endpoints/users'
import { queryCache } from '../query/query-cache'
import type { Project } from '../records'
import { useDMs, useOrgDirectory, useProjects } from './shared-lists'

/**
 * The wrapper reads this at each render, so a test assigns it before it calls `show`.
 */
let account: Pick<AuthContextValue, 'activeWorkspaceId' | 'isSwitchingWorkspace'>
const wrapper = ({ children }: { children: ReactNode }) => (
  <AtomRegistryProvider>
    <AuthContext value={account as AuthContextValue}>{children}</AuthContext>
  </AtomRegistryProvider>
)
/**
 * The hooks need both providers: `useWorkspaceQuery` takes the workspace from the auth context.
 */
const show = <Result,>(hook: () => Result) => renderHook(hook, { wrapper })
const project = (id: string, name = id) => ({ id, name }) as Project

beforeEach(() => {
  account = { activeWorkspaceId: 'W', isSwitchingWorkspace: false }
  vi.spyOn(projectsApi, 'list').mockResolvedValue([project('a'), project('b')])
  vi.spyOn(dmsApi, 'list').mockResolvedValue([])
})
afterEach(async () => {
  cleanup()
  // The cache is one object for all tests of the file, so what one test fetched must not answer
  // the next. It is emptied after `cleanup` has unmounted the hooks that read from it.
  await queryCache.reset()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test.each([
  ['without a workspace', { activeWorkspaceId: null, isSwitchingWorkspace: false }],
  ['while the workspace is being switched', { activeWorkspaceId: 'W', isSwitchingWorkspace: true }],
])('%s no list is fetched, and its empty list stays the same', (_case, state) => {
  account = state
  const { result, rerender } = show(useProjects)
  const { projects } = result.current
  rerender()
  expect(result.current).toMatchObject({ projects: [], companyId: state.activeWorkspaceId })
  // Identity counts here, not equality: without data the hook hands out the one `EMPTY` array,
  // where a new `[]` for each render would look like a change to screens that compare lists.
  expect(result.current.projects).toBe(projects)
  expect(projectsApi.list).not.toHaveBeenCalled()
})

test('direct messages are polled every two minutes, unless the screen says no', async () => {
  vi.useFakeTimers()
  const quiet = show(() => useDMs({ poll: false }))
  await act(() => vi.advanceTimersByTimeAsync(300_000))
  // Five minutes would hold two polls, at 120 and 240 s. With `poll: false` the interval is 0, and
  // the fetch on mounting stays the only one.
  expect(dmsApi.list).toHaveBeenCalledTimes(1)
  quiet.unmount()
  show(() => useDMs())
  await act(() => vi.advanceTimersByTimeAsync(240_000))
  // One call is left from the quiet hook. The second hook fetches on mounting, as the data is 300
  // s old and goes stale after 30 s, and polls at 120 and 240 s: 1 + 1 + 2 = 4.
  expect(dmsApi.list).toHaveBeenCalledTimes(4)
})

test('the directory is loading until both of its lists are there, and fails with either', async () => {
  // Only the members fail. The groups still arrive, which shows that one failed list marks the
  // whole directory as failed without hiding the other.
  vi.spyOn(usersApi, 'list').mockRejectedValue(new Error('no'))
  vi.spyOn(usersApi, 'listGroups').mockResolvedValue([{ id: 'G', name: 'Design' }])
  const { result } = show(() => useOrgDirectory())
  expect(result.current).toMatchObject({ isLoading: true, isError: false, users: [] })
  await waitFor(() => expect(result.current).toMatchObject({ isLoading: false, isError: true }))
  expect(result.current.groups).toEqual([{ id: 'G', name: 'Design' }])
})
