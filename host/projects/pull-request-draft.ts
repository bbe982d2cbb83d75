/** A first draft of a pull request from what an agent session has committed. */
import type { RequestArgs } from '../bridge'
import { commitOf, git, gitOk } from './git'
import { gitName } from './git-names'
import { changesSince } from './session-changes'
import { checkedOutBranch, inWorktree, sessionWorktreePath } from './session-worktree'

/**
 * Limits only the lines in the body; the file count there and `name_status` still cover every
 * file.
 */
const MOST_FILES = 40
/** The base may not be there. */
const NONE = { names: [], stat: '' }

/**
 * Gathers the facts from git in the worktree and hands them to `templateDraft` for the text. What
 * is thrown in here reaches the caller as an answer with `success: false`.
 */
export const draftLocalGitSessionPR = (options: RequestArgs<'gitSessionDraftPR'>[0]) =>
  inWorktree(sessionWorktreePath(options), async (worktree) => {
    // Checked first, since the name becomes part of the arguments of the git commands below.
    const base = gitName('branch', options.baseBranch, 'main')
    if (!(await gitOk(worktree, ['rev-parse', '--is-inside-work-tree'])))
      throw new Error('session worktree is not a git repo')
    const head_branch = await checkedOutBranch(worktree)
    const head_commit_sha = await commitOf(worktree)
    // Two dots give the commits that HEAD has and the base lacks. The closing `--` makes git take
    // the range as a revision and not as a path.
    const commits_log = await git(worktree, ['log', '--oneline', `${base}..HEAD`, '--']).catch(() => '')
    // `--oneline` gives one line a commit. Empty output still splits into one empty string, which
    // the filter drops, so no commits count as 0.
    const commits_ahead = commits_log.split('\n').filter((line) => line.trim()).length
    // Three dots compare HEAD with the point where it left the base, so later work on the base
    // doesn't show up as changes of the session.
    const { names: files, stat: diff_stat } = await changesSince(worktree, `${base}...HEAD`).catch(() => NONE)
    return {
      ...templateDraft(head_branch, base, files, commits_ahead),
      base_branch: base,
      head_branch,
      changed_files_count: files.length,
      commits_ahead,
      head_commit_sha,
      commits_log,
      name_status: files.map((line) => `${line}\n`).join(''),
      diff_stat,
    }
  })

/**
 * Builds the text from its arguments alone, without git. The entries are expected as letter, tab
 * and path, and go into the list as they are.
 */
export function templateDraft(
  headBranch: string,
  baseBranch: string,
  changedFiles: string[],
  commitsAhead: number,
): { title: string; body: string } {
  // With 41 files this is 1 and adds a closing line; with 40 or fewer it is zero or negative and
  // adds none.
  const more = changedFiles.length - MOST_FILES
  const body = [
    '## Summary',
    '',
    `Changes from \`${headBranch}\` into \`${baseBranch}\`.`,
    '',
    `- ${commitsAhead} commit(s) ahead`,
    `- ${changedFiles.length} file(s) changed`,
    '',
    ...(changedFiles.length > 0 ? ['## Files', ''] : []),
    ...changedFiles.slice(0, MOST_FILES).map((line) => `- \`${line}\``),
    ...(more > 0 ? [`- …and ${more} more`] : []),
  ]
  return { title: `Agent session: ${headBranch}`, body: body.join('\n') }
}
