import { rmSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { statusLocalGitSession } from './project-git-session'
import { dirtyDiffLocalGitSession } from './session-changes'
import { renameLocalGitSessionBranch } from './session-commit'
import { author, commit, gitAs, session, startSession, writeFiles } from './testing'

test('a folder without a repository of its own is not taken for the one around it', async () => {
  const { worktree, root } = await startSession()
  rmSync(join(worktree, '.git'))
  writeFiles(root, { 'new.txt': '' })
  expect(await commit()).toEqual({ success: false, error: expect.stringContaining('not a git repository') })
  expect(gitAs(root, 'log', '--format=%s')).toBe('Work of a colleague')
})

test.each([
  ['a message', 'Say why', author, 'Say why|Yara Novak <yara@team.example>'],
  [
    'an address alone',
    ' ',
    { authorEmail: 'yara@team.example' },
    'orvel: update session s1|yara <yara@team.example>',
  ],
  ['a long message from nobody', 'x'.repeat(300), {}, `${'x'.repeat(200)}|Orvel <noreply@orvel.example>`],
])('a commit is the user’s, never the machine’s: %s', async (_, message, who, logged) => {
  const { worktree } = await startSession()
  gitAs(worktree, 'config', 'user.name', 'root')
  writeFiles(worktree, { 'README.md': 'mine\n', 'new/a.txt': '', 'new/b.txt': '' })
  expect(await commit(message, who)).toEqual({ success: true, dirty_committed: 2 })
  const [subject, identity] = logged.split('|')
  expect(gitAs(worktree, 'log', '-1', '--format=%s%n%an <%ae>%n%cn <%ce>').split('\n')).toEqual([
    subject,
    identity,
    identity,
  ])
  expect(await commit()).toEqual({ success: true, dirty_committed: 0 })
})

test('asked for twice at once, a commit is made once, and nothing is told as failed', async () => {
  const { worktree } = await startSession()
  writeFiles(worktree, { 'new.txt': '' })
  expect(await Promise.all([commit(), commit()])).toEqual([
    { success: true, dirty_committed: 1 },
    { success: true, dirty_committed: 0 },
  ])
})

test('a merge is committed once somebody has decided between the versions', async () => {
  const { worktree } = await startSession()
  const write = (text: string) => writeFiles(worktree, { 'README.md': text })
  write('mine\n')
  await commit()
  gitAs(worktree, 'checkout', '-b', 'other', 'main')
  write('theirs\n')
  await commit()
  expect(() => gitAs(worktree, 'merge', 'work')).toThrow('merge work')
  expect(await commit()).toEqual({ success: false, error: expect.stringContaining('in "README.md"') })
  write('both\n')
  expect(await commit()).toEqual({ success: true, dirty_committed: 1 })
})

test.each(['', '\0'.repeat(99)])(
  'an index that a power cut has damaged holds up no session',
  async (damaged) => {
    const { root, worktree } = await startSession()
    writeFiles(worktree, { 'new.txt': '' })
    writeFiles(root, { '.git/worktrees/s1/index': damaged })
    const [status, changes] = await Promise.all([
      statusLocalGitSession(session),
      dirtyDiffLocalGitSession(session),
    ])
    expect([status, changes]).toMatchObject([{ dirty_count: 1 }, { name_status: 'A\tnew.txt' }])
    expect(await commit()).toEqual({ success: true, dirty_committed: 1 })
  },
)

test('what changes in a submodule is committed there, and here only which commit of it counts', async () => {
  const { worktree } = await startSession()
  const submodule = join(worktree, 'library')
  const commitThere = () => gitAs(submodule, 'commit', '--allow-empty', '-m', 'A step')
  gitAs(worktree, 'init', submodule)
  commitThere()
  expect(await commit()).toEqual({ success: true, dirty_committed: 1 })
  writeFiles(submodule, { 'built.js': '' })
  expect(await statusLocalGitSession(session)).toMatchObject({ dirty_count: 0, ahead_count: 1 })
  expect(await commit()).toEqual({ success: true, dirty_committed: 0 })
  commitThere()
  expect(await commit()).toEqual({ success: true, dirty_committed: 1 })
})

test('a branch is renamed here alone', async () => {
  const { worktree } = await startSession()
  const rename = (oldBranchName: string, newBranchName: string) =>
    renameLocalGitSessionBranch({ ...session, oldBranchName, newBranchName })
  expect(await rename('work', 'better')).toEqual({ success: true })
  gitAs(worktree, 'branch', '-m', 'name-of-the-agent')
  expect(await rename('better', 'good')).toEqual({ success: true })
  expect(await rename('', 'best')).toEqual({ success: true })
  expect(gitAs(worktree, 'branch', '--show-current')).toBe('best')
  expect(await rename('best', ' ')).toEqual({ success: false, error: 'New branch name is required' })
})
