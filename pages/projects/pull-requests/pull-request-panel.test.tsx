// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { projectsApi } from '@/core/endpoints/projects'
import { queryClient } from '@/core/query/query-cache'
import type { GitSession } from '@/core/records'
import { Toaster } from '@/ui/toaster'
import { showPage } from '@/workspace/testing'
import { PullRequestPanel } from './pull-request-panel'

/**
 * The pull request itself fails to load in these tests, so the merged state, and with it the sync
 * button, comes from `pr_state` here.
 */
const session: GitSession = { session_id: 'S', status: 'pr_open', branch_name: 'b', pr_state: 'merged' }
const onClose = vi.fn()
const merge = vi.spyOn(projectsApi, 'mergeSessionLocal')
const commits = vi.spyOn(projectsApi, 'getSessionPRCommits')

beforeEach(() => {
  // The client is shared by the tests, and the same project and session ids would bring back an
  // earlier test's answer.
  queryClient.removeQueries()
  onClose.mockReset()
  vi.spyOn(projectsApi, 'getGitSession').mockResolvedValue(session)
  vi.spyOn(projectsApi, 'getSessionPR').mockRejectedValue(new Error('Gone'))
  // One file more than the panel unfolds at the start, and the first one without a patch, so that
  // both limits can be seen in one count.
  vi.spyOn(projectsApi, 'getSessionPRFiles').mockResolvedValue({
    files: Array.from({ length: 6 }, (_, place) => ({
      filename: `${place}.ts`,
      status: 'modified',
      additions: 1,
      deletions: 0,
      patch: place === 0 ? null : '@@ -1 +1 @@\n+new',
    })),
  })
  // Set again each time, because the last test makes it reject.
  commits.mockResolvedValue({ commits: [] })
})
afterEach(cleanup)

const open = () =>
  showPage(() => null, { screen: <PullRequestPanel projectId="P" sessionId="S" onClose={onClose} /> })

/**
 * The answer is in place before the click, and the button has to be awaited because it appears
 * only after loading.
 */
const syncWith = async (answer: Awaited<ReturnType<typeof projectsApi.mergeSessionLocal>>) => {
  merge.mockResolvedValue(answer)
  open()
  fireEvent.click(await screen.findByRole('button', { name: 'Sync after merge' }))
}

it('closes when the project is up to date', async () => {
  await syncWith({ status: 'merged' })
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  expect(merge).toHaveBeenLastCalledWith('P', 'S', { sync_from_remote_after: true })
})

it.each([
  ['Both changed a.md', 'Both changed a.md'],
  [null, 'Sync after merge failed'],
])('stays open on a conflict that says %j', async (error, message) => {
  // A conflict arrives as a resolved answer, so the panel has to turn it into a failure itself.
  // Without a reason, its own general message is expected.
  await syncWith({ status: 'conflict', error })
  await screen.findByText(message)
  expect(onClose).not.toHaveBeenCalled()
})

it('tells those who have gone elsewhere that the project is not up to date', async () => {
  // Keeps hold of the promise's `reject`, so the request can fail at a moment the test chooses.
  let refuse = (_failure: Error) => {}
  merge.mockReturnValue(new Promise((_resolve, reject) => (refuse = reject)))
  const { unmount } = open()
  fireEvent.click(await screen.findByRole('button', { name: 'Sync after merge' }))
  // The panel goes before the request fails, so the message can only reach the user through the
  // toaster.
  unmount()
  showPage(() => null, { screen: <Toaster /> })
  refuse(new Error('No connection'))
  const told = await screen.findByText('Sync after merge failed')
  expect(told.closest('li')!.textContent).toContain('No connection')
})

it('shows each part that could be loaded, and unfolds the first files', async () => {
  commits.mockRejectedValue(new Error('Rate limit'))
  open()
  await screen.findByText('Couldn’t load commits: Rate limit')
  const tab = screen.getByRole('tab', { name: 'File changes (6)' })
  fireEvent.mouseDown(tab)
  // Five of the six files are unfolded, and the first of those has no patch to draw: 5 − 1 = 4.
  await vi.waitFor(() => expect(screen.getAllByRole('region', { name: 'File diff' })).toHaveLength(4))
  screen.getByText('No patch available (binary or too large).')
})
