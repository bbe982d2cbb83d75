/** Git-lfs keeps the content of large files. Commits hold a note of three lines in its place. */
import { existsSync } from 'node:fs'
import { statfs } from 'node:fs/promises'
import { join } from 'node:path'

import { withinLimit } from '../time-limit'
import { canKeepLargeFiles, git, GitFailure, type GitOptions, gitOk, NETWORK_TIMEOUT_MS } from './git'
import type { InstallationAuth } from './installation-auth'
import { changeFiles } from './one-at-a-time'

/** How long people wait for large files: those of a new commit, and those that an earlier try didn't bring. */
const PATIENCE_MS = 20_000
const SECOND_PATIENCE_MS = 2_000

/** Others write meanwhile. */
const SPARE_ROOM = 32 * 1024 * 1024

const accessOf = (installation: InstallationAuth): GitOptions => ({
  installation,
  isTokenOnRequest: true,
  timeoutMs: NETWORK_TIMEOUT_MS,
})

/** What runs now, by folder. */
const arriving = new Map<string, Promise<void>>()

/**
 * Fetches the large files of a commit and puts those of the one that is checked out in the place of their notes. Never
 * fails: what takes longer comes to its place later, and what a server refuses is asked for again the next time.
 */
export async function fetchLargeFiles(
  worktree: string,
  commit: string,
  installation: InstallationAuth,
  isNew = true,
): Promise<void> {
  const attributes = ['grep', '--quiet', 'filter=lfs', commit, '--', ':(glob)**/.gitattributes']
  if (!(await canKeepLargeFiles()) || !(await gitOk(worktree, attributes))) return
  const run =
    arriving.get(worktree) ??
    fetchNow(worktree, commit, installation)
      .catch(({ message }: Error) => console.warn(`[project-git] large files are missing: ${message}`))
      .finally(() => arriving.delete(worktree))
  arriving.set(worktree, run)
  await withinLimit(run, isNew ? PATIENCE_MS : SECOND_PATIENCE_MS, 'It goes on').catch(() => {})
}

async function fetchNow(worktree: string, commit: string, installation: InstallationAuth): Promise<void> {
  try {
    await git(worktree, ['lfs', 'fetch', 'origin', commit], accessOf(installation))
  } finally {
    await changeFiles(worktree, () => putInPlace(worktree))
  }
}

/** Where there is no room for a whole file, git-lfs leaves half of it, and says that all went well. */
async function putInPlace(worktree: string): Promise<void> {
  const files = (await git(worktree, ['lfs', 'ls-files', '--debug'])).split('\n\n')
  const waiting = files.filter((file) => /checkout: false\s+download: true/.test(file))
  if (waiting.length === 0) return
  const size = waiting.reduce((sum, file) => sum + Number(/size: (\d+)/.exec(file)?.[1]), 0)
  const { bavail, bsize } = await statfs(worktree)
  if (bavail * bsize < size + SPARE_ROOM) throw new Error(`no room on the disk for ${size} bytes`)
  await git(worktree, ['lfs', 'checkout'])
}

const NOTE = 'version https://git-lfs'

/** Why there is no content but the note of a large file; none for any other file. */
export async function whyMissing(worktree: string, path: string, content: Buffer): Promise<string | null> {
  if (content.toString('latin1', 0, NOTE.length) !== NOTE) return null
  const kind = await git(worktree, ['check-attr', 'filter', '--', path]).catch(() => '')
  if (!kind.trim().endsWith(': lfs')) return null
  return (await canKeepLargeFiles())
    ? 'This large file is not on this computer yet.'
    : 'This large file comes with git-lfs, which is not installed on this computer.'
}

const REASONS = [
  ['is not a git command', 'git-lfs is not installed.'],
  ['could not read Password', 'Their server refuses the Git integration.'],
] as const

/** Git-lfs itself uploads them in a hook of the push, and no hook runs with the token. */
export async function pushLargeFiles(
  worktree: string,
  remote: string,
  commit: string,
  installation: InstallationAuth,
): Promise<void> {
  const repository = await git(worktree, ['rev-parse', '--path-format=absolute', '--git-common-dir'])
  if (!existsSync(join(repository.trim(), 'lfs', 'objects'))) return
  const notes = ['log', '-1', '--format=%H', '-m', '--text', '-G', '^oid sha256:']
  if (!(await git(worktree, [...notes, commit, '--not', `--remotes=${remote}`]))) return
  try {
    await git(worktree, ['lfs', 'push', remote, commit], accessOf(installation))
  } catch (error) {
    const words = error instanceof GitFailure ? (error.stderr || error.stdout).trim() : ''
    const [, reason = words] = REASONS.find(([sign]) => words.includes(sign)) ?? []
    const failure = 'The large files of this branch could not be uploaded, so nothing was published.'
    throw new Error(`${failure} ${reason}`, { cause: error })
  }
}
