/**
 * What outlives the replacement of a clone: the session worktrees, the repository with their branches, and what somebody
 * has written into the main copy. It waits in a folder beside the project. Each step is a rename, and what a run leaves
 * there the next one takes back.
 */
import { existsSync } from 'node:fs'
import {
  appendFile,
  copyFile,
  lstat,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rename,
  rm,
  writeFile,
} from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { projectWorktreesStashPath, resolveUnderProject } from '../workspace-paths'
import { askGit, git, runGit } from './git'
import { putAside } from './put-aside'

const WORKTREES = join('.orvel', 'worktrees')
const COMMIT = /^([0-9a-f]{40}|[0-9a-f]{64})$/

/** Answers the stash; none when there is nothing to keep. */
export async function stashProjectWorktrees(root: string): Promise<string | null> {
  const stash = projectWorktreesStashPath(root)
  // The repository goes before the worktrees and comes back after them: git forgets those whose folders it misses.
  const repository = (await holdsWork(join(root, '.git'))) ? ['.git'] : []
  const parts = [...(await writtenFiles(root)), ...repository, WORKTREES].filter((part) =>
    existsSync(join(root, part)),
  )
  for (const part of parts) await moveDir(join(root, part), join(stash, part))
  return parts.length > 0 ? stash : null
}

/** Leaves what the project has got anew meanwhile. The stash goes once everything is back. */
export async function restoreProjectWorktrees(root: string, stash: string): Promise<void> {
  if (!existsSync(stash)) return
  for (const name of await namesIn(join(stash, WORKTREES))) {
    const place = join(root, WORKTREES, name)
    const waiting = join(stash, WORKTREES, name)
    if (existsSync(place)) await putAside(waiting, place)
    else await moveDir(waiting, place)
  }
  const [waiting, present] = [join(stash, '.git'), join(root, '.git')]
  if (existsSync(waiting)) {
    if (existsSync(present)) await adoptRepository(present, waiting)
    else await moveDir(waiting, present)
  }
  for (const name of await namesIn(stash))
    if (resolveUnderProject(root, name)) await putBack(join(stash, name), join(root, name))
  await rm(stash, { recursive: true, force: true })
}

/** Where nobody has worked nothing stays in the project; its unpublished branches then wait in the stash. */
export async function wipeProjectRootPreservingWorktrees(root: string): Promise<void> {
  const stash = await stashProjectWorktrees(root)
  await rm(root, { recursive: true, force: true })
  if (stash && (await namesIn(stash)).some((name) => name !== '.git'))
    await restoreProjectWorktrees(root, stash)
}

/** Files and folders of the main copy that git doesn't know, or not like that; all of them when it can't tell. */
async function writtenFiles(root: string): Promise<string[]> {
  const index = join(root, '.git', 'index')
  if (!existsSync(index)) return []
  // The project's own repository is damaged: another one reads its list of files.
  const reader = await mkdtemp(join(tmpdir(), 'orvel-reader-'))
  try {
    await git(reader, ['init'])
    const env = { GIT_DIR: join(reader, '.git'), GIT_WORK_TREE: root, GIT_INDEX_FILE: index }
    const added = await askGit(root, ['ls-files', '--others', '--directory', '-z'], { env })
    const changed = await askGit(root, ['diff-files', '--name-only', '--diff-filter=MT', '-z'], { env })
    const names = added === null || changed === null ? await namesIn(root) : (added + changed).split('\0')
    return names.filter((name) => resolveUnderProject(root, name))
  } finally {
    await rm(reader, { recursive: true, force: true })
  }
}

/** What the project has got anew meanwhile keeps its place, and what was written stands beside it. */
async function putBack(waiting: string, place: string): Promise<void> {
  const present = await lstat(place).catch(() => null)
  if (!present) await moveDir(waiting, place)
  else if (present.isDirectory() && (await lstat(waiting)).isDirectory())
    for (const name of await namesIn(waiting)) await putBack(join(waiting, name), join(place, name))
  else if (!(await isSame(waiting, place))) await putAside(waiting, place)
}

async function isSame(file: string, other: string): Promise<boolean> {
  const [content, otherContent] = await Promise.all(
    [file, other].map((path) => readFile(path).catch(() => null)),
  )
  return Boolean(content && otherContent?.equals(content))
}

async function moveDir(source: string, destination: string): Promise<void> {
  await mkdir(dirname(destination), { recursive: true })
  await rename(source, destination)
}

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => [])

/** Whether anything in the repository could be missed: a worktree or a branch. */
async function holdsWork(repository: string): Promise<boolean> {
  const names = await namesIn(repository)
  if (['worktrees', 'packed-refs', 'reftable'].some((name) => names.includes(name))) return true
  return (await namesIn(join(repository, 'refs', 'heads'))).length > 0
}

/** Takes over all commits, changes noted for the next commit, branches and worktrees that another one has. */
async function adoptRepository(repository: string, old: string): Promise<void> {
  for (const objects of ['objects', 'lfs/objects'])
    await moveMissing(join(old, objects), join(repository, objects))
  await adoptShallowCommits(repository, old)
  if (existsSync(join(old, 'refs'))) {
    await makeReadable(repository)
    await makeReadable(old)
    await replaceDamagedSettings(old, repository)
    await dropDamagedReferences(old)
    const known = new Map(await refsOf(repository))
    // Git refuses those whose commits are lost. Whatever else keeps it from taking one over is tried again.
    for (const [name, commit] of await refsOf(old))
      if (!known.has(name)) await askGit(dirname(repository), ['update-ref', name, commit])
  }
  await moveMissing(join(old, 'logs'), join(repository, 'logs'))
  for (const name of await namesIn(join(old, 'worktrees'))) {
    const place = join(repository, 'worktrees', name)
    if (!existsSync(place)) await moveDir(join(old, 'worktrees', name), place)
  }
}

/** Moves files and folders to where there are none yet. */
async function moveMissing(from: string, to: string): Promise<void> {
  // Git looks for a pack once it sees its index.
  const names = (await namesIn(from)).sort((a, b) => Number(a.endsWith('.idx')) - Number(b.endsWith('.idx')))
  for (const name of names) {
    const [source, destination] = [join(from, name), join(to, name)]
    if (existsSync(destination)) await moveMissing(source, destination)
    else await moveDir(source, destination)
  }
}

/** The commits at which the history of a clone was cut off. */
async function adoptShallowCommits(repository: string, old: string): Promise<void> {
  const read = (folder: string) => readFile(join(folder, 'shallow'), 'utf8').catch(() => '')
  const known = (await read(repository)).split('\n')
  const missing = (await read(old)).split('\n').filter((line) => COMMIT.test(line) && !known.includes(line))
  if (missing.length > 0) await appendFile(join(repository, 'shallow'), `${missing.join('\n')}\n`)
}

/** Git reads no repository without a valid HEAD, which is the very thing that a damaged one lacks. */
async function makeReadable(repository: string): Promise<void> {
  await mkdir(join(repository, 'objects'), { recursive: true })
  const head = await readFile(join(repository, 'HEAD'), 'utf8').catch(() => '')
  if (!/^(ref: refs\/\S+|[0-9a-f]{40,64})\s*$/.test(head))
    await writeFile(join(repository, 'HEAD'), 'ref: refs/heads/main\n')
}

/** Those of the repository that takes over will do for reading. */
async function replaceDamagedSettings(damaged: string, sound: string): Promise<void> {
  const [file, other] = [join(damaged, 'config'), join(sound, 'config')]
  const isReadable = (await askGit(damaged, ['config', '--file', file, '--list'])) !== null
  if (!isReadable) await copyFile(other, file)
}

/** One damaged line would keep git from reading any reference. */
async function dropDamagedReferences(repository: string): Promise<void> {
  const file = join(repository, 'packed-refs')
  if (!existsSync(file)) return
  const lines = (await readFile(file, 'utf8')).split('\n')
  const sound = lines.filter((line) => /^([0-9a-f]{40}|[0-9a-f]{64}) refs\/\S+$/.test(line))
  await writeFile(file, sound.map((line) => `${line}\n`).join(''))
}

async function refsOf(repository: string): Promise<[name: string, commit: string][]> {
  const list = ['--git-dir', repository, 'for-each-ref', '--format=%(refname) %(objectname)']
  const lines = (await runGit(list, {})).split('\n').filter(Boolean)
  return lines.map((line) => line.split(' ') as [string, string])
}
