/*
 * Puts a spy in place of the one API method that the git actions send through, then checks both
 * directions: which request a call builds, and what it makes of the answer. Each test sets the
 * answer before it acts, and the spy is taken off afterwards, so neither answers nor recorded
 * calls leak into the next test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { projectsApi } from '@/core/endpoints/projects'
import {
  createSessionFolder,
  getSessionDirtyDiff,
  getSessionFileStatuses,
  listMainDirectory,
  listSessionDirectory,
  moveSessionPath,
  readSessionFile,
  restoreSessionPath,
} from './git-actions'

afterEach(() => vi.restoreAllMocks())

const session = { projectId: 'P', sessionId: 'S' }
/**
 * The cast lets a test give answers that lack fields, such as one without a result.
 */
const answering = (answer: object) =>
  vi.spyOn(projectsApi, 'projectGitAction').mockResolvedValue(answer as { ok: boolean })

it.each([
  ['a blank revision', () => readSessionFile({ ...session, path: 'a', revision: ' ' }), { path: 'a' }],
  [
    'a revision',
    () => readSessionFile({ ...session, path: 'a', revision: 'HEAD' }),
    { path: 'a', revision: 'HEAD' },
  ],
  [
    'slashes around a folder',
    () => createSessionFolder({ ...session, path: ' /docs/new/ ' }),
    { path: 'docs/new' },
  ],
  ['the root', () => listSessionDirectory(session), { path: '' }],
])('sends the paths that the backend reads: %s', async (_what, act, payload) => {
  const sent = answering({ ok: true, result: {} })
  await act()
  expect(sent.mock.calls[0]).toEqual(['P', expect.objectContaining({ session_id: 'S', payload })])
})

it('reads an answer without a result as nothing there', async () => {
  answering({ ok: true })
  expect(await listSessionDirectory(session)).toEqual([])
  expect(await getSessionFileStatuses(session)).toEqual({})
  expect(await getSessionDirtyDiff(session)).toMatchObject({ diff_patch: '', changed_files_count: 0 })
  // A listing can fall back to empty, but a file without a result must fail, or it would look like
  // an empty file.
  await expect(readSessionFile({ ...session, path: 'a' })).rejects.toThrow('Empty file response')
})

it('reads a file without content as an empty one', async () => {
  answering({ ok: true, result: { encoding: 'base64' } })
  expect(await readSessionFile({ ...session, path: 'a' })).toEqual({ content: '', encoding: 'base64' })
})

it('says what failed when the backend does not', async () => {
  // An empty error counts as none, so the action's own words are used. They show the paths as they
  // are sent, so "/dir/a.txt" appears without its leading slash.
  answering({ ok: false, error: '' })
  await expect(moveSessionPath({ ...session, from: 'a.txt', to: '/dir/a.txt' })).rejects.toThrow(
    'Failed to move a.txt → dir/a.txt',
  )
  answering({ ok: false, error: 'Branch is gone' })
  await expect(listMainDirectory({ projectId: 'P' })).rejects.toThrow('Branch is gone')
})

it('asks nothing of the backend for a request that names too little', async () => {
  // One spy serves all the calls below, so the last check covers them together: each must be
  // refused before anything is sent.
  const sent = answering({ ok: true })
  await expect(createSessionFolder({ ...session, path: '//' })).rejects.toThrow('path is required')
  await expect(restoreSessionPath({ ...session, path: ' ' })).rejects.toThrow('path is required')
  await expect(moveSessionPath({ ...session, from: '/', to: 'a' })).rejects.toThrow(
    'from and to are required',
  )
  await expect(listSessionDirectory({ projectId: 'P', sessionId: '' })).rejects.toThrow(
    'Project and session are required',
  )
  await expect(listMainDirectory({ projectId: '' })).rejects.toThrow('Project is required')
  expect(sent).not.toHaveBeenCalled()
})
