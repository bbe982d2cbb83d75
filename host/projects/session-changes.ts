/** The uncommitted work of a worktree: what changed, how much, and the beginning of the patch. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { GitDirtyDiff, GitSessionRef } from '../bridge'
import { cutText } from '../cut-text'
import { git, GitFailure } from './git'
import { checkedOutBranch, inWorktree, sessionWorktreePath } from './session-worktree'

const COMMIT_DRAFT_DIFF_MAX_CHARS = 10_000
/** Their names alone fill that. */
const MOST_NEW_FILES = 100
const TRUNCATED = '\n…(truncated)'

export const dirtyDiffLocalGitSession = (options: GitSessionRef) =>
  collectDirtyDiffFromWorktree(sessionWorktreePath(options))

const collectDirtyDiffFromWorktree = (path: string) =>
  inWorktree(path, async (worktree): Promise<GitDirtyDiff> => {
    const [untracked, tracked] = [newFiles(worktree), changesSince(worktree, 'HEAD', '--patch')]
    const [{ names, stat }, added, diff_patch, head_branch] = await Promise.all([
      tracked,
      untracked,
      collectDirtyDiffPatch(worktree, tracked, untracked),
      checkedOutBranch(worktree),
    ])
    const lines = [...names, ...added.map((name) => `A\t${name}`)]
    const count = added.length
    const untrackedStat = count > 0 ? `${count} untracked file${count === 1 ? '' : 's'}` : ''
    return {
      name_status: lines.join('\n'),
      diff_stat: [stat.trim(), untrackedStat].filter(Boolean).join('\n'),
      diff_patch,
      head_branch,
      changed_files_count: lines.length,
    }
  })

async function newFiles(worktree: string): Promise<string[]> {
  const others = await git(worktree, ['ls-files', '--others', '--exclude-standard', '-z']).catch(() => '')
  return others.split('\0').filter(Boolean)
}

/**
 * What changes is told one entry a line: letter, tab, path. In one run: for each, git would look at every file of the
 * worktree again. Fails when git can't compare: that is not the same as no changes.
 */
export async function changesSince(
  worktree: string,
  revision: string,
  ...more: '--patch'[]
): Promise<{ names: string[]; stat: string; patch: string }> {
  const diff = await gitAllowDiff(worktree, ['--raw', '-z', '--stat', ...more, revision, '--'])
  const fields = diff.split('\0')
  const names: string[] = []
  // Two modes, two objects and the letter; then the path, or both paths of a file that has moved.
  let at = 0
  while (fields[at]?.startsWith(':')) {
    const letter = fields[at]!.split(' ').at(-1)!
    const end = at + (/^[RC]/.test(letter) ? 3 : 2)
    names.push([letter, ...fields.slice(at + 1, end)].join('\t'))
    at = end
  }
  const [stat = '', ...patch] = fields.slice(at)
  return { names, stat, patch: patch.join('\0') }
}

/** That of new files is written while git still looks at all others. */
async function collectDirtyDiffPatch(
  worktree: string,
  tracked: Promise<{ patch: string }>,
  untracked: Promise<readonly string[]>,
): Promise<string> {
  const patches = await Promise.all([
    tracked.then(({ patch }) => patch.trim()),
    untracked.then((names) => patchOfNewFiles(worktree, names)),
  ])
  return truncateCommitDraftPatch(patches.filter(Boolean).join('\n').trimEnd())
}

/** Git writes the patch of new files from an index that holds nothing else. */
async function patchOfNewFiles(worktree: string, names: readonly string[]): Promise<string> {
  // A repository among them has no patch.
  const files = names.filter((name) => !name.endsWith('/')).slice(0, MOST_NEW_FILES)
  if (files.length === 0) return ''
  const folder = await mkdtemp(join(tmpdir(), 'orvel-index-'))
  const env = { GIT_INDEX_FILE: join(folder, 'index'), GIT_LITERAL_PATHSPECS: '1' }
  try {
    await git(worktree, ['add', '--intent-to-add', '--', ...files], { env })
    return await gitAllowDiff(worktree, [], env)
  } catch {
    return '' // One of them has gone meanwhile.
  } finally {
    await rm(folder, { recursive: true })
  }
}

export const truncateCommitDraftPatch = (patch: string, maxChars = COMMIT_DRAFT_DIFF_MAX_CHARS): string =>
  patch.length <= maxChars ? patch : cutText(patch, maxChars) + TRUNCATED

/** A long one is broken off: what there is will do. */
async function gitAllowDiff(worktree: string, args: string[], env?: Record<string, string>): Promise<string> {
  try {
    return await git(worktree, ['-c', 'core.quotePath=false', 'diff', '--no-color', ...args], { env })
  } catch (error) {
    if (error instanceof GitFailure && error.stdout !== '') return error.stdout
    throw error
  }
}
