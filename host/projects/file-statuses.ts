/** The uncommitted changes of a worktree by path, read from what git prints. */
import { dirname } from 'node:path'

import type { LocalFileStatus } from '../bridge'
import { NO_FOREIGN_COMMANDS, OWN_CHANGES } from './git'
import { startGit } from './git-process'

type Statuses = Map<string, LocalFileStatus>

const STRENGTH = { deleted: 4, added: 3, renamed: 2, modified: 1 }

/**
 * None when git can't tell: the listing is good without them. The user's own settings apply, which decide what is
 * ignored.
 */
export async function collectWorktreeFileStatuses(
  worktree: string,
): Promise<Record<string, LocalFileStatus>> {
  const settings = [...NO_FOREIGN_COMMANDS, ...OWN_CHANGES, '-c', 'core.quotePath=false']
  const { stdout, failure } = await startGit({
    args: ['-C', worktree, ...settings, 'status', '--porcelain', '-uall'],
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
function setStatus(statuses: Statuses, path: string | null, status: LocalFileStatus): void {
  if (!path) return
  const before = statuses.get(path)
  if (!before || STRENGTH[status] >= STRENGTH[before]) statuses.set(path, status)
}

export function readPorcelain(output: string): Record<string, LocalFileStatus> {
  const statuses: Statuses = new Map()
  for (const line of output.split('\n')) {
    // A line that has lost its first blank would name a path without its first letter.
    if (line.length < 4 || line[2] !== ' ') continue
    const [pair, names] = [line.slice(0, 2), line.slice(3)]
    const arrow = names.indexOf(' -> ')
    if (arrow >= 0) {
      setStatus(statuses, normalizeGitPath(names.slice(0, arrow)), 'deleted')
      setStatus(statuses, normalizeGitPath(names.slice(arrow + 4)), 'renamed')
      continue
    }
    const status = statusOfPair(pair)
    if (status) setStatus(statuses, normalizeGitPath(names), status)
  }
  return Object.fromEntries(statuses)
}

function statusOfPair(pair: string): LocalFileStatus | null {
  if (pair === '??' || pair.includes('A')) return 'added'
  if (pair.includes('D')) return 'deleted'
  if (pair.includes('R')) return 'renamed'
  return /[MUTC]/.test(pair) ? 'modified' : null
}

/** A path as git printed it, as the file tree has it. */
function normalizeGitPath(path: string | undefined): string | null {
  if (!path) return null
  const quoted = /^"(.*)"$/s.exec(path.trim())?.[1]
  const plain = quoted?.replace(/\\(["\\])/g, '$1') ?? path.trim().replaceAll('\\', '/')
  return plain.replace(/^\/+|\/+$/g, '') || null
}
