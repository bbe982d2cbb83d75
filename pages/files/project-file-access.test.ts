/*
 * Checks where project files are read from and written to, with the desktop host and the backend
 * both mocked. Host answers carry base64 content or an error text, and for a worktree that text
 * decides whether the backend is asked next. The tests also cover waiting for files and worktrees
 * on a faked clock, loads shared between views, and drafts that follow a folder. The mocks are
 * shared, so beforeEach resets them and sets the usual answers again.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { projectsApi } from '@/core/endpoints/projects'
import { projectTextFileCache } from './file-contents'
import { discardDraftsWithin, moveProjectFileDrafts, projectFileDrafts } from './file-drafts'
import { isFileExpected, markFileExpected, useProjectFileRefreshStore } from './file-refresh'
import {
  loadProjectBlob,
  loadProjectTextFile,
  openProjectTextFile,
  readFileAtHead,
  readProjectTextFile,
  saveProjectFile,
  waitForSessionWorktree,
} from './project-file-access'

vi.mock('@/core/accounts/auth-state', async (original) => ({
  ...(await original<object>()),
  getPageAccessToken: () => Promise.resolve('token'),
}))

/**
 * btoa takes one byte per character, so a test can spell bytes as characters up to \xFF.
 */
const found = (text: string) => ({ success: true, contentBase64: btoa(text) })
const failed = (error: string) => ({ success: false, error })

const host = {
  projectFilesSync: vi.fn(),
  projectFilesRead: vi.fn(),
  projectFilesWrite: vi.fn(),
  projectFilesList: vi.fn(),
  gitSessionReadFileAtHead: vi.fn(),
}
const cloud = {
  action: vi.spyOn(projectsApi, 'projectGitAction'),
  text: vi.spyOn(projectsApi, 'getFileContent'),
  upload: vi.spyOn(projectsApi, 'uploadFiles'),
}

let projects = 0
/** Each test has a project of its own: what was synced is remembered. */
const file = (fields: object = {}) => ({
  workspaceId: 'W',
  projectId: `P${projects}`,
  filePath: '/docs/a.md',
  ...fields,
})

beforeEach(() => {
  projects++
  vi.stubGlobal('desktopBridge', host)
  // Resetting must come before the defaults below, as it drops answers along with calls.
  // projectFilesRead gets no default: a test that reads locally sets its own.
  for (const member of [...Object.values(host), ...Object.values(cloud)]) member.mockReset()
  host.projectFilesSync.mockResolvedValue({ success: true })
  host.projectFilesWrite.mockResolvedValue({ success: true, bytesWritten: 1 })
  cloud.text.mockResolvedValue('of the cloud')
  cloud.action.mockResolvedValue({ ok: true, result: { content: 'of the cloud', encoding: 'text' } })
  cloud.upload.mockResolvedValue(undefined)
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// For a main file, a failed local read leads on to the backend; for a worktree, only when the text
// says that the worktree wasn't found.
it.each([
  ['the copy here', {}, found('here'), 'here'],
  ['the cloud, for a main file that the copy lacks', {}, failed('file not found locally'), 'of the cloud'],
  ['the worktree here', { sessionId: ' S ' }, found('here'), 'here'],
  [
    'the cloud, for a worktree that is not here',
    { sessionId: 'S' },
    failed('worktree directory not found locally'),
    'of the cloud',
  ],
  ['the cloud alone, when asked to', { preferCloud: true }, found('here'), 'of the cloud'],
])('reads a file from %s', async (_where, fields, answer, text) => {
  host.projectFilesRead.mockResolvedValue(answer)
  expect(await readProjectTextFile(file(fields))).toBe(text)
})

it('asks nothing of the host when the cloud is preferred, and syncs no worktree', async () => {
  await readProjectTextFile(file({ preferCloud: true }))
  expect(host.projectFilesRead).not.toHaveBeenCalled()
  // No word of a worktree in this text: the worktree is there and lacks the file, so the error
  // stands and the backend isn't asked.
  host.projectFilesRead.mockResolvedValue(failed('file not found locally'))
  await expect(readProjectTextFile(file({ sessionId: 'S' }))).rejects.toThrow('file not found locally')
  expect(host.projectFilesSync).not.toHaveBeenCalled()
  expect(cloud.action).not.toHaveBeenCalled()
})

it('hands on every byte of a file, and a byte order mark with the text', async () => {
  const bytes = '\xEF\xBB\xBFa\x00\xFF'
  host.projectFilesRead.mockResolvedValue(found(bytes))
  const blob = await loadProjectBlob(file({ filePath: 'a.png' }))
  expect([blob.type, new Uint8Array(await blob.arrayBuffer())]).toEqual([
    'image/png',
    Uint8Array.from(bytes, (one) => one.charCodeAt(0)),
  ])
  expect(await readProjectTextFile(file())).toBe('\uFEFFa\0\uFFFD')
})

it('waits for a file that is about to be written, for half a minute', async () => {
  // Just these two are faked: the pauses between reads run on setTimeout, and the time window is
  // measured with Date.
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  host.projectFilesRead.mockImplementation(async () =>
    Date.now() - startedAt >= 3_000 ? found('written') : failed('file not found locally'),
  )
  let startedAt = Date.now()
  const worktreeFile = file({ sessionId: 'S' })
  markFileExpected(worktreeFile.projectId, worktreeFile.filePath, 'S')
  const text = loadProjectTextFile(worktreeFile)
  // Reads come at 0, 250, 750, 1,750 and 3,750 ms; the fifth is the first past the 3,000 ms at
  // which the file appears.
  await vi.advanceTimersByTimeAsync(3_750)
  expect(await text).toBe('written')
  expect(host.projectFilesRead).toHaveBeenCalledTimes(5)
  expect(isFileExpected(`${worktreeFile.projectId}::wt:S::docs/a.md`)).toBe(false)

  // Minus infinity is never 3,000 or more, so the file no longer appears.
  startedAt = Infinity
  const never = loadProjectTextFile({ ...worktreeFile, expectSoon: true })
  // The rejection is awaited alongside the clock, so it has a handler before it happens; the last
  // read comes at 29,750 ms.
  await Promise.all([expect(never).rejects.toThrow('not found'), vi.advanceTimersByTimeAsync(30_000)])
  // This text doesn't count as a missing file, so there is no second try although the file is
  // expected.
  host.projectFilesRead.mockReset().mockResolvedValue(failed('disk error'))
  await expect(loadProjectTextFile({ ...worktreeFile, expectSoon: true })).rejects.toThrow('disk error')
  expect(host.projectFilesRead).toHaveBeenCalledOnce()
})

it('loads a file once for all its views, and never keeps what it held before a change', async () => {
  vi.stubGlobal('desktopBridge', undefined)
  let answer = (_text: string) => {}
  // Each request puts its own resolver into answer, which lets the test reply to them out of
  // order.
  cloud.text.mockImplementation(() => new Promise((resolve) => (answer = resolve)))
  const views = [openProjectTextFile(file()), openProjectTextFile(file())]
  const { projectId } = file()
  useProjectFileRefreshStore.getState().invalidateFile(projectId, 'docs/a.md')
  const answerOld = answer
  const fresh = openProjectTextFile(file())
  await vi.waitFor(() => expect(cloud.text).toHaveBeenCalledTimes(2))
  answer('new')
  await fresh
  // The older reply comes last: its views still get it, but it must not replace the new text in
  // the cache.
  answerOld('old')
  expect(await Promise.all(views)).toEqual(['old', 'old'])
  expect(projectTextFileCache.get(`${projectId}::docs/a.md`)).toBe('new')
})

it('saves where the file belongs', async () => {
  const content = 'typed'
  await saveProjectFile({ ...file({ fileSystemType: 'git' }), content })
  expect(host.projectFilesWrite).toHaveBeenLastCalledWith(
    expect.objectContaining({ path: 'docs/a.md', content }),
  )
  expect([cloud.upload, cloud.action].map((call) => call.mock.calls.length)).toEqual([0, 0])

  // A regular main file is uploaded first, so a failed local write afterwards is only logged; for
  // a worktree the same failure rejects the save.
  host.projectFilesWrite.mockResolvedValue(failed('disk is full'))
  await saveProjectFile({ ...file(), content })
  const [, [uploaded], folder] = cloud.upload.mock.lastCall!
  expect([uploaded!.name, await uploaded!.text(), folder]).toEqual(['a.md', content, 'docs'])
  await expect(saveProjectFile({ ...file({ sessionId: 'S' }), content })).rejects.toThrow('disk is full')

  vi.stubGlobal('desktopBridge', undefined)
  await saveProjectFile({ ...file({ sessionId: 'S', fileSystemType: 'git' }), content })
  expect(cloud.action).toHaveBeenLastCalledWith(file().projectId, {
    action: 'write_file',
    session_id: 'S',
    payload: { path: 'docs/a.md', content, encoding: 'text' },
  })
  await expect(saveProjectFile({ ...file({ fileSystemType: 'git' }), content })).rejects.toThrow(
    'Saving git Main files requires the desktop app (local clone) or a session worktree',
  )
})

it('tells the text of the last commit, or that nobody can', async () => {
  const worktreeFile = file({ sessionId: 'S' })
  host.gitSessionReadFileAtHead.mockResolvedValue({ success: true, missing: true })
  expect(await readFileAtHead(worktreeFile)).toBe('')
  host.gitSessionReadFileAtHead.mockResolvedValue(failed('session worktree not found at /x'))
  expect(await readFileAtHead(worktreeFile)).toBe('of the cloud')
  cloud.action.mockRejectedValue(new Error('offline'))
  // The second file has no session, so it gives null without a request.
  expect([await readFileAtHead(worktreeFile), await readFileAtHead(file())]).toEqual([null, null])
})

it.each([
  [0, 1],
  [50, 12],
])('looks for a worktree at least once and at most twelve times (%i asked)', async (maxAttempts, probes) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  cloud.action.mockRejectedValue(new Error('git session not found'))
  const isReady = waitForSessionWorktree({ projectId: 'P', sessionId: 'S', maxAttempts })
  // Twelve probes have eleven pauses: 400, 800, 1,200 and 1,600 ms, then seven of 2,000, which
  // make 18,000 ms.
  await vi.advanceTimersByTimeAsync(18_000)
  expect([await isReady, cloud.action.mock.calls.length]).toEqual([false, probes])
})

it('takes drafts along with a folder that moves, and drops those of a deleted one', () => {
  for (const key of ['P::docs/a', 'P::docs2/a', 'P::wt:S::docs/a']) projectFileDrafts.set(key, key)
  // Neither docs2, which merely begins alike, nor the worktree's docs belongs to the main tree's
  // docs folder.
  moveProjectFileDrafts('P', 'docs', 'old/docs')
  expect([...projectFileDrafts.keys()].sort()).toEqual(['P::docs2/a', 'P::old/docs/a', 'P::wt:S::docs/a'])
  discardDraftsWithin('P', 'docs', 'S')
  expect([...projectFileDrafts.keys()].sort()).toEqual(['P::docs2/a', 'P::old/docs/a'])
})
