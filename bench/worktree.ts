/** A session worktree with 20,000 files, beside git itself. */
import { execFileSync, spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { statusLocalGitSession } from '@host/projects/project-git-session'
import { dirtyDiffLocalGitSession } from '@host/projects/session-changes'
import { listProjectFilesLocal } from '@host/projects/local-files'
import { sessionWorktreeRoot } from '@host/workspace-paths'

import { medianRatio } from './ratio'

const FOLDERS = 400
const FILES_IN_EACH = 50
const session = { workspaceId: 'w1', projectId: 'p1', sessionId: 's1' }

/** Does the work in a home folder of its own. */
async function withWorktree<Result>(work: (worktree: string) => Promise<Result>): Promise<Result> {
  const { HOME } = process.env
  const home = mkdtempSync(join(tmpdir(), 'orvel-bench-'))
  process.env.HOME = home
  try {
    const worktree = sessionWorktreeRoot(session.workspaceId, session.projectId, session.sessionId)
    for (let folder = 0; folder < FOLDERS; folder++) {
      const path = join(worktree, `part-${folder % 20}`, `module-${folder}`)
      mkdirSync(path, { recursive: true })
      for (let file = 0; file < FILES_IN_EACH; file++)
        writeFileSync(join(path, `file-${(file * 31) % 50}.ts`), `${folder} ${file}`)
    }
    const identity = ['-c', 'user.name=Bench', '-c', 'user.email=bench@orvel.example', '-c', 'gc.auto=0']
    for (const args of [
      ['init', '-b', 'main'],
      ['add', '-A'],
      [...identity, 'commit', '-m', 'Begin'],
      ['status'],
    ])
      execFileSync('git', ['-C', worktree, ...args], { stdio: 'ignore' })
    return await work(worktree)
  } finally {
    process.env.HOME = HOME
    rmSync(home, { recursive: true })
  }
}

/** A quick failure is no speed. */
async function succeed(answer: Promise<{ success: boolean }>): Promise<void> {
  if (!(await answer).success) throw new Error(JSON.stringify(await answer))
}

/** The time of some work, by that of git as a shell starts it: a process as large as this one takes longer for that. */
async function ratioToGit(work: () => Promise<void>, worktree: string, command: string): Promise<number> {
  const shell = spawn('sh', { cwd: worktree, stdio: ['pipe', 'pipe', 'inherit'] })
  const git = () =>
    new Promise<void>((resolve, reject) => {
      shell.stdout.once('data', (status) =>
        Number(status) === 0 ? resolve() : reject(new Error(`git ${command} failed.`)),
      )
      shell.stdin.write(`git ${command} >/dev/null; echo $?\n`)
    })
  try {
    await work()
    return await medianRatio(work, git)
  } finally {
    shell.stdin.end()
  }
}

export const worktreeStatusRatio = (): Promise<number> =>
  withWorktree((worktree) =>
    ratioToGit(() => succeed(statusLocalGitSession(session)), worktree, 'status --porcelain -uall'),
  )

/** The listing tells the state of each file, too. */
export const fileListRatio = (): Promise<number> =>
  withWorktree((worktree) =>
    ratioToGit(() => succeed(listProjectFilesLocal(session)), worktree, 'status --porcelain -uall'),
  )

/** The list of 20 changed files and 5 new ones, by the patch of them. */
export const changeListRatio = (): Promise<number> =>
  withWorktree((worktree) => {
    for (let folder = 0; folder < 20; folder++) {
      const path = join(worktree, `part-${folder}`, `module-${folder}`)
      writeFileSync(join(path, 'file-7.ts'), `changed ${folder}`)
      if (folder < 5) writeFileSync(join(path, 'new.ts'), `new ${folder}`)
    }
    return ratioToGit(() => succeed(dirtyDiffLocalGitSession(session)), worktree, 'diff HEAD')
  })

/** The longest time for which the host hears nobody while it counts and lists, in milliseconds. */
export const longestDeafness = (): Promise<number> =>
  withWorktree(async () => {
    let longest = 0
    let heard = performance.now()
    const timer = setInterval(() => {
      longest = Math.max(longest, performance.now() - heard)
      heard = performance.now()
    })
    for (let round = 0; round < 10; round++)
      await Promise.all([statusLocalGitSession(session), listProjectFilesLocal(session)])
    clearInterval(timer)
    return longest
  })
