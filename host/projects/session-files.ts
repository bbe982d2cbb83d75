/** One file of a worktree beside its last commit: what it held there, and back to that. */
import { existsSync } from 'node:fs'
import { lstat, rm } from 'node:fs/promises'
import { join } from 'node:path'

import type { RequestAnswer, RequestArgs } from '../bridge'
import { resolveForRemoval } from '../workspace-paths'
import { AS_WRITTEN, git, GitFailure, gitOk } from './git'
import { inTheWay } from './put-aside'
import { changesSince } from './session-changes'
import { failure, inWorktree, sessionWorktreePath } from './session-worktree'

const NOT_IN_HEAD =
  /does not exist|exists on disk|bad revision|invalid object name|not in 'HEAD'|did not match any|path.*not in/i

/** The path as git names it in a commit; none when it could lead elsewhere. */
function pathInCommit(path: unknown): string | null {
  const name = typeof path === 'string' ? path.trim().replaceAll('\\', '/').replace(/^\/+/, '') : ''
  return name && !name.split('/').includes('..') ? name : null
}

export async function readLocalGitSessionFileAtHead(
  options: RequestArgs<'gitSessionReadFileAtHead'>[0],
): Promise<RequestAnswer<'gitSessionReadFileAtHead'>> {
  const worktree = sessionWorktreePath(options)
  const path = pathInCommit(options.path)
  if (!path) return failure('invalid path')
  return inWorktree(worktree, async () => {
    try {
      // Without the dashes, a name with brackets would be taken for a pattern.
      const content = await git(worktree, ['show', `HEAD:${path}`, '--'], { timeoutMs: 30_000 })
      return { content, missing: false }
    } catch (error) {
      if (error instanceof GitFailure && error.isRefusal && NOT_IN_HEAD.test(error.stderr))
        return { content: '', missing: true }
      throw error
    }
  })
}

/** Gives up the uncommitted changes of one path. A new file is deleted. */
export async function restoreLocalGitSessionPath(
  options: RequestArgs<'gitSessionRestorePath'>[0],
): Promise<RequestAnswer<'gitSessionRestorePath'>> {
  const worktree = sessionWorktreePath(options)
  const path = pathInCommit(options.path)
  const place = path && (await resolveForRemoval(worktree, path))
  if (!path || !place) return failure('invalid path')
  // A name with a blank at its edge, a backslash or bytes that are no text is lost on the way: another is looked for.
  const isExact = path === options.path && !path.includes('\uFFFD')
  return inWorktree(worktree, async () => {
    const isStaged = !(await gitOk(worktree, ['diff', '--cached', '--quiet', 'HEAD', '--', path], AS_WRITTEN))
    await restorePath(worktree, path, place, isExact)
    // A merge without one of its files must not count as one: others would lose what it seems to hold.
    if (isStaged) await gitOk(worktree, ['update-ref', '-d', 'MERGE_HEAD'])
  })
}

async function restorePath(worktree: string, path: string, place: string, isExact: boolean): Promise<void> {
  const run = (...command: string[]) => git(worktree, [...command, '--', path], AS_WRITTEN)
  const changes = () => run('status', '--porcelain').catch(() => '')
  // A commit that can't be read says nothing of the file, which would go for good.
  const entry = await run('ls-tree', 'HEAD')
  if (entry) {
    if (entry.split(' ')[1] === 'blob') {
      // Git deletes whatever is there before it looks for what the file held.
      await git(worktree, ['cat-file', '-e', `HEAD:${path}`], AS_WRITTEN)
      const other = await inTheWay(worktree, path)
      if (other && (other !== path || (await lstat(place)).isDirectory()))
        throw new Error(`"${other}" is something else by now. Rename or delete it, then try again.`)
    }
    await run('restore', '--source=HEAD', '--staged', '--worktree')
  } else {
    if (!existsSync(place) && !isExact && !(await changes()))
      throw new Error(`could not fully restore ${path}`)
    // One that was moved goes back first: without either of them, the next commit would delete it.
    const { names } = await changesSince(worktree, 'HEAD')
    const [, origin] =
      names.find((name) => name.startsWith('R') && name.endsWith(`\t${path}`))?.split('\t') ?? []
    if (origin) await restorePath(worktree, origin, join(worktree, origin), true)
    await rm(place, { recursive: true, force: true })
  }
  // It may never have been added. Where it is a file, a merge can have noted others below it.
  await run('reset', 'HEAD').catch(() => {})
  await run('clean', '--quiet', '-d', '--force', '--force')
  if (await changes()) throw new Error(`could not fully restore ${path}`)
}
