/** A power cut can leave files of git empty. Their logs still name the last commit. */
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { git } from './git'

/** Without them git finds neither a branch's commits nor a way to fetch, and a session can commit nothing. */
export async function restoreLostBranches(root: string): Promise<void> {
  const repository = join(root, '.git')
  for (const name of await readdir(join(repository, 'refs'), { recursive: true }).catch(() => []))
    await restore(join(repository, 'refs', name), join(repository, 'logs/refs', name))
  for (const name of await readdir(join(repository, 'worktrees')).catch(() => [])) {
    const session = join(repository, 'worktrees', name)
    await restore(join(session, 'HEAD'), join(session, 'logs/HEAD'), (commit) => branchAt(root, commit))
  }
}

async function restore(
  file: string,
  log: string,
  wordsFor = async (commit: string): Promise<string> => commit,
): Promise<void> {
  const textOf = (path: string) => readFile(path, 'utf8').catch(() => null)
  if ((await textOf(file)) !== '') return
  const last = (await textOf(log))?.trim().split('\n').at(-1)
  const commit = /^[0-9a-f]+ ([0-9a-f]{40,64}) /.exec(last ?? '')?.[1]
  if (commit) await writeFile(file, `${await wordsFor(commit)}\n`)
}

/** The branch that stands there and on which nobody else works; the commit itself where that may be several. */
async function branchAt(root: string, commit: string): Promise<string> {
  const free = '--format=%(if)%(worktreepath)%(then)%(else)ref: %(refname)%(end)'
  const list = await git(root, ['for-each-ref', `--points-at=${commit}`, free, 'refs/heads']).catch(() => '')
  const [branch, ...others] = list.split('\n').filter(Boolean)
  return branch && others.length === 0 ? branch : commit
}
