/** What a commit of all files would lose, or publish though nobody has decided it. Each sentence tells the way on. */
import { AS_WRITTEN, askGit, git, gitOk } from './git'
import { inTheWay } from './put-aside'
import { lockOfHalfMade } from './session-worktree'

export async function refuseIncomplete(worktree: string): Promise<void> {
  // What is missing there would be committed as deleted.
  if (await lockOfHalfMade(worktree))
    throw new Error("This session's files were never written completely, so nothing was committed.")
  await refuseUndecided(worktree)
  // Where there are too many to list, none is looked for.
  const changes = await git(worktree, ['status', '--porcelain=v2', '-uall', '-z']).catch(() => '')
  for (const change of changes.split('\0')) {
    const [, added, staged = added] = /^(?:\? (.+)\/|1 A. S...(?: \S+){5} (.+))$/s.exec(change) ?? []
    if (staged) await refuseUnnamed(worktree, staged)
  }
}

/** Of a repository git commits a name alone. Unless the project says where it comes from, nobody else gets its files. */
async function refuseUnnamed(worktree: string, repository: string): Promise<void> {
  if (await gitOk(worktree, ['submodule', 'status', '--', repository], AS_WRITTEN)) return
  // Once the name is there, git leaves out the files, also when they are the project's own.
  await gitOk(worktree, ['reset', '--quiet', '--', repository], AS_WRITTEN)
  throw new Error(
    `"${repository}/" is a repository of its own, so its files can't be committed here. ` +
      `Remove "${repository}/.git", or add "${repository}/" to .gitignore, then commit.`,
  )
}

/** Git itself takes every file for decided as soon as it is added. */
async function refuseUndecided(worktree: string): Promise<void> {
  const entries = (await git(worktree, ['ls-files', '--unmerged', '-z'])).split('\0')
  // One for each side that has the file.
  const paths = entries.flatMap((entry) => / [23]\t(.+)/s.exec(entry)?.[1] ?? [])
  const present = await Promise.all(paths.map((path) => inTheWay(worktree, path)))
  // Where both have it, it may have been deleted before they met.
  const files = paths.filter((path, at) => present[at] === path || path === paths[at - 1])
  if (files.length === 0) return
  const find = async (...command: string[]) => {
    const found = await askGit(worktree, [...command, '--', ...files], AS_WRITTEN)
    return found?.split('\0') ?? []
  }
  const [both] = await find('grep', '-l', '-a', '-z', '^<<<<<<< ')
  if (both)
    throw new Error(`A merge has left two versions in "${both}". Decide between them there, then commit.`)
  // Of pictures and the like git leaves one version, and notes in AUTO_MERGE what it has left.
  const written = await find('diff', '--name-only', '--diff-filter=d', '-z', 'AUTO_MERGE')
  const untouched = files.find((path) => !written.includes(path))
  if (untouched)
    throw new Error(
      `A merge has found two versions of "${untouched}". Have the agent choose one with "git add", then commit.`,
    )
}
