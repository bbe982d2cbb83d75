/** Git-lfs keeps the content of large files. Commits hold a note of three lines in its place. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'

import { git, GitFailure, type GitOptions } from './git'
import type { InstallationAuth } from './installation-auth'

/** As git lists settings: the name, a line break, the value. */
const COMMAND = /^(filter\..*\.(clean|smudge|process)|merge\..*\.driver)\n/
const FETCHES_LARGE_FILES = /^.*\ngit-lfs [\w %-]+$/

/**
 * The token for a run that writes files. Git then runs what the repository's settings name for it, often a script
 * that every colleague can change: only the one that fetches large files gets the token.
 */
export async function tokenForFilters(
  repository: string,
  installation?: InstallationAuth,
): Promise<InstallationAuth | undefined> {
  const settings = (await git(repository, ['config', '--list', '-z'])).split('\0')
  const commands = settings.filter((setting) => COMMAND.test(setting))
  return commands.every((command) => FETCHES_LARGE_FILES.test(command)) ? installation : undefined
}

/** Git-lfs itself uploads them in a hook of the push, and no hook runs with the token. */
export async function pushLargeFiles(
  worktree: string,
  remote: string,
  commit: string,
  access: GitOptions,
): Promise<void> {
  const repository = await git(worktree, ['rev-parse', '--path-format=absolute', '--git-common-dir'])
  if (!existsSync(join(repository.trim(), 'lfs', 'objects'))) return
  const notes = ['log', '-1', '--format=%H', '-m', '--text', '-G', '^oid sha256:']
  if (!(await git(worktree, [...notes, commit, '--not', `--remotes=${remote}`]))) return
  try {
    await git(worktree, ['lfs', 'push', remote, commit], access)
  } catch (error) {
    const words = error instanceof GitFailure ? error.stderr.trim() : ''
    const reason = words.includes('is not a git command') ? 'git-lfs is not installed.' : words
    const failure = 'The large files of this branch could not be uploaded, so nothing was published.'
    throw new Error(`${failure} ${reason}`, { cause: error })
  }
}
