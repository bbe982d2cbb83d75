/** The uncommitted work of a worktree: what changed, how much, and the beginning of the patch. */
import type { GitDirtyDiff, GitSessionRef } from '../bridge'
import { cutText } from '../cut-text'
import { git, GitFailure } from './git'
import { plainTextPatch } from './new-file-patch'
import { checkedOutBranch, inWorktree, sessionWorktreePath, writtenBranch } from './session-worktree'

const COMMIT_DRAFT_DIFF_MAX_CHARS = 10_000
const NEW_FILES_AT_ONCE = 8
const TRUNCATED = '\n…(truncated)'

export const dirtyDiffLocalGitSession = (options: GitSessionRef) =>
  collectDirtyDiffFromWorktree(sessionWorktreePath(options))

const collectDirtyDiffFromWorktree = (path: string) =>
  inWorktree(path, async (worktree): Promise<GitDirtyDiff> => {
    const [tracked, added, written] = await Promise.all([
      changesSince(worktree, 'HEAD', '--patch'),
      newFiles(worktree),
      writtenBranch(worktree),
    ])
    const lines = [...tracked.names, ...added.map((name) => `A\t${name}`)]
    const count = added.length
    const untrackedStat = count > 0 ? `${count} untracked file${count === 1 ? '' : 's'}` : ''
    return {
      name_status: lines.join('\n'),
      diff_stat: [tracked.stat.trim(), untrackedStat].filter(Boolean).join('\n'),
      diff_patch: await collectDirtyDiffPatch(worktree, tracked.patch.trim(), added),
      head_branch: written ?? (await checkedOutBranch(worktree)),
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

async function collectDirtyDiffPatch(
  worktree: string,
  tracked: string,
  added: readonly string[],
  maxChars = COMMIT_DRAFT_DIFF_MAX_CHARS,
): Promise<string> {
  const parts: string[] = []
  let used = 0
  if (tracked) {
    parts.push(truncateCommitDraftPatch(tracked, maxChars))
    used = parts[0]!.length
  }
  for (let place = 0; place < added.length && used < maxChars; place += NEW_FILES_AT_ONCE) {
    const next = added.slice(place, place + NEW_FILES_AT_ONCE)
    for (const patch of await Promise.all(next.map((name) => newFilePatch(worktree, name)))) {
      if (!patch.trim() || used >= maxChars) continue
      parts.push(truncateCommitDraftPatch(patch.trim(), maxChars - used))
      used += parts.at(-1)!.length + 1
    }
  }
  return truncateCommitDraftPatch(parts.join('\n'), maxChars)
}

/** To start git takes longer than to write what it would say of a plain text. */
const newFilePatch = async (worktree: string, name: string): Promise<string> =>
  (await plainTextPatch(worktree, name)) ??
  gitAllowDiff(worktree, ['--no-index', '--', '/dev/null', name]).catch(() => '')

export const truncateCommitDraftPatch = (patch: string, maxChars = COMMIT_DRAFT_DIFF_MAX_CHARS): string =>
  patch.length <= maxChars ? patch : cutText(patch, maxChars) + TRUNCATED

/** A diff of two files counts as failed whenever they differ, and a long one is broken off: what there is will do. */
async function gitAllowDiff(worktree: string, args: string[]): Promise<string> {
  try {
    return await git(worktree, ['-c', 'core.quotePath=false', 'diff', '--no-color', ...args])
  } catch (error) {
    if (error instanceof GitFailure && error.stdout !== '') return error.stdout
    throw error
  }
}
