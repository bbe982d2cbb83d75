import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'

import type { GitSessionRef, OperationResult } from '../bridge'
import { sessionWorktreeRoot } from '../workspace-paths'
import { git } from './git'
import { sanitizeGitRemoteError } from './installation-auth'

export const sessionWorktreePath = ({ workspaceId, projectId, sessionId }: GitSessionRef): string =>
  sessionWorktreeRoot(workspaceId, projectId, sessionId)

/** The branch that is checked out, "HEAD" when there is none. Git's short form differs when a tag has the same name. */
export const checkedOutBranch = async (worktree: string): Promise<string> =>
  branchOf(await git(worktree, ['rev-parse', '--symbolic-full-name', 'HEAD']))

/** Where git keeps what belongs to the worktree alone. Nothing says that the repository is sound. */
export async function placeInGit(worktree: string, name: string): Promise<string> {
  const [, folder = '.git'] = /^gitdir: (.+)\n$/.exec(await textOf(join(worktree, '.git'))) ?? []
  return resolve(worktree, folder, name)
}

const textOf = (path: string) => readFile(path, 'utf8').catch(() => '')

export const branchOf = (reference: string): string => reference.trim().replace(/^refs\/heads\//, '')

/** Git keeps a worktree locked while it makes it. Was the machine switched off then, most of its files are missing. */
export async function lockOfHalfMade(worktree: string): Promise<string | null> {
  const lock = await placeInGit(worktree, 'locked')
  return (await textOf(lock)).trim() === 'initializing' ? lock : null
}

/** Whether a merge is open. Where it has changed nothing, it is still to be committed. */
export const isMerging = async (worktree: string): Promise<boolean> =>
  existsSync(await placeInGit(worktree, 'MERGE_HEAD'))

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
