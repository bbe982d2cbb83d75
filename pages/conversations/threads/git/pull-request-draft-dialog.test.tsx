// @vitest-environment happy-dom
import { fireEvent, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { projectsApi } from '@/core/endpoints/projects'
import { showPage } from '@/workspace/testing'
import { PullRequestDraftDialog } from './pull-request-draft-dialog'

/**
 * With `isLocal` false, `worktreeHost` gives no host, so the mocks of `projectsApi` are enough.
 */
const target = { workspaceId: 'W', projectId: 'P', sessionId: 'S', isLocal: false, defaultBranch: 'main' }

it('stays open until the pull request is there, so that no failure is missed', async () => {
  vi.spyOn(projectsApi, 'getGitSession').mockResolvedValue({
    session_id: 'S',
    status: 'active',
    branch_name: 'fix',
  })
  vi.spyOn(projectsApi, 'draftSessionPR').mockResolvedValue({ title: 'Fix' })
  // Receives the promise's `reject`, so the test decides when the request fails. Until then the
  // request is pending and the dialog is sending.
  let refuse = (_failure: Error) => {}
  vi.spyOn(projectsApi, 'createSessionPR').mockReturnValue(new Promise((_, reject) => (refuse = reject)))
  const onClose = vi.fn()
  showPage(() => null, {
    screen: (
      <PullRequestDraftDialog
        target={target}
        onClose={onClose}
        onDiscarded={() => {}}
        onPrCreated={() => {}}
        onCreateAgentOnWorktree={() => {}}
      />
    ),
  })
  // The drafted title in its field shows that loading is over. Before that, "Create PR" is
  // disabled and a click would do nothing.
  await screen.findByDisplayValue('Fix')
  fireEvent.click(screen.getByRole('button', { name: 'Create PR' }))
  // Tries both ways out, Escape and Cancel, while the request is pending.
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect(onClose).not.toHaveBeenCalled()
  refuse(new Error('Forbidden'))
  // "Forbidden" appears in the words of `describePrError`. Once it is shown, nothing is being sent
  // any more, and Escape closes the dialog.
  await screen.findByText(/Push denied/)
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  expect(onClose).toHaveBeenCalledOnce()
})
