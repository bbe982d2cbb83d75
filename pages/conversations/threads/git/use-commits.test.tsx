// @vitest-environment happy-dom
import { act } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { GitSession } from '@/core/records'
import { playBackend, showPage } from '@/workspace/testing'
import { useCommits } from './use-commits'

const target = { workspaceId: 'W', projectId: 'P', sessionId: 'S', isLocal: true, defaultBranch: 'main' }
const session = { session_id: 'S', status: 'active', branch_name: 'fix' } satisfies GitSession

it('tells the backend of a branch that this computer has pushed, so that a pull request can follow', async () => {
  const { written } = playBackend()
  const gitSessionPushBranch = vi.fn(async () => ({ success: true }))
  vi.stubGlobal('desktopBridge', { gitSessionPushBranch })
  const onError = vi.fn()
  const commits = showPage(() =>
    useCommits({ target, session, dirtyCount: 0, refresh: async () => {}, refreshFiles: () => {}, onError }),
  )
  await act(() => commits.value().push())
  expect(gitSessionPushBranch).toHaveBeenCalledWith(expect.objectContaining({ branchName: 'fix' }))
  expect(written()).toEqual([
    'POST /projects/P/git/sessions/S/commit-push {"branch_pushed":true,"head_branch":"fix"}',
  ])
  expect(onError).toHaveBeenLastCalledWith(null)
})

it('pushes what was committed before when only the push has failed', async () => {
  const gitAction = 'POST /projects/P/git/action'
  const isOk = [true, false, true]
  const answer = () => (isOk.shift() ? { ok: true } : { ok: false, error: 'The remote is away' })
  const commit = `${gitAction} {"action":"commit","session_id":"S","payload":{"message":"Fix it"}}`
  const push = `${gitAction} {"action":"push","session_id":"S"}`
  const { written } = playBackend({ [gitAction]: answer })
  let dirtyCount = 2
  const commits = showPage(() =>
    useCommits({
      target: { ...target, isLocal: false },
      session,
      dirtyCount,
      refresh: async () => {
        dirtyCount = 0
      },
      refreshFiles: () => {},
      onError: () => {},
    }),
  )
  act(() => commits.value().setMode('commitAndPush'))
  await act(() => commits.value().confirm('Fix it'))
  expect(commits.value()).toMatchObject({ failure: 'The remote is away', mode: 'commitAndPush' })
  await act(() => commits.value().confirm('Fix it'))
  expect(written()).toEqual([commit, push, push])
  expect(commits.value()).toMatchObject({ failure: null, mode: null })
})
