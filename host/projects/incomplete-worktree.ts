/** What a commit of all files would lose, or publish though nobody has decided it. Each sentence tells the way on. */
import { askGit, git } from './git'
import { inTheWay } from './put-aside'
import { lockOfHalfMade } from './session-worktree'

export async function refuseIncomplete(worktree: string): Promise<void> {
  // What is missing there would be committed as deleted.
  if (await lockOfHalfMade(worktree))
    throw new Error("This session's files were never written completely, so nothing was committed.")
  await refuseUndecided(worktree)
  // Where there are too many to list, none is looked for.
  const added = await git(worktree, ['ls-files', '--others', '--exclude-standard', '-z']).catch(() => '')
  // Git would commit a name in its place, and nobody else could ever get its files.
  const repository = added.split('\0').find((path) => path.endsWith('/'))
  if (repository)
    throw new Error(
      `"${repository}" is a repository of its own, so its files can't be committed here. ` +
        `Remove "${repository}.git", or add "${repository}" to .gitignore, then commit.`,
    )
}

/** Git itself takes every file for decided as soon as it is added. */
async function refuseUndecided(worktree: string): Promise<void> {
  const entries = (await git(worktree, ['ls-files', '--unmerged', '-z'])).split('\0').filter(Boolean)
  const paths = [...new Set(entries.map((entry) => entry.slice(entry.indexOf('\t') + 1)))]
  const present = await Promise.all(paths.map((path) => inTheWay(worktree, path)))
  const files = paths.filter((path, at) => present[at] === path)
  if (files.length === 0) return
  const find = async (...command: string[]) => {
    const found = await askGit(worktree, [...command, '--', ...files], {
      env: { GIT_LITERAL_PATHSPECS: '1' },
    })
    return found?.split('\0') ?? []
  }
  const [both] = await find('grep', '-l', '-a', '-z', '^<<<<<<< ')
  if (both)
    throw new Error(`A merge has left two versions in "${both}". Decide between them there, then commit.`)
  // Of pictures and the like git leaves one version, and notes in AUTO_MERGE what it has left.
  const written = await find('diff', '--name-only', '-z', 'AUTO_MERGE')
  const untouched = files.find((path) => !written.includes(path))
  if (untouched)
    throw new Error(
      `A merge has found two versions of "${untouched}". Have the agent choose one with "git add", then commit.`,
    )
}
