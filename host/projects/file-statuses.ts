/** The uncommitted changes of a worktree by path, read from what git prints. */
import { dirname } from 'node:path'

import type { LocalFileStatus } from '../bridge'
import { NO_FOREIGN_COMMANDS, OWN_CHANGES } from './git'
import { startGit } from './git-process'

const STRENGTH = { deleted: 4, added: 3, renamed: 2, modified: 1 }

/**
 * None when git can't tell: the listing is good without them. The user's own settings apply, which decide what is
 * ignored.
 */
export async function collectWorktreeFileStatuses(
  worktree: string,
): Promise<Record<string, LocalFileStatus>> {
  const { stdout, failure } = await startGit({
    args: ['-C', worktree, ...NO_FOREIGN_COMMANDS, ...OWN_CHANGES, 'status', '--porcelain', '-uall', '-z'],
    env: {
      ...process.env,
      GIT_TERMINAL_PROMPT: '0',
      GIT_ASKPASS: '',
      // Looking must not stand in the way of the agent's own git.
      GIT_OPTIONAL_LOCKS: '0',
      // A folder that is no worktree any more has nothing to do with the repository around it.
      GIT_CEILING_DIRECTORIES: dirname(worktree),
    },
    timeoutMs: 30_000,
  })
  return readPorcelain(failure ? '' : stdout)
}

/** The strongest status of a path stays; among equal ones the latest. */
export function readPorcelain(output: string): Record<string, LocalFileStatus> {
  const statuses = new Map<string, LocalFileStatus>()
  const setStatus = (path: string | undefined, status: LocalFileStatus | null) => {
    const name = normalizeGitPath(path)
    if (name && status && STRENGTH[status] >= (STRENGTH[statuses.get(name)!] ?? 0)) statuses.set(name, status)
  }
  const fields = output.split('\0')
  while (fields.length > 0) {
    const entry = fields.shift()!
    const pair = entry.slice(0, 2)
    setStatus(entry.slice(3), statusOfPair(pair))
    // Where it comes from is an entry without a status. What was copied is still there.
    const origin = /[RC]/.test(pair) ? fields.shift() : undefined
    if (pair.includes('R')) setStatus(origin, 'deleted')
  }
  return Object.fromEntries(statuses)
}

/** A repository of its own is told as a folder. */
const normalizeGitPath = (path?: string): string | undefined => path?.replace(/\/$/, '')

function statusOfPair(pair: string): LocalFileStatus | null {
  if (pair === '??' || pair.includes('A')) return 'added'
  if (pair.includes('R')) return 'renamed'
  if (pair.includes('D')) return 'deleted'
  return /[MUTC]/.test(pair) ? 'modified' : null
}
