// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { useNavigate } from 'react-router'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import { outboxOf } from '@/chat/engine/outbox'
import { useGitSession } from '@/conversations/threads/git/use-git-session'
import { authState } from '@/core/accounts/auth-state'
import { userKeyOf } from '@/core/accounts/user-key'
import { abortError } from '@/core/api/errors'
import { useProjects, useTopics } from '@/core/data/shared-lists'
import { type ProjectMembers, projectsApi } from '@/core/endpoints/projects'
import { threadsApi } from '@/core/endpoints/threads'
import { topicsApi } from '@/core/endpoints/topics'
import { usersApi } from '@/core/endpoints/users'
import { fetchExpected } from '@/ui/later'
import type { AgentThread, Project, Topic } from '@/core/records'
import { newAgentDraftKey } from '@/core/stores/drafts'
import { PINNED_THREADS_KEY } from '@/workspace/layout-constants'
import { activeThreads } from '@/workspace/lists/project-threads'
import { showPage, thread, topicIds } from '@/workspace/testing'
import { countUnread, useUnreadOf } from '@/workspace/lists/unread'
import { readPinnedThreads, togglePin } from '@/workspace/lists/pinned-threads'
import { changeProjectView, projectView, setSelectedProjectId } from '@/workspace/project-view'
import { collapseSidebar, useSidebarStore } from '../sidebar-width'
import { actionState } from '../action-state'
import { ActionDialogs } from './action-dialogs'
import { useProjectMembers } from '@/projects/dialogs/use-project-members'
import { ShellContext, type ShellActions, useShellActions } from './use-shell-actions'

/**
 * The id follows from the status, so that tests can name the two cases as 'git-pending' and
 * 'git-ready'. A new agent is refused in the first, whose repository is still being prepared.
 */
const repository = (provisioning_status: 'ready' | 'pending') => ({
  id: `git-${provisioning_status}`,
  file_system_type: 'git',
  git_binding: { default_branch: 'main', provisioning_status },
})
/**
 * Expected lists build on this order: a new channel 'e' comes first, as in ['e', 'c', 'd'], and
 * archiving 'c' leaves ['d'].
 */
const lists = {
  projects: [{ id: 'P', name: 'Shop' }, repository('pending'), repository('ready')],
  topics: [{ id: 'c' }, { id: 'd' }],
}
/**
 * The context holds an empty object, so a dialog that called an action from it would fail here.
 * Tests call the actions through the hook instead, and what these put into `actionState` opens the
 * dialogs.
 */
const dialogs = (
  <ShellContext value={{} as ShellActions}>
    <ActionDialogs selectedProjectId="P" />
  </ShellContext>
)
/**
 * `actions` is a function that gives what the hook returned last. Call it anew for each step, as a
 * kept result could belong to an earlier render.
 */
function showActions(path?: string) {
  const { value: actions, ...page } = showPage(() => useShellActions('P'), {
    path,
    ...lists,
    screen: dialogs,
  })
  return { actions, ...page }
}
const newTopic = () => actionState.getState().newTopicField
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
/**
 * The async `act` also lets promises run on that the click has started and that mocks settle at
 * once. What takes longer needs `waitFor` or a `find` query.
 */
const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })))

beforeAll(fetchExpected)
// These are the answers that tests get unless they mock the same method again. `console.error` is
// silenced because many tests provoke failures, which the actions log.
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(usersApi, 'list').mockResolvedValue([])
  vi.spyOn(usersApi, 'listGroups').mockResolvedValue([{ id: 'leads', name: 'Leads' }])
  vi.spyOn(projectsApi, 'getMembers').mockResolvedValue({ users: [{ user_id: 'me' }], groups: [] })
  vi.spyOn(threadsApi, 'listByProject').mockResolvedValue([thread('t')])
  // The worktree tests open their dialog with 'old' as well, so the name that is read before
  // renaming agrees with the one on which the edit is based.
  const session = { session_id: 's', status: 'discarded', branch_name: 'old' } as const
  vi.spyOn(projectsApi, 'getGitSession').mockResolvedValue(session)
})
// The page is unmounted first, while its mocks still stand. `activeThreads` belongs to a module
// and outlives the page, so its threads are dropped here, or the next test would find them.
afterEach(() => {
  cleanup()
  activeThreads.keepOnly([])
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('a new agent starts with its message; who asked for it learns when it doesn’t', async () => {
  const create = vi.spyOn(threadsApi, 'create').mockResolvedValue(thread('t'))
  const { actions, path } = showActions()
  const start = (request: { projectId?: string; message?: string }) =>
    act(() => actions().openNewAgent(request))
  const reason = 'Failed to start agent'

  // `create` would succeed at this point, so the refusal can only come from the state of the
  // repository.
  expect(await start({ projectId: 'git-pending', message: 'Hi' })).toEqual({
    started: false,
    reason: expect.stringContaining('still preparing'),
  })
  // The two rejections are used up in order. An error without text gives the general reason, one
  // with text is told as it is.
  create.mockRejectedValueOnce(new Error('')).mockRejectedValueOnce(new Error('Out of credits'))
  expect(await start({ message: 'Hi' })).toEqual({ started: false, reason })
  expect(await start({ message: 'Hi' })).toEqual({ started: false, reason: 'Out of credits' })
  expect([path(), actionState.getState().isCreatingThread]).toEqual(['/', false])

  // Both calls are made before either has an answer. The first starts the agent, the second is
  // turned down while that runs, and the thread is listed once.
  const [first, second] = await act(() =>
    Promise.all([actions().openNewAgent({ message: ' Hi ' }), actions().openNewAgent({ message: 'Hi' })]),
  )
  expect([first, second, path()]).toEqual([{ started: true }, { started: false, reason }, '/p/P/t'])
  expect(activeThreads.of('P')).toMatchObject([{ id: 't' }])
})

test('a new agent gets its message also from whoever has gone on, and who stays there', async () => {
  vi.spyOn(threadsApi, 'create').mockResolvedValue(thread('u', { project_id: 'git-ready' }))
  const { actions, path } = showActions('/topics/c')
  act(() => setSelectedProjectId('P'))
  // `isAwaited` answers false like somebody who has gone on meanwhile. The agent is started all
  // the same, but neither the path nor the selected project may change.
  const request = { projectId: 'git-ready', message: 'Hi', isAwaited: () => false }
  expect(await act(() => actions().openNewAgent(request))).toEqual({ started: true })
  expect([path(), projectView.getState().selectedProjectId]).toEqual(['/topics/c', 'P'])
  // The page of the new thread isn't opened, so its message has to wait in the outbox of its
  // session, which is kept per user.
  const { all } = outboxOf('u-session', userKeyOf(authState.getState().dbUser) ?? undefined)
  expect(all).toMatchObject([{ payload: { content: 'Hi' } }])
})

test('without a message a new agent’s page opens, empty; what was begun elsewhere stays', async () => {
  // Drafts are kept per workspace and project. Both projects get one, so that the end can show
  // that only the draft of the project that is opened is cleared.
  const [begun, elsewhere] = ['git-ready', 'P'].map((id) => newAgentDraftKey('W', id)!)
  for (const key of [begun!, elsewhere!]) localStorage.setItem(key, 'Begun')
  const { actions, path } = showActions()
  expect(await act(() => actions().openNewAgent({ projectId: 'git-ready' }))).toEqual({ started: true })
  expect(path()).toBe('/p/git-ready/new')
  expect([localStorage.getItem(begun!), localStorage.getItem(elsewhere!)]).toEqual([null, 'Begun'])
  expect(projectView.getState().selectedProjectId).toBe('git-ready')
})

test('archiving leaves the page of what is archived and unpins it; a failure reaches the row', async () => {
  const topic = { threadId: 'c', threadType: 'topic' } as const
  // The first call is refused and each later one succeeds, so the same action is seen failing and
  // then working.
  vi.spyOn(topicsApi, 'delete').mockRejectedValueOnce(new Error('403')).mockResolvedValue(null)
  const { actions, path } = showActions('/topics/c')
  await expect(act(() => actions().onArchiveThread(topic))).rejects.toThrow('403')
  // Neither the page nor the list may change before the service has agreed, as nothing would bring
  // the channel back after a refusal.
  expect([path(), topicIds()]).toEqual(['/topics/c', ['c', 'd']])
  // Pinned only after the failed try, so that the empty list at the end is the work of the
  // archiving that succeeds.
  togglePin(topic)
  await act(() => actions().onArchiveThread(topic))
  expect([path(), topicIds()]).toEqual(['/', ['d']])
  expect(readPinnedThreads(PINNED_THREADS_KEY)).toEqual([])
})

test('what is deleted for good is no longer unread', async () => {
  vi.spyOn(threadsApi, 'delete').mockResolvedValue(null)
  // Both hooks run in one component, so `value()` shows the count after each step: 1 once a
  // message is counted, 0 once the thread is deleted.
  const { value } = showPage(() => ({ ...useShellActions('P'), unread: useUnreadOf('old') }))
  act(() => countUnread('old'))
  expect(value().unread).toBe(1)
  await act(() => value().onDeleteThreadPermanently('old'))
  expect(value().unread).toBe(0)
})

test('a fork opens at once in its project, before the backend lists it', async () => {
  // The project is left empty here and the answer of `fork` has only an id. The action must
  // therefore read the thread with `get` and put in the project 'Q' from which it was called.
  const fork = thread('f', { project_id: '' })
  vi.spyOn(threadsApi, 'fork').mockResolvedValue({ id: 'f' })
  vi.spyOn(threadsApi, 'get').mockResolvedValue(fork)
  const { actions, path } = showActions()
  // Starts with the files, so that the switch to the threads at the end can be seen.
  changeProjectView({ panelMode: 'files' })
  await act(() => actions().onForkThread({ threadId: 'a', projectId: 'Q' }))
  expect([path(), activeThreads.of('Q')]).toEqual(['/p/Q/f', [{ ...fork, project_id: 'Q' }]])
  expect(projectView.getState()).toMatchObject({ selectedProjectId: 'Q', panelMode: 'threads' })
})

/** With a way to other pages. */
const showTraveller = () =>
  showPage(() => ({ ...useShellActions('P'), go: useNavigate() }), { ...lists, screen: dialogs })

test('a fork is made once, and takes nobody away who has gone on meanwhile', async () => {
  // The executor of a promise runs at once, so `answer` is set as soon as the mock is made. The
  // test calls it later to end the request at a moment of its choosing.
  let answer!: (fork: { id: string; thread: AgentThread }) => void
  const fork = vi.spyOn(threadsApi, 'fork').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const { value: actions, path } = showTraveller()
  changeProjectView({ panelMode: 'files' })
  // Hides the outer `press`, which clicks a button. The second call comes while 'a' is still being
  // forked and returns before it reaches the service.
  const press = () => void actions().onForkThread({ threadId: 'a', projectId: 'Q' })
  act(press)
  act(press)
  act(() => void actions().go('/dms/1'))
  // This answer brings the thread along, so it needn't be read. The user is at '/dms/1' by now:
  // the fork is listed in 'Q', but neither the page nor the panel changes.
  await act(async () => answer({ id: 'f', thread: thread('f') }))
  expect(fork).toHaveBeenCalledOnce()
  expect([path(), projectView.getState().panelMode]).toEqual(['/dms/1', 'files'])
  expect(activeThreads.of('Q')).toMatchObject([{ id: 'f' }])
})

test('a new channel opens; until then its field says what is wrong', async () => {
  const topic = { id: 'e', title: 'sales' } as Topic
  // The first try fails with a text for the field, the second one works. Reading the new channel
  // afterwards fails as well, and that must not keep it from being opened or listed.
  vi.spyOn(topicsApi, 'create').mockRejectedValueOnce(new Error('Taken')).mockResolvedValue(topic)
  vi.spyOn(topicsApi, 'get').mockRejectedValue(new Error('503'))
  const { actions, path } = showActions()
  // Collapsed on purpose: asking for a new channel has to open the sidebar again.
  collapseSidebar(true)
  act(() => actions().openNewTopic())
  expect(useSidebarStore.getState().isCollapsed).toBe(false)
  await act(() => actions().createTopic('sales'))
  expect(newTopic()).toMatchObject({ isCreating: false, error: 'Taken' })
  await act(() => actions().createTopic('sales'))
  expect([newTopic(), path(), topicIds()]).toEqual([null, '/topics/e', ['e', 'c', 'd']])
})

// The request fails, yet the service has made the channel, as its list shows. After such a failure
// the list has to be read again, since an error doesn't prove that nothing was made.
test('a new channel is listed also where the answer got lost', async () => {
  vi.spyOn(topicsApi, 'create').mockRejectedValue(new Error('Network error'))
  vi.spyOn(topicsApi, 'list').mockResolvedValue([{ id: 'e' } as Topic])
  const { value } = showPage(() => ({ ...useShellActions('P'), topics: useTopics().topics }), lists)
  await act(() => value().createTopic('sales'))
  // The list is read again on its own, so it may arrive after `createTopic` is done.
  await waitFor(() => expect(value().topics).toEqual([{ id: 'e' }]))
})

test('a new project is listed also where the answer got lost', async () => {
  vi.spyOn(projectsApi, 'create').mockRejectedValue(new Error('Network error'))
  vi.spyOn(projectsApi, 'list').mockResolvedValue([{ id: 'N' } as Project])
  const { value } = showPage(() => ({ ...useShellActions('P'), projects: useProjects().projects }), {
    ...lists,
    screen: dialogs,
  })
  // Unlike a channel, a project is made from the dialog, so the test fills in its form and never
  // calls the request directly.
  act(() => value().openCreateProjectModal())
  type('Project name', 'Garden')
  await press('Create project')
  await waitFor(() => expect(value().projects).toEqual([{ id: 'N' }]))
})

test('a new channel leaves whoever went from its field to another page there', async () => {
  let answer!: (topic: Topic) => void
  vi.spyOn(topicsApi, 'create').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  vi.spyOn(topicsApi, 'get').mockRejectedValue(new Error('503'))
  const { value: actions, path } = showTraveller()
  act(() => actions().openNewTopic())
  act(() => void actions().createTopic('sales'))
  // The user leaves between the request and its answer. The channel is still listed first and its
  // field closes, but the path stays '/dms/1'.
  act(() => void actions().go('/dms/1'))
  await act(async () => answer({ id: 'e', title: 'sales' } as Topic))
  expect([newTopic(), path(), topicIds()]).toEqual([null, '/dms/1', ['e', 'c', 'd']])
})

test.each(['create', 'get'] as const)(
  'a channel changes nothing in the workspace that is entered during its %s',
  async (call) => {
    // `create` succeeds unless the next mock replaces it. In the case 'get' the channel is thus
    // made, and only the reading that follows is cut off by the change of workspace.
    vi.spyOn(topicsApi, 'create').mockResolvedValue({ id: 'e' } as Topic)
    vi.spyOn(topicsApi, call).mockImplementation(() => {
      // The workspace changes while the call is under way, and the call then ends as aborted,
      // which is no failure to be shown.
      authState.setState({ activeWorkspaceId: 'W2' })
      return Promise.reject(abortError())
    })
    const { actions, path } = showActions()
    act(() => actions().openNewTopic())
    await act(() => actions().createTopic('sales'))
    // The field must still be there with `error` null. Had it been closed, `newTopic()?.error`
    // would be undefined, which `toEqual` tells apart from null within an array.
    expect([newTopic()?.error, path()]).toEqual([null, '/'])
  },
)

test('a project that is being made can’t be cancelled any more, and takes nobody from the page they went to', async () => {
  // Begins as a function that does nothing and is replaced as soon as the mock's promise is made.
  let answer = (_project: Project) => {}
  vi.spyOn(projectsApi, 'create').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  vi.spyOn(projectsApi, 'updateMembers').mockResolvedValue(null as never)
  const { value: actions, path } = showTraveller()
  act(() => actions().openCreateProjectModal())
  type('Project name', 'Garden')
  await press('Create project')
  // Neither the button nor the Escape key may close the dialog while the request runs. It closes
  // by itself once the project is there.
  await press('Cancel')
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  expect(screen.getByRole('dialog')).toBeTruthy()
  act(() => void actions().go('/topics/c'))
  await act(async () => answer({ id: 'N', name: 'Garden' } as Project))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(path()).toBe('/topics/c')
})

test('a project whose members could not be added is not made twice', async () => {
  const project = { id: 'N', name: 'Garden' } as Project
  const create = vi.spyOn(projectsApi, 'create').mockResolvedValue(project)
  // The project itself is made at the first try; only adding its members fails, and only once.
  const addMembers = vi
    .spyOn(projectsApi, 'updateMembers')
    .mockRejectedValueOnce(new Error('Try again later'))
    .mockResolvedValue({ users: [], groups: [] })
  const { actions, path } = showActions()
  act(() => actions().openCreateProjectModal())
  // The spaces are there to be trimmed: the request must carry 'Garden'.
  type('Project name', ' Garden ')
  fireEvent.click(screen.getByRole('combobox', { name: 'Access' }))
  fireEvent.click(await screen.findByRole('option', { name: /Leads/ }))
  await press('Create project')
  await screen.findByText(/could not be added. Try again later/)
  // The same button now has less to do: the project exists, so only its members are sent again.
  await press('Create project')
  expect(path()).toBe('/p/N/new')
  const meta = { color: expect.any(String), icon: expect.any(String) }
  // Comparing the whole list of calls also proves that there was just one, although the button was
  // pressed twice.
  expect(create.mock.calls).toEqual([[{ name: 'Garden', file_system_type: 'regular', meta }]])
  // Whoever makes the project stays a member beside the chosen group, and the second try sends the
  // same members as the first.
  const members = { users: [{ user_id: 'me' }], groups: [{ group_id: 'leads' }] }
  expect(addMembers.mock.calls).toEqual([
    ['N', members],
    ['N', members],
  ])
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('members change at once, and back when the backend refuses', async () => {
  const update = vi.spyOn(projectsApi, 'updateMembers').mockRejectedValue(new Error('Not allowed'))
  const { actions } = showActions()
  act(() => actions().openProjectSettings('members'))
  await press('Add people or groups')
  fireEvent.click(await screen.findByRole('option', { name: /Leads/ }))
  // The message is looked for only after the request has gone out, so it is the answer to this
  // change.
  await waitFor(() => expect(update).toHaveBeenCalled())
  await screen.findByText('Not allowed')
  // A member who was added has a button for removal. That it is gone shows that the list went back
  // to what it was before.
  expect(screen.queryByRole('button', { name: 'Remove Leads' })).toBeNull()
})

test('whoever adds members to the project of a thread gets its settings, whichever project is selected', () => {
  const { value: actions } = showPage(() => useShellActions('P'), { path: '/threads/t', ...lists })
  // 'P' is selected, but the project is named in the call. It has to become the selected one, as
  // `projectSettings` itself holds only the section to show.
  act(() => actions().openProjectSettings('members', 'git-ready'))
  expect(actionState.getState().projectSettings).toBe('members')
  expect(projectView.getState().selectedProjectId).toBe('git-ready')
})

test.each([
  { kind: 'project', api: projectsApi },
  { kind: 'topic', api: topicsApi },
  { kind: 'agent', api: threadsApi },
] as const)(
  'a $kind that somebody else has renamed keeps that name until its renamer has seen it',
  async ({ kind, api }) => {
    // One answer serves the three kinds: a project is read by its `name`, a channel or agent by
    // its `title`.
    vi.spyOn(api, 'get').mockResolvedValue({ id: 'P', name: 'Theirs', title: 'Theirs' } as never)
    const update = vi.spyOn(api, 'update').mockResolvedValue({} as never)
    const { actions } = showActions()
    const rename = (from: string) => {
      // `madeFrom` holds the name from which the edit began. Begun from 'Shop', it meets 'Theirs'
      // and is refused without a write; begun from 'Theirs', it is saved.
      const name = { mine: 'Mine', madeFrom: [from] }
      const { onRenameProject, onRenameThread } = actions()
      return act(() =>
        kind === 'project'
          ? onRenameProject('P', name)
          : onRenameThread({ threadId: 'P', threadType: kind }, name),
      )
    }
    await expect(rename('Shop')).rejects.toThrow('It has been named “Theirs” meanwhile')
    expect(update).not.toHaveBeenCalled()
    await rename('Theirs')
    // A project sends `{ name }`, the others `{ title }`, so only the value is compared.
    expect(Object.values(update.mock.lastCall![1])).toEqual(['Mine'])
  },
)

test('members are saved one change after the other, so that the last one stays', async () => {
  let answer!: (members: ProjectMembers) => void
  // The first save stays open until the test answers it. Later ones answer at once with the
  // members that they were sent.
  const update = vi
    .spyOn(projectsApi, 'updateMembers')
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    .mockImplementation(async (_projectId, members) => members)
  // Plays the backend: it holds the members of the last save, or only 'me' before there was one,
  // so that reading them again agrees with what was sent.
  const stored = () => update.mock.lastCall?.[1] ?? { users: [{ user_id: 'me' }], groups: [] }
  vi.spyOn(projectsApi, 'getMembers').mockImplementation(async () => stored())
  const { value: members } = showPage(() => useProjectMembers('P'))
  await waitFor(() => expect(members().userIds).toEqual(['me']))
  await act(async () => members().setMembers(['me', 'ada'], []))
  await act(async () => members().setMembers(['me', 'ada', 'ben'], []))
  // The second change shows at once but isn't sent while the first is on its way, hence a single
  // call so far.
  expect(members().userIds).toEqual(['me', 'ada', 'ben'])
  expect(update).toHaveBeenCalledOnce()
  await act(async () => answer(update.mock.calls[0]![1]))
  // Only the answer to the first save lets the second go out, with all three members. Sent side by
  // side, the shorter list could arrive last and win.
  await waitFor(() => expect(update.mock.lastCall![1].users).toHaveLength(3))
  await waitFor(() => expect(members().userIds).toEqual(['me', 'ada', 'ben']))
})

/**
 * What the desktop bridge must be called with for the session of `beforeEach`. Its type also
 * serves a mock further down.
 */
const local = { workspaceId: 'W', projectId: 'P', sessionId: 's', oldBranchName: 'old', newBranchName: 'new' }

test('a page that closes sends a new name without waiting for what others have made of it', async () => {
  // This reading never ends, so a rename that waited for it would never be sent.
  vi.spyOn(topicsApi, 'get').mockReturnValue(new Promise(() => {}))
  const update = vi.spyOn(topicsApi, 'update').mockResolvedValue({} as Topic)
  const { actions } = showActions()
  // Not awaited, as the test has to go on while the rename is still waiting for its check.
  void actions().onRenameThread({ threadId: 'c', threadType: 'topic' }, { mine: 'new', madeFrom: ['old'] })
  await act(async () => void window.dispatchEvent(new Event('pagehide')))
  expect(update.mock.calls).toEqual([['c', { title: 'new' }]])
})

/**
 * `isWorktreeNotFoundError` has to recognise this text. `renameBranch` then goes on to the
 * service, where any other error would stop it.
 */
const elsewhere = { success: false, error: 'session worktree not found at /home/me/s' }

// Each row has the end of the test's name, the answer of the desktop bridge, and the calls
// expected there. An undefined answer means that there is no bridge at all.
test.each([
  ['on the web', undefined, []],
  ['on the desktop, in its own worktree first', { success: true }, [[local]]],
  ['on the desktop too when an agent in the cloud has it', elsewhere, [[local]]],
])('a worktree’s branch is renamed %s', async (_place, answer, localCalls) => {
  const gitSessionRenameBranch = vi.fn().mockResolvedValue(answer)
  vi.stubGlobal('desktopBridge', answer && { gitSessionRenameBranch })
  const patch = vi.spyOn(projectsApi, 'renameGitSessionBranch').mockResolvedValue({} as never)
  const { actions } = showActions()
  act(() => actions().onRenameWorktree('P', 's', 'old'))
  // Without its spaces this is the name that the branch already has, so nothing may be sent.
  type('Name', ' old ')
  await press('Save')
  expect(patch).not.toHaveBeenCalled()
  type('Name', ' new ')
  await press('Save')
  // True only where the bridge reported success. Without a bridge, or with the worktree elsewhere,
  // the service is told false.
  const branch_renamed_locally = answer?.success ?? false
  expect(patch.mock.calls).toEqual([['P', 's', { branch_name: 'new', branch_renamed_locally }]])
  expect(gitSessionRenameBranch.mock.calls).toEqual(localCalls)
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('the open thread of a renamed worktree knows the new name, to which it pushes', async () => {
  vi.spyOn(projectsApi, 'renameGitSessionBranch').mockResolvedValue({} as never)
  const target = { workspaceId: 'W', projectId: 'P', sessionId: 's', isLocal: false, defaultBranch: 'main' }
  // Just enough of an engine for the hook: an empty snapshot, and a `subscribe` that returns a
  // function to unsubscribe.
  const engine = { getSnapshot: () => ({}), subscribe: () => () => {} } as unknown as ChatEngine
  const { value } = showPage(() => ({ ...useShellActions('P'), git: useGitSession({ target, engine }) }), {
    ...lists,
    screen: dialogs,
  })
  // The session must have loaded with its old name first, or there would be no change to see.
  await waitFor(() => expect(value().git.session?.branch_name).toBe('old'))
  act(() => value().onRenameWorktree('P', 's', 'old'))
  type('Name', 'new')
  await press('Save')
  // `getGitSession` still answers 'old', so the new name can't come from reading the session
  // again; `noteBranchName` has to hand it to the open thread.
  expect(value().git.session?.branch_name).toBe('new')
})

test('a worktree that can’t be renamed locally keeps its name everywhere', async () => {
  // This isn't the error of a worktree that is elsewhere, so it ends the rename before the service
  // is asked.
  const gitSessionRenameBranch = vi.fn().mockResolvedValue({ success: false, error: 'Branch exists' })
  vi.stubGlobal('desktopBridge', { gitSessionRenameBranch })
  const alert = vi.fn()
  vi.stubGlobal('alert', alert)
  const patch = vi.spyOn(projectsApi, 'renameGitSessionBranch')
  const { actions } = showActions()
  act(() => actions().onRenameWorktree('P', 's', 'old'))
  type('Name', 'new')
  await press('Save')
  expect(alert).toHaveBeenCalledWith('Branch exists')
  expect(patch).not.toHaveBeenCalled()
  // The dialog stays open, so that another name can be tried.
  expect(screen.getByRole('dialog')).toBeTruthy()
})

test('the dialog stays until the new name is saved: its end would close the next one', async () => {
  // The save never ends, which holds the dialog in the state in which Escape and Cancel must do
  // nothing. When a rename is done it sets `worktreeToRename` to null, and that would also close a
  // dialog opened for another worktree meanwhile.
  vi.spyOn(projectsApi, 'renameGitSessionBranch').mockReturnValue(new Promise(() => {}))
  const { actions } = showActions()
  act(() => actions().onRenameWorktree('P', 's', 'old'))
  type('Name', 'new')
  await press('Save')
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  await press('Cancel')
  expect(screen.getByRole('dialog')).toBeTruthy()
})

test('a worktree that the service leaves under its old name has it here too, for the next try', async () => {
  let branch = 'old'
  // Behaves like a repository with one branch: it renames only from the name that the branch has
  // at that moment, so a forgotten undo would make the second try fail.
  const gitSessionRenameBranch = vi.fn(async ({ oldBranchName, newBranchName }: typeof local) => {
    if (oldBranchName !== branch) return { success: false, error: `No branch named ${oldBranchName}` }
    branch = newBranchName
    return { success: true }
  })
  vi.stubGlobal('desktopBridge', { gitSessionRenameBranch })
  const alert = vi.fn()
  vi.stubGlobal('alert', alert)
  vi.spyOn(projectsApi, 'renameGitSessionBranch')
    .mockRejectedValueOnce(new Error('Taken'))
    .mockResolvedValue({} as never)
  const { actions } = showActions()
  act(() => actions().onRenameWorktree('P', 's', 'old'))
  type('Name', 'new')
  await press('Save')
  // The branch went from 'old' to 'new', the service refused, and it was renamed back to 'old'.
  expect([alert.mock.lastCall, branch]).toEqual([['Taken'], 'old'])
  type('Name', 'newer')
  await press('Save')
  // The second try starts from 'old' again and goes straight to 'newer', never by way of the
  // refused 'new'.
  expect(branch).toBe('newer')
  expect(screen.queryByRole('dialog')).toBeNull()
})
