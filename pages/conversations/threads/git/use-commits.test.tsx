// @vitest-environment happy-dom
import { act, cleanup, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { GitSession } from '@/core/records'
import { Toaster } from '@/ui/toaster'
import { playBackend, showPage } from '@/workspace/testing'
import { useCommits } from './use-commits'

afterEach(cleanup)

const target = { workspaceId: 'W', projectId: 'P', sessionId: 'S', isLocal: true, defaultBranch: 'main' }
/**
 * The branch name matters: without one, `push` would go through the backend and not the desktop
 * bridge.
 */
const session = { session_id: 'S', status: 'active', branch_name: 'fix' } satisfies GitSession
const git = { session, dirtyCount: 0, refresh: async () => {} }

it('tells the backend of a branch that this computer has pushed, so that a pull request can follow', async () => {
  const { written } = playBackend()
  const gitSessionPushBranch = vi.fn(async () => ({ success: true }))
  vi.stubGlobal('desktopBridge', { gitSessionPushBranch })
  const onError = vi.fn()
  const commits = showPage(() => useCommits({ target, git, onError }))
  await act(() => commits.value().push())
  expect(gitSessionPushBranch).toHaveBeenCalledWith(expect.objectContaining({ branchName: 'fix' }))
  // The whole list is compared: the push itself goes over the bridge, and the word of it is the
  // only write that the backend gets.
  expect(written()).toEqual([
    'POST /projects/P/git/sessions/S/commit-push {"branch_pushed":true,"head_branch":"fix"}',
  ])
  // Each run starts by clearing the error, so a last call with null means that no failure
  // followed.
  expect(onError).toHaveBeenLastCalledWith(null)
})

it('pushes what was committed before when only the push has failed', async () => {
  const gitAction = 'POST /projects/P/git/action'
  // Taken one by one: the commit succeeds, the first push is refused, the second goes through.
  const isOk = [true, false, true]
  const answer = () => (isOk.shift() ? { ok: true } : { ok: false, error: 'The remote is away' })
  const commit = `${gitAction} {"action":"commit","session_id":"S","payload":{"message":"Fix it"}}`
  const push = `${gitAction} {"action":"push","session_id":"S"}`
  const { written } = playBackend({ [gitAction]: answer })
  // Set to 0 by `refresh`, as a real look would find after the commit. The second `confirm` then
  // sees no dirty files and skips the commit.
  let dirtyCount = 2
  const commits = showPage(() =>
    useCommits({
      target: { ...target, isLocal: false },
      git: {
        ...git,
        dirtyCount,
        refresh: async () => {
          dirtyCount = 0
        },
      },
      onError: () => {},
    }),
  )
  // In an `act` of its own, since `confirm` reads the `mode` of the render that it came from.
  act(() => commits.value().setMode('commitAndPush'))
  await act(() => commits.value().confirm('Fix it'))
  // A failure leaves the dialog open, so the user can confirm again.
  expect(commits.value()).toMatchObject({ failure: 'The remote is away', mode: 'commitAndPush' })
  await act(() => commits.value().confirm('Fix it'))
  // One commit and two pushes: the retry doesn't commit a second time.
  expect(written()).toEqual([commit, push, push])
  expect(commits.value()).toMatchObject({ failure: undefined, mode: null })
})

it('tells those who have gone elsewhere that their push was refused', async () => {
  playBackend()
  // Replaced by the promise's own `resolve` once the push starts, which lets the test choose when
  // the answer comes.
  let refuse = (_answer: object) => {}
  const gitSessionPushBranch = () => new Promise((resolve) => (refuse = resolve))
  vi.stubGlobal('desktopBridge', { gitSessionPushBranch })
  const { value, unmount } = showPage(() => useCommits({ target, git, onError: () => {} }))
  // The promise is wrapped in an array because an async function would otherwise wait for it, and
  // `act` would hang on a push that isn't answered yet.
  const pushing = await act(async () => [value().push()])
  // The page must be gone before the refusal arrives; the failure then has to show in the toaster
  // of another page.
  unmount()
  showPage(() => null, { screen: <Toaster /> })
  refuse({ success: false, error: 'The branch is protected' })
  await Promise.all(pushing)
  const told = await screen.findByText('Push failed')
  expect(told.closest('li')!.textContent).toContain('The branch is protected')
})
