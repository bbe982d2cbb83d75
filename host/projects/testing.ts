/** A git project with a real remote, for tests. Git reaches the address of the remote in a folder of the test. */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { dirname, join } from 'node:path'

import { onTestFinished, vi } from 'vitest'

import { writeProgram } from '../runtime/testing-program'
import { syncProjectFiles } from './project-files-sync'
import { sessionWorktreeRoot, workspaceProjectRoot } from '../workspace-paths'
import { commitLocalGitSession } from './session-commit'

const ADDRESS = 'git.example/team/project.git'
export const PUBLIC_URL = `https://${ADDRESS}`

const ids = { workspaceId: 'w1', projectId: 'p1' }
export const session = { ...ids, sessionId: 's1' }
export const access = { ...ids, apiBaseUrl: 'http://backend.test', authToken: 'user-token' }

/** Git as somebody at another machine uses it. */
export const gitAs = (folder: string, ...args: string[]): string =>
  execFileSync('git', ['-C', folder, '-c', 'user.name=Mina', '-c', 'user.email=mina@team.example', ...args], {
    encoding: 'utf8',
    stdio: 'pipe',
  }).trim()

export function writeFiles(folder: string, files: Record<string, string>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), content)
  }
}

export function startGitProject(files: Record<string, string> = { 'README.md': 'one\n' }) {
  const folder = mkdtempSync(join(os.tmpdir(), 'orvel-git-'))
  const remote = join(folder, 'remote')
  vi.spyOn(os, 'homedir').mockReturnValue(join(folder, 'home'))
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()

  execFileSync('git', ['init', '-b', 'main', remote], { stdio: 'pipe' })
  const git = execFileSync('sh', ['-c', 'command -v git'], { encoding: 'utf8' }).trim()
  /** Puts a program in the place of git. */
  const replaceGit = (script: string) => writeProgram(join(folder, 'bin/git'), script)
  const realGit = `exec ${git} -c url.file://${remote}.insteadOf=${PUBLIC_URL} "$@"`
  replaceGit(realGit)
  vi.stubEnv('PATH', `${join(folder, 'bin')}:${process.env.PATH}`)

  const credentials = {
    authenticated_clone_url: `https://x-access-token:secret%5Ftoken@${ADDRESS}`,
    default_branch: 'main',
  }
  vi.stubGlobal('fetch', async () => Response.json(credentials))
  onTestFinished(async () => {
    vi.unstubAllGlobals()
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
    // As long as git-lfs still writes there, a folder is never empty.
    await vi.waitFor(() => rmSync(folder, { recursive: true, force: true }), 60_000)
  })

  const root = workspaceProjectRoot(ids.workspaceId, ids.projectId)
  const worktree = sessionWorktreeRoot(ids.workspaceId, ids.projectId, session.sessionId)
  const project = {
    folder,
    root,
    worktree,
    remote,
    credentials,
    replaceGit,
    realGit,
    /** A colleague has pushed this to the branch that the remote stands on. Answers the commit. */
    push: (changes: Record<string, string>, ...options: string[]): string => {
      writeFiles(remote, changes)
      gitAs(remote, 'add', '-A')
      gitAs(remote, 'commit', '-m', 'Work of a colleague', ...options)
      return gitAs(remote, 'rev-parse', 'HEAD')
    },
    sync: () => syncProjectFiles({ ...access, fileSystemType: 'git' }),
    /** The agent begins a session on a branch of its own. */
    startSession: (branch = 'work'): string => {
      gitAs(root, 'worktree', 'add', '-b', branch, worktree, 'main')
      return worktree
    },
  }
  project.push(files)
  return project
}

export const author = { authorName: 'Yara Novak', authorEmail: 'yara@team.example' }

/** A project whose agent has begun the session. */
export async function startSession(files?: Record<string, string>) {
  const project = startGitProject(files)
  await project.sync()
  project.startSession()
  return project
}

export const commit = (commitMessage = 'Save', who: Partial<typeof author> = author) =>
  commitLocalGitSession({ ...session, commitMessage, ...who })
