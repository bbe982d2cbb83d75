// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { projectsApi } from '@/core/endpoints/projects'
import { activeThreads } from '@/workspace/lists/project-threads'
import { showPage, thread } from '@/workspace/testing'
import { WorktreePullRequest } from './worktree-pull-request'

/**
 * No `sessionId`, as on the page of a new agent. The kind of worktree must then come from the
 * thread list.
 */
const page = { workspaceId: 'W', projectId: 'P', defaultBranch: 'main' }

// `WorktreePullRequest` looks up here whether a session that isn't the page's own is local.
beforeEach(() => {
  activeThreads.change('P', () => [
    thread('here', { session_id: 'L', agent_type: 'local' }),
    thread('there', { session_id: 'C', agent_type: 'cloud' }),
  ])
})
// The thread list and the panel store outlive a rendered page, so they are emptied for the next
// case.
afterEach(() => {
  cleanup()
  activeThreads.keepOnly([])
  useMergePanelStore.getState().reset()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

// The last column holds the expected drafts as [by the desktop, by the backend]. In the second row
// the page's own thread is local, which must not rub off on session 'C'.
it.each([
  ['of this computer, beside a new agent', 'L', page, [1, 0]],
  [
    'of the backend, beside a thread of this computer',
    'C',
    { ...page, sessionId: 'L', isLocal: true },
    [0, 1],
  ],
])('drafts the pull request of a worktree %s', async (_which, sessionId, target, drafts) => {
  // With no `changed_files_count` the draft ends before the backend is asked, hence [1, 0].
  const draftHere = vi.fn().mockResolvedValue({ success: true, title: 'L' })
  vi.stubGlobal('desktopBridge', { gitSessionDraftPR: draftHere })
  vi.spyOn(projectsApi, 'getGitSession').mockResolvedValue({
    session_id: sessionId,
    status: 'active',
    branch_name: 'fix',
  })
  const draftThere = vi.spyOn(projectsApi, 'draftSessionPR').mockResolvedValue({ title: 'C' })
  useMergePanelStore.getState().openMergeDialog('P', sessionId)
  showPage(() => null, { screen: <WorktreePullRequest target={target} /> })
  // Each side's title equals the session id it should serve, so finding it shows that the right
  // draft arrived.
  await screen.findByDisplayValue(sessionId)
  expect([draftHere.mock.calls.length, draftThere.mock.calls.length]).toEqual(drafts)
})
