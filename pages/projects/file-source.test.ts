/*
 * Checks the decisions about project files as tables of plain state objects and expected answers.
 * The functions depend on their arguments alone, so no store, server or rendering is set up. Rows
 * name just the fields that matter and leave out the rest, which also tests how absent flags are
 * read.
 */
import { describe, expect, test } from 'vitest'
import {
  canModifyProjectFiles,
  projectFileSource,
  showLocalSyncStatus,
  showWorktreeFilesEmpty,
  showFilesError,
  showWorktreeFilesLoading,
  worktreeLookupAttempts,
} from './file-source'
import { isProjectReady } from '@/core/project-readiness'

// With an undefined status the && below leaves git_binding undefined as well, so the first row is
// a git project without a binding, and it counts as ready. The last row shows that a failed
// binding doesn't hold back a project of another type.
test.each([
  ['git', undefined, true],
  ['git', 'ready', true],
  ['git', 'pending', false],
  ['git', 'failed', false],
  ['regular', 'failed', true],
] as const)('a %s project that is %s is ready: %s', (file_system_type, provisioning_status, ready) =>
  expect(
    isProjectReady({ file_system_type, git_binding: provisioning_status && { provisioning_status } }),
  ).toBe(ready),
)

const git = { isGitProject: true, provisioningStatus: 'ready' }
// A copy that still syncs leaves the cloud as the source, and a ready copy counts on the desktop
// only. The last two rows end at 'none' before the local copy is looked at.
test.each([
  [{ ...git, isDesktop: true, localSyncStatus: 'syncing' as const }, 'cloud'],
  [{ ...git, isDesktop: true, localSyncStatus: 'ready' as const }, 'local'],
  [{ ...git, isDesktop: false, localSyncStatus: 'ready' as const }, 'cloud'],
  [{ ...git, provisioningStatus: 'pending' }, 'none'],
  [{ isGitProject: false, isDesktop: true, localSyncStatus: 'ready' as const }, 'none'],
])('the files of %j come from: %s', (project, source) => expect(projectFileSource(project)).toBe(source))

test('the state of the local copy gives way to files only where it is told to', () => {
  const copy = { isDesktopGit: true, localSyncStatus: 'syncing' as const }
  // Only an explicit fileTreeEmpty of false counts as having files, so the first case, which
  // leaves it out, still shows the state. The third has files but no requireEmptyTree, so they
  // don't replace it.
  expect([
    showLocalSyncStatus({ ...copy, requireEmptyTree: true }),
    showLocalSyncStatus({ ...copy, requireEmptyTree: true, fileTreeEmpty: false }),
    showLocalSyncStatus({ ...copy, fileTreeEmpty: false }),
    showLocalSyncStatus({ ...copy, isCloudWorktree: true }),
  ]).toEqual([true, false, true, false])
})

// A load error takes the place of the files only if the tree is known to be empty; the fourth row
// leaves that out and keeps the files in view. An upload under way also keeps an empty tree from
// being called empty.
test.each([
  [{ isLoadingFiles: true, fileTreeEmpty: true }, 'loading'],
  [{ fileTreeEmpty: true }, 'empty'],
  [{ fileTreeEmpty: true, hasLoadError: true }, 'error'],
  [{ hasLoadError: true }, 'files'],
  [{ fileTreeEmpty: true, hasPendingUploads: true }, 'files'],
  [{ isLoadingFiles: true }, 'files'],
])('a worktree %j shows: %s', (state, shown) => {
  const view = { ...state, viewingWorktree: true }
  const states = {
    loading: showWorktreeFilesLoading(view),
    empty: showWorktreeFilesEmpty(view),
    error: showFilesError(view),
  }
  // Gathers the names of the views that would show, so a row also fails when two of them show at
  // once.
  expect(Object.entries(states).flatMap(([name, shows]) => (shows ? [name] : []))).toEqual(
    shown === 'files' ? [] : [shown],
  )
})

// canListLocal matters for local agents alone. An unknown agent type is looked for as often as a
// cloud one.
test.each([
  ['local', false, 1],
  ['local', true, 3],
  ['cloud', true, 12],
  [undefined, false, 12],
])(
  'the worktree of an agent %s, listable here %s, is looked for %d times',
  (agentType, canListLocal, times) => expect(worktreeLookupAttempts({ agentType, canListLocal })).toBe(times),
)

describe('files can be changed', () => {
  // The row's state is spread behind the project id 'p', so the row with null replaces it. The
  // local agent's row leaves out isCloudWorktree, which then defaults to false.
  test.each([
    ['in a plain project', {}, true],
    ['not without a project', { projectId: null }, false],
    ['not during an upload', { isUploading: true }, false],
    ['not in the main tree of a git project', { isGitProject: true }, false],
    [
      'in the worktree of a cloud agent',
      { isGitProject: true, viewingWorktree: true, isCloudWorktree: true },
      true,
    ],
    ['not in the worktree of a local agent', { isGitProject: true, viewingWorktree: true }, false],
    ['not while the repository is cloned', { gitProvisioningPending: true }, false],
    ['not before the local copy is there', { localSyncBlocked: true }, false],
  ])('%s', (_case, state, allowed) =>
    expect(canModifyProjectFiles({ projectId: 'p', ...state })).toBe(allowed),
  )
})
