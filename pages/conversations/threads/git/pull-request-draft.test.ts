// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { projectsApi } from '@/core/endpoints/projects'
import type { GitSession } from '@/core/records'
import { playBackend } from '@/workspace/testing'
import { draftCommitMessage } from './changed-files'
import { aheadBase, type GitSessionTarget } from './git-session-target'
import { createPullRequest, describePrError, draftPullRequest } from './pull-request-draft'

// Both calls are needed: restoring the mocks brings back the spied methods of `projectsApi`, but
// stubbed globals such as `desktopBridge` have to be removed separately.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * `isLocal` makes `worktreeHost` look for a desktop bridge, which the tests stub. Those that need
 * the backend's way override it with false.
 */
const target: GitSessionTarget = {
  workspaceId: 'W',
  projectId: 'P',
  sessionId: 'S',
  isLocal: true,
  defaultBranch: 'main',
}
/**
 * The cast allows a record with just the fields these tests rely on; single tests spread it and
 * add more.
 */
const session = { session_id: 'S', status: 'active', branch_name: 'orvel/a' } as GitSession

// The rows cover a refused push, another push failure, a failure without a push, and a message
// that is passed on unchanged.
it.each([
  ['Push refused: 403', 'Push denied (403). Check GitHub App permissions for this repository.'],
  ['push timed out', 'Push failed: push timed out'],
  ['Could not prepare', 'Could not create pull request: Could not prepare'],
  ['No connection', 'No connection'],
])('“%s” is told as “%s”', (message, told) => expect(describePrError(message)).toBe(told))

// The host reports no changed files and no commits, so its template must do. The title loses its
// outer spaces, the branch comes from the session because the host names none, and the warning
// says why there is so little.
it('drafts nothing at the backend for a worktree without commits', async () => {
  vi.stubGlobal('desktopBridge', {
    gitSessionDraftPR: async () => ({
      success: true,
      title: ' Template ',
      body: 'b',
      changed_files_count: 0,
    }),
  })
  const ask = vi.spyOn(projectsApi, 'draftSessionPR')
  expect(await draftPullRequest(target, session)).toMatchObject({
    title: 'Template',
    headBranch: 'orvel/a',
    warning: expect.stringContaining('No commits ahead'),
  })
  expect(ask).not.toHaveBeenCalled()
})

// Each expected value shows which source wins. The backend's 4 commits beat the host's 3, while
// the 2 files and branch "b" come from the host because the backend omits them. An empty title
// counts as left out and becomes one made from the session's id.
it('fills what the backend leaves out with what this computer knows', async () => {
  vi.stubGlobal('desktopBridge', {
    gitSessionDraftPR: async () => ({
      success: true,
      changed_files_count: 2,
      commits_ahead: 3,
      head_branch: 'b',
    }),
  })
  vi.spyOn(projectsApi, 'draftSessionPR').mockResolvedValue({ title: '', used_llm: true, commits_ahead: 4 })
  expect(await draftPullRequest(target, session)).toMatchObject({
    title: 'Agent session: S',
    commitsAhead: 4,
    changedFilesCount: 2,
    headBranch: 'b',
    isByAI: true,
  })
})

it('asks to merge the session’s own branch where the worktree stands on none', async () => {
  // Git reports "HEAD" in place of a branch name when none is checked out. Both sources give it
  // here, so only the session's record can supply a real branch.
  const answer = { changed_files_count: 1, head_branch: 'HEAD' }
  vi.stubGlobal('desktopBridge', { gitSessionDraftPR: async () => ({ success: true, ...answer }) })
  vi.spyOn(projectsApi, 'draftSessionPR').mockResolvedValue(answer)
  expect(await draftPullRequest(target, session)).toMatchObject({ headBranch: 'orvel/a' })
})

const draft = {
  title: 'Fix',
  body: '',
  commitsAhead: 1,
  changedFilesCount: 1,
  headBranch: 'fix',
  headCommitSha: 'abc',
  isByAI: false,
  warning: null,
}

// Each entry is both the ending of the test's name and the switch for the storage: the empty one
// leaves it alone, the other one is truthy and stubs it.
it.each(['', ', also where the page’s storage is full'])(
  'tells the backend of the branch that is pushed when it refuses the pull request%s',
  async (isFull) => {
    // The push on this computer succeeds and only the request for the pull request is refused, so
    // the branch is out although the call fails.
    vi.stubGlobal('desktopBridge', { gitSessionPushBranch: async () => ({ success: true }) })
    const { written } = playBackend({
      'POST /projects/P/git/action': { ok: false, error: 'Not now' },
      'GET /projects/P/git/sessions/S': { ...session },
    })
    // The stub can read but has no `setItem`, so an attempt to store something throws. `getItem`
    // is bound because it needs the real storage as its `this`.
    if (isFull) vi.stubGlobal('localStorage', { getItem: localStorage.getItem.bind(localStorage) })
    // The rejection is awaited first, so that the requests are all written down when the last one
    // is compared. The refusal must reach the caller and still be followed by the note about the
    // pushed branch.
    await expect(createPullRequest(target, draft)).rejects.toThrow('Not now')
    expect(written().at(-1)).toBe(
      'POST /projects/P/git/sessions/S/commit-push {"branch_pushed":true,"head_branch":"fix"}',
    )
  },
)

// The request is refused, but the session read from the backend has pull request 4 open. That
// counts as success, so the call resolves instead of reporting a failure.
it('takes the pull request for made whose answer got lost', async () => {
  playBackend({
    'POST /projects/P/git/action': { ok: false, error: 'There is a pull request already.' },
    'GET /projects/P/git/sessions/S': { ...session, status: 'pr_open', pr_number: 4 },
  })
  await expect(createPullRequest({ ...target, isLocal: false }, draft)).resolves.toBeUndefined()
})

it('counts what came after an ended pull request from where it began', () => {
  // A merged pull request without an open one makes the base commit "abc" the starting point. With
  // an open one, the same record counts from the default branch.
  const ended = { ...session, base_commit_sha: 'abc', pr_state: 'merged' } as const
  expect(aheadBase(ended, 'main')).toBe('abc')
  expect(aheadBase({ ...ended, pr_state: 'open', pr_number: 1 }, 'main')).toBe('main')
})

it('asks for no commit message when nothing is known of the changes', async () => {
  // This answer carries neither names nor a patch, so the details stay blank for both counts.
  vi.spyOn(projectsApi, 'projectGitAction').mockResolvedValue({ ok: true })
  const draft = (dirtyCount: number) =>
    draftCommitMessage({ ...target, isLocal: false }, { branchName: 'b', dirtyCount })
  // Only the count differs between the two calls: 0 means there is nothing to describe, 2 means
  // that known changes couldn't be read.
  await expect(draft(0)).rejects.toThrow('No uncommitted changes to draft from.')
  await expect(draft(2)).rejects.toThrow('Could not load change details')
})
