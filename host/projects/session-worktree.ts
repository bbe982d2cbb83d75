import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'

import type { GitSessionRef, OperationResult } from '../bridge'
import { sessionWorktreeRoot } from '../workspace-paths'
import { git, gitOk } from './git'
import { sanitizeGitRemoteError } from './installation-auth'

export const sessionWorktreePath = ({ workspaceId, projectId, sessionId }: GitSessionRef): string =>
  sessionWorktreeRoot(workspaceId, projectId, sessionId)

/** The branch that is checked out, "HEAD" when there is none. Git's short form differs when a tag has the same name. */
export const checkedOutBranch = async (worktree: string): Promise<string> =>
  branchOf(await git(worktree, ['rev-parse', '--symbolic-full-name', 'HEAD']))

/** The same without a start of git, where the name is written down plainly. Nothing says that the repository is sound. */
export async function writtenBranch(worktree: string): Promise<string | undefined> {
  const read = (path: string) => readFile(path, 'utf8').catch(() => '')
  const [, folder] = /^gitdir: (.+)\n$/.exec(await read(join(worktree, '.git'))) ?? []
  const head = await read(resolve(worktree, folder ?? '.git', 'HEAD'))
  return /^ref: refs\/heads\/(.+)\n$/.exec(head)?.[1]
}

export const branchOf = (reference: string): string => reference.trim().replace(/^refs\/heads\//, '')

/** Where git keeps one of its own files for the worktree. */
export const placeInGit = async (worktree: string, name: string): Promise<string> =>
  (await git(worktree, ['rev-parse', '--path-format=absolute', '--git-path', name])).trim()

/** Git keeps a worktree locked while it makes it. Was the machine switched off then, most of its files are missing. */
export async function lockOfHalfMade(worktree: string): Promise<string | null> {
  // A folder without a repository has none.
  const lock = await placeInGit(worktree, 'locked').catch(() => '')
  const reason = lock && (await readFile(lock, 'utf8').catch(() => ''))
  return lock && reason?.trim() === 'initializing' ? lock : null
}

/** Whether a merge is open. Where it has changed nothing, it is still to be committed. */
export const isMerging = (worktree: string): Promise<boolean> =>
  gitOk(worktree, ['rev-parse', '--verify', '--quiet', 'MERGE_HEAD'])

/** The answer of work in a worktree. What goes wrong is answered too, in words that can be shown. */
export async function inWorktree<Fields extends object | void>(
  worktree: string,
  work: (worktree: string) => Promise<Fields>,
): Promise<OperationResult<Fields>> {
  if (!existsSync(worktree)) return failure(`session worktree not found at ${worktree}`)
  try {
    return { success: true, ...(await work(worktree)) }
  } catch (error) {
    return failure((error as Error).message)
  }
}

export const failure = (message: string) =>
  ({ success: false, error: sanitizeGitRemoteError(message) }) as const
