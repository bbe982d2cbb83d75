/*
 * Checks how a project's files get listed and kept on screen, by driving ProjectFiles with made-up
 * views and reading back its state. For git projects two mocks stand behind it: the git action
 * endpoint answers from the `folders` table, and a stubbed desktop bridge answers for the disk of
 * this computer. Both are reset before each test, and timers and globals are put back after it, so
 * that call counts and answers belong to one test. The view decides which of the two is asked, and
 * the tests tell it from the names shown, the error text and the number of calls.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { GitAction } from '@/core/endpoints/project-git'
import { projectsApi } from '@/core/endpoints/projects'
import {
  DESKTOP_WORKTREE_NOTICE,
  WORKTREE_FILES_UNAVAILABLE_TEXT,
  WORKTREE_NOT_FOUND_TEXT,
} from '../file-source'
import { isFolderLoadedAt } from '../file-tree'
import type { FilesInView } from './list-files'
import { ProjectFiles } from './project-files'

/** The folders of the backend, by path. */
let folders: Record<string, string[]> = {}
const act = vi.spyOn(projectsApi, 'projectGitAction')
const projectFilesList = vi.fn()

/**
 * Tells each call as its action and path, such as 'list_directory src'. A listing of the root has
 * an empty path and so ends in a blank.
 */
const asked = () =>
  act.mock.calls.map(([, { action, payload }]) => `${action} ${(payload?.path as string) ?? ''}`)

beforeEach(() => {
  folders = { '': ['src/', 'a.md'], src: ['src/deep/', 'src/b.ts'], 'src/deep': ['src/deep/c.ts'] }
  // A name ending in '/' is told as a folder: 'src/' becomes { path: 'src/', is_folder: true }. A
  // path without a key in `folders` gets an answer with ok false, not a rejected call.
  act.mockReset().mockImplementation(async (_project, { action, payload }: GitAction) => {
    if (action === 'file_statuses') return { ok: true, result: { statuses: { 'a.md': 'modified' } } }
    const names = folders[payload?.path as string]
    if (!names) return { ok: false, error: 'path not there' }
    return { ok: true, result: { entries: names.map((path) => ({ path, is_folder: path.endsWith('/') })) } }
  })
  projectFilesList.mockReset()
  // listProjectFiles logs a main tree that can't be listed, and some tests make that happen on
  // purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  // A faked setTimeout or a stubbed desktopBridge would otherwise reach the next test, which may
  // count on real timers and on a plain browser.
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const onDesktop = () =>
  vi.stubGlobal('desktopBridge', { projectFilesSync: vi.fn(), projectFilesRead: vi.fn(), projectFilesList })

/**
 * The defaults describe the main tree of a provisioned git project in a browser, so a test names
 * just the fields it is about.
 */
const view = (fields: Partial<FilesInView> = {}): FilesInView => ({
  projectId: 'P',
  workspaceId: 'W',
  isGitProject: true,
  isDesktop: false,
  provisioningStatus: 'ready',
  localSyncStatus: 'idle',
  defaultBranch: 'main',
  sessionId: undefined,
  agentType: undefined,
  ...fields,
})

const shown = (files: ProjectFiles) => {
  const { tree, isLoading, loadError } = files.getState()
  return { names: tree.map(({ name }) => name), isLoading, loadError }
}
const names = ['src', 'a.md']

it('lists a repository folder by folder, and keeps the open ones when it looks again', async () => {
  const files = new ProjectFiles(() => {})
  await files.load(view())
  // Fetches src and then src/deep, the folders on the way to the file. Both count as loaded for
  // the silent load below.
  await files.reveal(view(), 'src/deep/c.ts')
  expect(asked()).toEqual(['list_directory ', 'list_directory src', 'list_directory src/deep'])
  // src/b.ts goes, src/new.ts comes and src/deep stays. reloadFolders fetches src at depth 1 and,
  // as src/deep is still in it, that one at depth 2, which keeps c.ts in view.
  folders.src = ['src/deep/', 'src/new.ts']
  await files.load(view(), { silent: true })
  expect(files.getState().tree[0]!.children).toMatchObject([
    { name: 'deep', children: [{ name: 'c.ts' }] },
    { name: 'new.ts' },
  ])
})

it('takes a folder of a file store of which no files are told for an empty one', async () => {
  vi.spyOn(projectsApi, 'getFiles').mockResolvedValue([{ name: 'drafts', type: 'folder' }])
  const files = new ProjectFiles(() => {})
  await files.load(view({ isGitProject: false }))
  expect(isFolderLoadedAt(files.getState().tree, 'drafts')).toBe(true)
})

it('keeps what is shown when a silent look fails, and tells why nothing could be shown at first', async () => {
  const files = new ProjectFiles(() => {})
  await files.load(view())
  act.mockRejectedValue(new Error('offline'))
  await files.load(view(), { silent: true })
  expect(shown(files)).toEqual({ names, isLoading: false, loadError: undefined })

  const empty = new ProjectFiles(() => {})
  // The silent load starts before the first one has an answer. There is nothing on the screen to
  // keep then, so the failure has to be told all the same.
  await Promise.all([empty.load(view()), empty.load(view(), { silent: true })])
  expect(shown(empty)).toEqual({ names: [], isLoading: false, loadError: 'offline' })
})

it('shows files again at once on coming back, and tells when they have gone', async () => {
  const first = new ProjectFiles(() => {})
  first.show('visit', view())
  await vi.waitFor(() => expect(shown(first).names).toEqual(names))
  first.stop()

  const second = new ProjectFiles(() => {})
  act.mockRejectedValue(new Error('repository is gone'))
  second.show('visit', view())
  // Nothing has been awaited since the second instance was made, so these names can't be from a
  // listing of its own: they were kept under the key 'visit' beyond the first instance.
  expect(shown(second)).toMatchObject({ names, isLoading: false })
  await vi.waitFor(() => expect(shown(second)).toMatchObject({ names: [], loadError: 'repository is gone' }))
})

it('shows what was asked for last, whichever answer comes first', async () => {
  const files = new ProjectFiles(() => {})
  const late = files.load(view())
  // A pending repository is answered with 'none' without asking the backend. The earlier load
  // still gets its names, which must not replace the later answer.
  await files.load(view({ isGitProject: true, provisioningStatus: 'pending' }))
  await late
  expect(shown(files).names).toEqual([])
})

it.each([
  ['cloud', 'git session not found', 12, WORKTREE_FILES_UNAVAILABLE_TEXT],
  ['cloud', 'disk is full', 1, 'disk is full'],
])(
  'looks for the worktree of a %s agent that answers “%s” %i times',
  async (agentType, error, times, text) => {
    // The waits between attempts run on this clock, and advancing it asynchronously lets each
    // failed attempt set the next wait. Twelve attempts have eleven waits, which must fit into 18
    // seconds. 'disk is full' doesn't say that something is not found, so lookUp gives up after
    // one attempt.
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    act.mockResolvedValue({ ok: false, error })
    const files = new ProjectFiles(() => {})
    const loading = files.load(view({ sessionId: 'S', agentType }))
    await vi.advanceTimersByTimeAsync(18_000)
    await loading
    expect([shown(files).loadError, act.mock.calls.length]).toEqual([text, times])
  },
)

it('lists the worktree of a local agent on its own computer alone', async () => {
  const local = view({ sessionId: 'S', agentType: 'local' })
  const files = new ProjectFiles(() => {})
  await files.load(local)
  expect(shown(files).loadError).toBe(DESKTOP_WORKTREE_NOTICE)

  // Three attempts with two waits fit into 1.2 seconds. A local agent's worktree is not looked for
  // at the backend afterwards, hence no git action in the whole test.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onDesktop()
  projectFilesList.mockResolvedValue({ success: false, error: 'worktree directory not found locally' })
  const loading = files.load({ ...local, isDesktop: true })
  await vi.advanceTimersByTimeAsync(1_200)
  await loading
  expect([shown(files).loadError, projectFilesList.mock.calls.length]).toEqual([WORKTREE_NOT_FOUND_TEXT, 3])
  expect(act).not.toHaveBeenCalled()
})

it('shows a file of the worktree that git has given up and the disk still has', async () => {
  onDesktop()
  const tree = [{ name: '.env', type: 'file' }]
  // Only 'new.md' is left once the deleted ones are filtered out, and it is added to the tree from
  // the disk. '.env' stays because the disk has it, and 'gone.md' is in neither.
  const statuses = { '.env': 'deleted', 'gone.md': 'deleted', 'new.md': 'added' }
  projectFilesList.mockResolvedValue({ success: true, tree, statuses })
  const files = new ProjectFiles(() => {})
  await files.load(view({ sessionId: 'S', agentType: 'local', isDesktop: true }))
  expect(shown(files).names).toEqual(['.env', 'new.md'])
})

it('takes the main tree from the copy on this computer once that is ready, and tells so', async () => {
  onDesktop()
  const tree = [{ name: 'here.md', type: 'file' }]
  projectFilesList.mockResolvedValue({ success: true, tree })
  const onLocalReady = vi.fn()
  const files = new ProjectFiles(onLocalReady)
  await files.load(view({ isDesktop: true }))
  // While the sync is 'idle' the backend is asked, though the bridge could answer. With 'ready'
  // the copy is listed, and its isLocalReady leads to the one call of onLocalReady.
  expect([shown(files).names, onLocalReady.mock.calls.length]).toEqual([names, 0])
  await files.load(view({ isDesktop: true, localSyncStatus: 'ready' }))
  expect([shown(files).names, onLocalReady.mock.calls.length]).toEqual([['here.md'], 1])
})
