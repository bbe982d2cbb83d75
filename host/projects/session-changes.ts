/** The uncommitted work of a worktree: what changed, how much, and the beginning of the patch. */
import type { GitDirtyDiff, GitSessionRef } from '../bridge'
import { cutText } from './cut-text'
import { git, GitFailure } from './git'
import { diffStat, nameStatusLines } from './name-status'
import { checkedOutBranch, inWorktree, sessionWorktreePath } from './session-worktree'

const COMMIT_DRAFT_DIFF_MAX_CHARS = 10_000
const TRUNCATED = '\n…(truncated)'

export const dirtyDiffLocalGitSession = (options: GitSessionRef) =>
  collectDirtyDiffFromWorktree(sessionWorktreePath(options))

const collectDirtyDiffFromWorktree = (path: string) =>
  inWorktree(path, async (worktree): Promise<GitDirtyDiff> => {
    const [patch, tracked, stat, others, head_branch] = await Promise.all([
      gitAllowDiff(worktree, ['diff', '--no-color', 'HEAD', '--']),
      nameStatusLines(worktree, 'HEAD'),
      diffStat(worktree, 'HEAD'),
      git(worktree, ['ls-files', '--others', '--exclude-standard', '-z']).catch(() => ''),
      checkedOutBranch(worktree),
    ])
    const untracked = others.split('\0').filter(Boolean)
    const lines = [...tracked, ...untracked.map((name) => `A\t${name}`)]
    const count = untracked.length
    const untrackedStat = count > 0 ? `${count} untracked file${count === 1 ? '' : 's'}` : ''
    return {
      name_status: lines.join('\n'),
      diff_stat: [stat.trim(), untrackedStat].filter(Boolean).join('\n'),
      diff_patch: await collectDirtyDiffPatch(worktree, patch.trim(), untracked),
      head_branch,
      changed_files_count: lines.length,
    }
  })

async function collectDirtyDiffPatch(
  worktree: string,
  tracked: string,
  untrackedPaths: string[],
  maxChars = COMMIT_DRAFT_DIFF_MAX_CHARS,
): Promise<string> {
  const parts: string[] = []
  let used = 0
  if (tracked) {
    parts.push(truncateCommitDraftPatch(tracked, maxChars))
    used = parts[0]!.length
  }
  for (const path of untrackedPaths) {
    if (used >= maxChars) break
    const wholeFile = ['diff', '--no-color', '--no-index', '--', '/dev/null', path]
    const patch = (await gitAllowDiff(worktree, wholeFile)).trim()
    if (!patch) continue
    parts.push(truncateCommitDraftPatch(patch, maxChars - used))
    used += parts.at(-1)!.length + 1
  }
  return truncateCommitDraftPatch(parts.join('\n'), maxChars)
}

export const truncateCommitDraftPatch = (patch: string, maxChars = COMMIT_DRAFT_DIFF_MAX_CHARS): string =>
  patch.length <= maxChars ? patch : cutText(patch, maxChars) + TRUNCATED

/** A diff of two files counts as failed whenever they differ, and a long one is broken off: what there is will do. */
async function gitAllowDiff(worktree: string, args: string[]): Promise<string> {
  try {
    return await git(worktree, ['-c', 'core.quotePath=false', ...args])
  } catch (error) {
    return error instanceof GitFailure ? error.stdout : ''
  }
}
