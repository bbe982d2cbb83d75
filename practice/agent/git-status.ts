/** The git state of a session's worktree, as git tells it. */
import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'

export interface GitStatusQuestion {
  request_id: string
  session_id: string
  project_id: string
  default_branch: string
  allow_base_ahead_fallback: boolean
}

const run = promisify(execFile)
const SAFE_ID = /^[A-Za-z0-9][A-Za-z0-9_-]{0,127}$/

/**
 * Git's own errors are caught and given back as the same `{ success: false, error }` object that
 * an unfit question gets.
 */
export async function gitStatus(workspaceRoot: string, question: GitStatusQuestion): Promise<object> {
  const { session_id, project_id, default_branch, allow_base_ahead_fallback } = question
  // Both ids become folder names in the path below, so one with a slash or a dot, such as `../x`,
  // is refused before a path is built.
  if (!SAFE_ID.test(session_id) || !SAFE_ID.test(project_id)) return failure('invalid id')
  const worktree = join(workspaceRoot, project_id, '.orvel', 'worktrees', session_id)
  if (!existsSync(worktree)) return failure(`session worktree not found at ${worktree}`)

  const git = async (...args: string[]) => (await run('git', args, { cwd: worktree })).stdout.trim()
  /** None when the branch is not there. */
  const commitsSince = (branch: string) =>
    git('rev-list', '--count', '--end-of-options', `${branch}..HEAD`).then(Number, () => null)
  try {
    // Trimmed output of a clean tree is an empty string. It is counted as 0 by itself, because
    // splitting it would still give one piece.
    const changes = await git('status', '--porcelain', '--untracked-files=all')
    const head_branch = await git('rev-parse', '--abbrev-ref', 'HEAD')
    // With no `origin/feature` to compare with, `feature` is counted against the default branch if
    // that is allowed. Otherwise null remains, reported as 0 and `unknown`. A true count of 0
    // stays `known`, since `??` passes over null alone.
    const ahead =
      (await commitsSince(`origin/${head_branch}`)) ??
      (allow_base_ahead_fallback ? await commitsSince(default_branch) : null)
    return {
      success: true,
      dirty_count: changes ? changes.split('\n').length : 0,
      ahead_count: ahead ?? 0,
      ahead_state: ahead === null ? 'unknown' : 'known',
      head_branch,
      head_commit_sha: await git('rev-parse', 'HEAD'),
    }
  } catch (error) {
    return failure((error as Error).message)
  }
}

const failure = (error: string) => ({ success: false, error })
