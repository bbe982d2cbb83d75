// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { projectsApi } from '@/core/endpoints/projects'
import { threadsApi } from '@/core/endpoints/threads'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { AgentThread, GitSession, Project } from '@/core/records'
import { activeThreads, archivedProjectThreads } from '@/workspace/lists/project-threads'
import { clearThreadMarks, setThreadPendingApproval, setThreadRunning } from '@/workspace/lists/thread-marks'
import { company, showPage, thread } from '@/workspace/testing'
import { type ShellActions, ShellContext } from '../actions/use-shell-actions'
import { useActiveAgentHosts } from '../active-agent-hosts'
import { useThreadLoads } from '../lists/use-thread-loads'
import { OpenPullRequestsList } from './open-pull-requests-list'
import { nextThreadCount, ProjectThreadsPanel, THREAD_PAGE_SIZE } from './project-threads-panel'

/**
 * Only the actions that a test hands in exist; the cast hides the rest from the type checker. A
 * component that calls another one fails with a type error. Project fields given later in the
 * spread win, so `{ file_system_type: 'git' }` makes a git project with id "P".
 */
const panel = (project: Partial<Project> = {}, actions: Partial<ShellActions> = {}) => (
  <ShellContext value={actions as ShellActions}>
    <ProjectThreadsPanel
      project={{ id: 'P', name: 'P', file_system_type: 'regular', ...project } as Project}
    />
  </ShellContext>
)
/**
 * The store is filled before the page is rendered, so the threads are there at the first render
 * and no request is needed for them. The path makes `t0` the open thread.
 */
const show = (threads: AgentThread[], ...about: Parameters<typeof panel>) => {
  activeThreads.store.set('P', threads)
  return showPage(useActiveAgentHosts, { path: '/p/P/t0', screen: panel(...about) })
}
/**
 * Finds rows by their `title` attribute, in document order. The pattern takes "t0" or "t12" but no
 * headings or named threads, so the result can be compared as an order.
 */
const rows = () => screen.queryAllByTitle(/^t\d+$/)

// Marks, query cache and both stores are module state and outlive a test. The page is unmounted
// first, so no component is left to react while they are emptied.
afterEach(() => {
  cleanup()
  clearThreadMarks()
  queryClient.removeQueries()
  activeThreads.store.replaceAll([])
  archivedProjectThreads.store.replaceAll([])
  vi.restoreAllMocks()
})

// With 450 threads: 200 and 400 are below the total and grow by 200, while 600 has reached it and
// falls back to 200. The count may pass the total, because `slice` stops at the end of the list.
test('a long list grows by pages, and shrinks again', () => {
  const counts = [THREAD_PAGE_SIZE]
  for (let press = 0; press < 3; press++) counts.push(nextThreadCount(counts.at(-1)!, 450))
  expect(counts).toEqual([200, 400, 600, 200])
})

// Nothing is put into the store here, so the panel has to tell a list that is unknown from one
// that is empty. Both endpoints reject, so it makes no difference which one the loader asks.
test('threads that could not be read are not said to be missing', async () => {
  vi.spyOn(threadsApi, 'listByProjects').mockRejectedValue(new Error('403'))
  vi.spyOn(threadsApi, 'listByProject').mockRejectedValue(new Error('403'))
  vi.spyOn(console, 'error').mockReturnValue()
  showPage(() => useThreadLoads('P'), { projects: [{ id: 'P' }], screen: panel() })
  expect(screen.getByText('Loading threads…')).toBeTruthy()
  expect((await screen.findByRole('alert')).textContent).toContain("Couldn't load threads")
  expect(screen.queryByText('No threads yet')).toBeNull()
})

// The empty groups must leave no heading behind, which is why "Active" is absent at first. Later
// `t1` and `t2` are raised above `t0`, though the store still holds `t0` first.
test('a row says what its agent does, and moves up while it does', () => {
  const [first, second] = [thread('t1', { description: 'Old news' }), thread('t2', { agent_type: 'local' })]
  show([thread('t0'), first, second])
  expect(screen.queryByText('Active')).toBeNull()
  expect(screen.getByText('Old news')).toBeTruthy()
  expect(screen.queryByText('Offline')).toBeNull()
  // Until this event arrives nothing is known about hosts, and a local agent isn't called offline.
  // The empty list of users then says that no host is up.
  company('agent_active', { user_ids: [] })
  expect(screen.getByText('Offline')).toBeTruthy()
  act(() => setThreadRunning('t1', true))
  act(() => setThreadPendingApproval('t2', true))
  expect(screen.getByText('Running')).toBeTruthy()
  expect(screen.getByText('Needs review')).toBeTruthy()
  expect(rows().map(({ title }) => title)).toEqual(['t1', 't2', 't0'])
})

test('threads of a git project stand by their worktree', async () => {
  const session = (session_id: string, fields: Partial<GitSession> = {}): GitSession => ({
    session_id,
    branch_name: `orvel/${session_id}`,
    status: 'active',
    ...fields,
  })
  // Worktree `b` has no thread and still gets a region, which makes three together with `a` and
  // the one for `t1`, whose session matches neither.
  const sessions = [session('a'), session('b', { pr_number: 7, status: 'pr_open' })]
  vi.spyOn(projectsApi, 'listGitSessions').mockResolvedValue({ sessions })
  const onMergeWorktree = vi.fn()
  const lost = thread('t1', { session_id: '' })
  show([lost, thread('t0', { session_id: 'a' })], { file_system_type: 'git' }, { onMergeWorktree })
  // The threads are there at once but the worktrees come from a promise, and the panel shows its
  // loading state until that has settled.
  await waitFor(() => expect(screen.getAllByRole('region')).toHaveLength(3))
  const [a, b, unavailable] = screen.getAllByRole('region').map((region) => within(region))
  expect(a!.getByTitle('t0')).toBeTruthy()
  expect(a!.getByRole('button', { name: 'Rename worktree' })).toBeTruthy()
  // The worktree with an open pull request offers no renaming, and the button for its request goes
  // through `onMergeWorktree` with `hasPr: true`.
  expect(b!.queryByRole('button', { name: 'Rename worktree' })).toBeNull()
  fireEvent.click(b!.getByRole('button', { name: 'View pull request' }))
  expect(onMergeWorktree).toHaveBeenCalledWith('P', 'b', { hasPr: true })
  expect(unavailable!.getByTitle('t1')).toBeTruthy()
  expect(unavailable!.queryByRole('button', { name: 'New thread on worktree' })).toBeNull()
})

// "Fix the build!" and the branch "orvel/fix-the-build" count as the same name, so the worktree
// gets no heading and its actions move into the thread's menu. "Rates for 2027" differs from
// "tax", so that heading stays.
test('a thread whose branch has its name is there once, with what can be done on the worktree', async () => {
  const sessions: GitSession[] = [
    { session_id: 'a', branch_name: 'orvel/fix-the-build', status: 'active' },
    { session_id: 'b', branch_name: 'orvel/tax', status: 'active' },
  ]
  vi.spyOn(projectsApi, 'listGitSessions').mockResolvedValue({ sessions })
  const onRenameWorktree = vi.fn()
  const threads = [
    thread('t1', { session_id: 'a', title: 'Fix the build!' }),
    thread('t2', { session_id: 'b', title: 'Rates for 2027' }),
  ]
  show(threads, { file_system_type: 'git' }, { onRenameWorktree })
  // Waiting for "tax" shows that the worktrees have arrived. Without it the next check would pass
  // simply because nothing had been drawn yet.
  await screen.findByText('tax')
  expect(screen.queryByText('fix-the-build')).toBeNull()
  fireEvent.contextMenu(screen.getByTitle('Fix the build!'))
  fireEvent.click(screen.getByRole('menuitem', { name: 'Rename worktree' }))
  // The action gets the whole branch name with its prefix, not the shortened form that headings
  // show.
  expect(onRenameWorktree).toHaveBeenCalledWith('P', 'a', 'orvel/fix-the-build')
})

test('worktrees show their new names, and new threads theirs, also under the pointer', async () => {
  const session = (session_id: string, branch_name: string): GitSession => ({
    session_id,
    branch_name,
    status: 'active',
  })
  vi.spyOn(projectsApi, 'listGitSessions').mockResolvedValue({ sessions: [session('a', 'tax')] })
  // Writes straight into the cache, as a refetch would. The value is the bare array, because the
  // query function has already taken `sessions` out of the response.
  const tell = (...sessions: GitSession[]) =>
    act(() => void queryClient.setQueryData(queryKeys.projects.gitSessions('W', 'P'), sessions))
  show([thread('t0', { session_id: 'a' }), thread('t1', { session_id: 'b' })], { file_system_type: 'git' })
  // The pointer rests on the list before the data changes, since names must also be replaced in
  // rows that are being pointed at.
  fireEvent.pointerMove(await screen.findByText('tax'))
  tell(session('a', 'rates'))
  expect(screen.getByText('rates')).toBeTruthy()
  // Session `b` isn't among the worktrees yet, so `t1` stands under "Unavailable" until the second
  // update brings it.
  expect(screen.getByText('Unavailable')).toBeTruthy()
  tell(session('a', 'rates'), session('b', 'new'))
  expect(screen.getByText('new')).toBeTruthy()
  expect(screen.queryByText('Unavailable')).toBeNull()
})

// In the first case the title stops matching the branch, in the second it begins to. Either way
// the worktree's heading comes or goes around the row while its name is being edited.
test.each([
  ['Fix the build!', 'Something else'],
  ['Something else', 'Fix the build!'],
])('a name that is being typed stays when somebody else renames “%s” to “%s”', async (before, after) => {
  const sessions: GitSession[] = [{ session_id: 'a', branch_name: 'orvel/fix-the-build', status: 'active' }]
  vi.spyOn(projectsApi, 'listGitSessions').mockResolvedValue({ sessions })
  const threads = [thread('t1', { session_id: 'a', title: before })]
  show(threads, { file_system_type: 'git' }, { onRenameThread: vi.fn() })
  fireEvent.contextMenu(await screen.findByTitle(before))
  fireEvent.click(screen.getByRole('menuitem', { name: 'Rename' }))
  const field = await screen.findByLabelText<HTMLInputElement>('Thread name')
  fireEvent.change(field, { target: { value: 'My na' } })
  act(() => activeThreads.change('P', ([one]) => [{ ...one!, title: after }]))
  // `toBe` compares the element itself: a field mounted anew would fail here even if it held the
  // same text.
  expect(screen.getByLabelText('Thread name')).toBe(field)
  expect(field.value).toBe('My na')
})

// A failed read says nothing about which worktrees exist, so the panel falls back to the flat list
// instead of sorting `t0` under missing ones.
test('threads whose worktrees could not be read don’t stand there as if these had gone', async () => {
  vi.spyOn(projectsApi, 'listGitSessions').mockRejectedValue(new Error('Busy'))
  show([thread('t0', { session_id: 'a' })], { file_system_type: 'git' })
  await screen.findByTitle('t0')
  expect(screen.queryByText('Unavailable')).toBeNull()
})

test('a project without open pull requests says nothing of them, also while it looks for some again', async () => {
  const list = vi.spyOn(projectsApi, 'listGitSessions').mockResolvedValueOnce({ sessions: [] })
  const project = { id: 'P', file_system_type: 'git' } as Project
  showPage(() => null, {
    screen: (
      <ShellContext value={{} as ShellActions}>
        <OpenPullRequestsList project={project} />
      </ShellContext>
    ),
  })
  await waitFor(() => expect(screen.queryByRole('region', { name: 'Open PRs' })).toBeNull())
  // This promise never settles, which holds the second read open while the checks run.
  list.mockReturnValueOnce(new Promise(() => {}))
  act(() => void queryClient.invalidateQueries())
  // Proves that the second read has begun; otherwise the section would be absent for the wrong
  // reason.
  expect(list).toHaveBeenCalledTimes(2)
  expect(screen.queryByRole('region', { name: 'Open PRs' })).toBeNull()
})

test('archived agents come back one at a time, and go for good only after a question', async () => {
  archivedProjectThreads.store.set('P', [thread('Taxes'), thread('Fonts')])
  // Keeps the first restore unfinished until the test calls `finish`. Both buttons are pressed in
  // that time, and only "Taxes" may get through.
  let finish!: () => void
  const onRestoreThread = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)))
  const onDeleteThreadPermanently = vi.fn(async () => {})
  show([], {}, { onRestoreThread, onDeleteThreadPermanently })
  fireEvent.click(screen.getByRole('button', { name: /Archived threads/ }))
  const restore = screen.getAllByRole('button', { name: 'Restore' })
  for (const button of restore) fireEvent.click(button)
  expect(onRestoreThread.mock.calls).toEqual([['Taxes']])
  await act(async () => finish())

  // The search ignores case and outer blanks, so " FON " finds "Fonts" and leaves out "Taxes".
  fireEvent.change(screen.getByRole('textbox'), { target: { value: ' FON ' } })
  expect(screen.getByText('1 of 2 shown')).toBeTruthy()
  fireEvent.click(screen.getByRole('button', { name: 'Delete Fonts permanently' }))
  // The button on the row only opens the question. The deletion runs after the second button, in
  // the dialog, is pressed.
  expect(onDeleteThreadPermanently).not.toHaveBeenCalled()
  await act(async () => screen.getByRole('button', { name: 'Delete permanently' }).click())
  expect(onDeleteThreadPermanently).toHaveBeenCalledWith('Fonts')
  // The mocked deletion doesn't touch the store, so both threads are still counted, and the search
  // text is still in force.
  expect(screen.getByText('1 of 2 shown')).toBeTruthy()
})
