/** The uncommitted work of a worktree: what changed, how much, and the beginning of the patch. */
import type { GitDirtyDiff, GitSessionRef } from '../bridge'
import { cutText } from './cut-text'
import { git, GitFailure } from './git'
import { checkedOutBranch, inWorktree, sessionWorktreePath } from './session-worktree'

const COMMIT_DRAFT_DIFF_MAX_CHARS = 10_000
const NEW_FILES_AT_ONCE = 8
const TRUNCATED = '\n…(truncated)'

export const dirtyDiffLocalGitSession = (options: GitSessionRef) =>
  collectDirtyDiffFromWorktree(sessionWorktreePath(options))

const collectDirtyDiffFromWorktree = (path: string) =>
  inWorktree(path, async (worktree): Promise<GitDirtyDiff> => {
    const [tracked, added, head_branch] = await Promise.all([
      trackedChanges(worktree),
      newFiles(worktree),
      checkedOutBranch(worktree),
    ])
    const lines = [...tracked.names, ...added.paths.map((name) => `A\t${name}`)]
    const count = added.paths.length
    const untrackedStat = count > 0 ? `${count} untracked file${count === 1 ? '' : 's'}` : ''
    return {
      name_status: lines.join('\n'),
      diff_stat: [tracked.stat.trim(), untrackedStat].filter(Boolean).join('\n'),
      diff_patch: await collectDirtyDiffPatch(worktree, tracked.patch.trim(), added),
      head_branch,
      changed_files_count: lines.length,
    }
  })

interface NewFiles {
  paths: string[]
  /** Of the first ones: most lists need no more. */
  patches: string[]
}

async function newFiles(worktree: string): Promise<NewFiles> {
  const others = await git(worktree, ['ls-files', '--others', '--exclude-standard', '-z']).catch(() => '')
  const paths = others.split('\0').filter(Boolean)
  return { paths, patches: await patchesOf(worktree, paths.slice(0, NEW_FILES_AT_ONCE)) }
}

const patchesOf = (worktree: string, paths: readonly string[]): Promise<string[]> =>
  Promise.all(
    paths.map((path) =>
      gitAllowDiff(worktree, ['diff', '--no-color', '--no-index', '--', '/dev/null', path]),
    ),
  )

/** In one run: for each, git would look at every file of the worktree again. */
async function trackedChanges(worktree: string): Promise<{ names: string[]; stat: string; patch: string }> {
  const everything = ['--raw', '-z', '--stat', '--patch']
  const fields = (await gitAllowDiff(worktree, ['diff', '--no-color', ...everything, 'HEAD', '--'])).split(
    '\0',
  )
  const names: string[] = []
  // Two modes, two objects and the letter; then the path, or both paths of a file that has moved.
  while (fields[0]?.startsWith(':')) {
    const letter = fields.shift()!.split(' ').at(-1)!
    names.push([letter, ...fields.splice(0, /^[RC]/.test(letter) ? 2 : 1)].join('\t'))
  }
  const [stat = '', ...patch] = fields
  return { names, stat, patch: patch.join('\0') }
}

async function collectDirtyDiffPatch(
  worktree: string,
  tracked: string,
  { paths, patches }: NewFiles,
  maxChars = COMMIT_DRAFT_DIFF_MAX_CHARS,
): Promise<string> {
  const parts: string[] = []
  let used = 0
  if (tracked) {
    parts.push(truncateCommitDraftPatch(tracked, maxChars))
    used = parts[0]!.length
  }
  for (let place = 0; place < paths.length && used < maxChars; place += NEW_FILES_AT_ONCE) {
    const next = paths.slice(place, place + NEW_FILES_AT_ONCE)
    for (const patch of place === 0 ? patches : await patchesOf(worktree, next)) {
      if (!patch.trim() || used >= maxChars) continue
      parts.push(truncateCommitDraftPatch(patch.trim(), maxChars - used))
      used += parts.at(-1)!.length + 1
    }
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
