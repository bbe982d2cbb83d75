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
    useCommits({ target, session, refresh: async () => {}, refreshFiles: () => {}, onError }),
  )
  await act(() => commits.value().push())
  expect(gitSessionPushBranch).toHaveBeenCalledWith(expect.objectContaining({ branchName: 'fix' }))
  expect(written()).toEqual([
    'POST /projects/P/git/sessions/S/commit-push {"branch_pushed":true,"head_branch":"fix"}',
  ])
  expect(onError).toHaveBeenLastCalledWith(null)
})
