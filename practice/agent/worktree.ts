/** The worktree of a session on this computer: a branch of its own beside the project's clone. */
import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, isAbsolute, join, relative } from 'node:path'
import { promisify } from 'node:util'

export interface WorktreePlace {
  project_id: string
  session_id: string
  branch: string
  /** With credentials. */
  clone_url: string
}

const run = promisify(execFile)

/** Begins the worktree when there is none yet, and the clone too. */
async function openWorktree(workspaceRoot: string, place: WorktreePlace): Promise<string> {
  const { project_id, session_id, branch, clone_url } = place
  const root = join(workspaceRoot, project_id)
  const worktree = join(root, '.orvel', 'worktrees', session_id)
  // A worktree that exists is used as it stands, so later writes of a session need neither a clone
  // nor a branch.
  if (existsSync(worktree)) return worktree
  if (!existsSync(join(root, '.git'))) await clone(clone_url, root)
  // Git fails when there is no such local branch, and the catch turns that into null.
  const isKnown = await run('git', ['-C', root, 'rev-parse', '--verify', `refs/heads/${branch}`]).catch(
    () => null,
  )
  // A known branch is checked out again with its commits. A new one, say `s1`, is made with `-b
  // s1` from the clone's HEAD.
  const start = isKnown ? [worktree, branch] : ['-b', branch, worktree, 'HEAD']
  await run('git', ['-C', root, 'worktree', 'add', ...start])
  return worktree
}

async function clone(address: string, root: string): Promise<void> {
  // The credentials are taken out of the address and reach git as a header set through its
  // environment. They appear neither in the command's arguments nor in the remote address that the
  // clone keeps.
  const { username, password, host, pathname } = new URL(address)
  const credentials = Buffer.from(`${username}:${password}`).toString('base64')
  const env = {
    ...process.env,
    GIT_CONFIG_COUNT: '1',
    GIT_CONFIG_KEY_0: 'http.extraHeader',
    GIT_CONFIG_VALUE_0: `Authorization: Basic ${credentials}`,
  }
  await run('git', ['clone', '--depth', '1', `https://${host}${pathname}`, root], { env })
}

export async function writeInWorktree(
  workspaceRoot: string,
  place: WorktreePlace,
  { path, content }: { path: string; content: string },
): Promise<void> {
  const worktree = await openWorktree(workspaceRoot, place)
  const file = join(worktree, path)
  // `join` has already resolved the dots: `src/../a.txt` gives `a.txt` and passes, `../a.txt`
  // still begins with `..` and is refused, and the worktree folder itself gives an empty string.
  const inside = relative(worktree, file)
  if (!inside || inside.startsWith('..') || isAbsolute(inside))
    throw new Error(`${path} is not in the project`)
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, content)
}
