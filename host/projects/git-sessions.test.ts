import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, utimesSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { expect, test } from 'vitest'

import { statusLocalGitSession } from '../project-git-session'
import { draftLocalGitSessionPR, templateDraft } from './pull-request-draft'
import { dirtyDiffLocalGitSession, truncateCommitDraftPatch } from './session-changes'
import { checkoutLocalGitRef } from './session-checkout'
import { commitLocalGitSession, renameLocalGitSessionBranch } from './session-commit'
import { readLocalGitSessionFileAtHead, restoreLocalGitSessionPath } from './session-files'
import { commitAndPushLocalGitSession, pushLocalGitSessionBranch } from './session-push'
import { access, gitAs, PUBLIC_URL, session, startGitProject, writeFiles } from './testing'

const author = { authorName: 'Yara Novak', authorEmail: 'yara@team.example' }
const commit = (commitMessage = 'Save', who: Partial<typeof author> = author) =>
  commitLocalGitSession({ ...session, commitMessage, ...who })
const push = (branchName = 'work') => pushLocalGitSessionBranch({ ...session, ...access, branchName })
const checkout = (branchName: string, sessionId = 's1') =>
  checkoutLocalGitRef({ ...session, ...access, sessionId, branchName })
const restore = (path: string) => restoreLocalGitSessionPath({ ...session, path })
const readAtHead = (path: string) => readLocalGitSessionFileAtHead({ ...session, path })

async function startSession(files?: Record<string, string>) {
  const project = startGitProject(files)
  await project.sync()
  project.startSession()
  return project
}

test('the status counts files one by one, and the commits that nobody else has', async () => {
  const { worktree, credentials } = await startSession()
  const status = (options = {}) => statusLocalGitSession({ ...session, ...options })
  writeFiles(worktree, { 'new/a.txt': '', 'new/b.txt': '' })
  expect(await status()).toEqual({
    success: true,
    dirty_count: 2,
    ahead_count: 0,
    ahead_state: 'known',
    head_branch: 'work',
    head_commit_sha: gitAs(worktree, 'rev-parse', 'HEAD'),
  })
  await commit()
  expect(await status()).toMatchObject({ dirty_count: 0, ahead_count: 1, ahead_state: 'known' })
  expect(await status({ allowBaseAheadFallback: false })).toMatchObject({
    ahead_count: 0,
    ahead_state: 'unknown',
  })

  gitAs(worktree, 'push', PUBLIC_URL, 'work')
  expect(await status({ authenticatedCloneUrl: credentials.authenticated_clone_url })).toMatchObject({
    ahead_count: 0,
    ahead_state: 'known',
  })
  gitAs(worktree, 'checkout', '--detach')
  const detached = await status({ defaultBranch: gitAs(worktree, 'rev-parse', 'main') })
  expect(detached).toMatchObject({ ahead_count: 1, head_branch: 'HEAD' })
  expect(await status({ authenticatedCloneUrl: PUBLIC_URL, remoteName: '--x' })).toEqual({
    success: false,
    error: 'invalid remote name: --x',
  })
  expect(await statusLocalGitSession({ ...session, sessionId: 's2' })).toEqual({
    success: false,
    error: `session worktree not found at ${join(dirname(worktree), 's2')}`,
  })
})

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

test('a push publishes what is committed, on top of what others have pushed', async () => {
  const { worktree, remote, push: colleaguePushes } = await startSession()
  writeFiles(worktree, { 'a.txt': '' })
  const options = { ...session, ...access, ...author, branchName: 'work', commitMessage: 'First' }
  expect(await commitAndPushLocalGitSession(options)).toEqual({ success: true, dirty_committed: 1 })
  expect(await statusLocalGitSession(session)).toMatchObject({ ahead_count: 0, ahead_state: 'known' })

  gitAs(remote, 'checkout', 'work')
  colleaguePushes({ 'b.txt': '' })
  gitAs(remote, 'checkout', 'main')
  writeFiles(worktree, { 'c.txt': '' })
  await commit('Second')
  expect(await push()).toEqual({ success: true })
  expect(gitAs(remote, 'log', '-3', '--format=%s, %an, %cn', 'work').split('\n')).toEqual([
    'Second, Yara Novak, Yara Novak',
    'Work of a colleague, Mina, Mina',
    'First, Yara Novak, Yara Novak',
  ])
  expect(gitAs(worktree, 'config', '--get-regexp', 'url')).not.toContain('secret')

  gitAs(remote, 'checkout', 'work')
  colleaguePushes({ 'd.txt': 'theirs' })
  gitAs(remote, 'checkout', 'main')
  writeFiles(worktree, { 'd.txt': 'mine' })
  await commit('Third')
  const before = gitAs(worktree, 'rev-parse', 'HEAD')
  expect(await push()).toEqual({ success: false, error: expect.stringContaining('(rebase conflict)') })
  expect(gitAs(worktree, 'rev-parse', 'HEAD')).toBe(before)
  expect(gitAs(worktree, 'status', '--porcelain')).toBe('')
  expect(await push('')).toEqual({ success: false, error: 'Branch name is required' })
})

test.each([
  ["fatal: Authentication failed for 'https://git.example'", 1, /^Couldn't authenticate/],
  ['! [rejected] HEAD -> fix-403 (fetch first)', 2, /rejected/],
  [`fatal: unable to access '${PUBLIC_URL}': Could not resolve host`, 1, /resolve host/],
])('a push that fails with %j is tried %i time(s)', async (complaint, tries, error) => {
  const { worktree, folder, replaceGit, realGit } = await startSession()
  gitAs(worktree, 'branch', '-m', 'fix-403')
  const attempts = join(folder, 'attempts')
  replaceGit(
    `case "$*" in *" push "*) echo >> ${attempts}; echo "${complaint}" >&2; exit 1 ;; esac\n${realGit}`,
  )
  expect(await push('fix-403')).toEqual({ success: false, error: expect.stringMatching(error) })
  expect(readFileSync(attempts, 'utf8')).toHaveLength(tries)
})

test('the token stands on no command line and in no message, and goes with the run', async () => {
  const { worktree, folder, replaceGit, realGit } = await startSession()
  const notes = join(folder, 'notes')
  replaceGit(
    `echo "$*" >> ${notes}
case "$*" in *" push "*) {
  echo "$GIT_CONFIG_VALUE_0"; "$GIT_ASKPASS" "Username for x"; "$GIT_ASKPASS" "Password for x"; echo " $GIT_ASKPASS"
} >&2; exit 1 ;; esac
${realGit}`,
  )
  const forgotten = mkdtempSync(join(tmpdir(), 'orvel-git-askpass-'))
  utimesSync(forgotten, 0, 0)
  const answer = await push()
  expect(existsSync(forgotten)).toBe(false)
  expect(answer).toEqual({
    success: false,
    error: expect.stringMatching(/AUTHORIZATION: basic \*\*\*\nx-access-token\n\*\*\* \/.+askpass\.sh/),
  })
  const [askpass = ''] = /\/\S+askpass\.sh/.exec(JSON.stringify(answer)) ?? []
  expect(existsSync(dirname(askpass))).toBe(false)
  expect(readFileSync(notes, 'utf8')).not.toMatch(/secret|eC1hY2Nlc3Mt/)
  expect(gitAs(worktree, 'config', '--list')).not.toContain('secret')
})

test('a draft lists what the session has committed', async () => {
  const { worktree } = await startSession()
  writeFiles(worktree, { 'café.txt': '' })
  await commit()
  writeFiles(worktree, { 'unsaved.txt': '' })
  const draft = await draftLocalGitSessionPR(session)
  expect(draft).toMatchObject({
    title: 'Agent session: work',
    body: '## Summary\n\nChanges from `work` into `main`.\n\n- 1 commit(s) ahead\n- 1 file(s) changed\n\n## Files\n\n- `A\tcafé.txt`',
    changed_files_count: 1,
    commits_ahead: 1,
    name_status: 'A\tcafé.txt\n',
    diff_stat: expect.stringContaining('café.txt | 0'),
  })
  const nowhere = await draftLocalGitSessionPR({ ...session, baseBranch: 'gone' })
  expect(nowhere).toMatchObject({ success: true, changed_files_count: 0, commits_log: '' })
  const harmful = await draftLocalGitSessionPR({ ...session, baseBranch: '--output=harm' })
  expect(harmful).toEqual({ success: false, error: 'invalid branch name: --output=harm' })

  const files = Array.from({ length: 41 }, (_, index) => `A\t${index}`)
  expect(templateDraft('a', 'b', files, 1).body).toMatch(/- `A\t39`\n- …and 1 more$/)
  expect(templateDraft('a', 'b', [], 0).body).toMatch(/file\(s\) changed\n$/)
})

test('a branch is renamed here alone', async () => {
  const { worktree } = await startSession()
  const rename = (oldBranchName: string, newBranchName: string) =>
    renameLocalGitSessionBranch({ ...session, oldBranchName, newBranchName })
  expect(await rename('work', 'better')).toEqual({ success: true })
  expect(await rename('', 'best')).toEqual({ success: true })
  expect(gitAs(worktree, 'branch', '--show-current')).toBe('best')
  expect(await rename('best', ' ')).toEqual({ success: false, error: 'New branch name is required' })
})

test('uncommitted changes are listed by their plain names, with the beginning of the patch', async () => {
  const { worktree } = await startSession()
  writeFiles(worktree, { 'README.md': 'two\n', 'new/café.txt': 'x'.repeat(10_500), 'tab\tname': 'y' })
  const diff = await dirtyDiffLocalGitSession(session)
  expect(diff).toMatchObject({
    name_status: 'M\tREADME.md\nA\tnew/café.txt\nA\ttab\tname',
    diff_stat: expect.stringMatching(/README\.md.*\n[^]*\n2 untracked files$/),
    diff_patch: expect.stringMatching(/\+two\n[^]*\+x{8000}x*\n…\(truncated\)$/),
    head_branch: 'work',
    changed_files_count: 3,
  })
  expect(diff.success && diff.diff_patch.length).toBeLessThanOrEqual(10_013)
  expect(truncateCommitDraftPatch('abcdef', 3)).toBe('abc\n…(truncated)')
  expect(truncateCommitDraftPatch('abc', 3)).toBe('abc')
})

test('a file is read as its last commit has it', async () => {
  const { worktree } = await startSession()
  writeFiles(worktree, { 'README.md': 'two\n', 'new.txt': '' })
  const content = 'one\n'
  expect(await readAtHead('\\README.md')).toEqual({ success: true, content, missing: false })
  expect(await readAtHead('new.txt')).toEqual({ success: true, content: '', missing: true })
  expect(await readAtHead('../README.md')).toEqual({ success: false, error: 'invalid path' })
})

test('a path goes back to its last commit, and no other does', async () => {
  const { worktree } = await startSession({
    'img[1].png': 'one',
    'img1.png': 'one',
    'gone.txt': 'one',
    'docs/a': '',
  })
  writeFiles(worktree, {
    'img[1].png': 'two',
    'img1.png': 'two',
    'café.txt': '',
    'staged.txt': '',
    'docs/b': '',
  })
  rmSync(join(worktree, 'gone.txt'))
  gitAs(worktree, 'add', 'staged.txt')
  const steps: [string, string[]][] = [
    ['img[1].png', ['D gone.txt', 'M img1.png', 'A  staged.txt', '?? café.txt', '?? docs/b']],
    ['café.txt', ['D gone.txt', 'M img1.png', 'A  staged.txt', '?? docs/b']],
    ['staged.txt', ['D gone.txt', 'M img1.png', '?? docs/b']],
    ['/gone.txt', ['M img1.png', '?? docs/b']],
    ['docs', ['M img1.png']],
  ]
  for (const [path, left] of steps) {
    expect(await restore(path)).toEqual({ success: true })
    const status = gitAs(worktree, '-c', 'core.quotePath=false', 'status', '--porcelain').split('\n')
    expect(status.map((line) => line.trim())).toEqual(left)
  }
  expect(readdirSync(join(worktree, 'docs'))).toEqual(['a'])
})

test('a restore never leaves the worktree, nor touches what git keeps', async () => {
  const { worktree, folder, replaceGit } = await startSession()
  writeFiles(folder, { 'outside/file': '' })
  symlinkSync(join(folder, 'outside'), join(worktree, 'link'))
  for (const path of ['../s1/README.md', 'link/file', '.git', '.Git/config', '.orvel/x', 'a\0b', ''])
    expect(await restore(path)).toEqual({ success: false, error: 'invalid path' })
  expect(await restore('link')).toEqual({ success: true })
  expect(existsSync(join(folder, 'outside/file'))).toBe(true)

  // A git that can't tell whether a file is committed must not have it deleted.
  writeFiles(worktree, { 'README.md': 'two\n' })
  replaceGit('exit 1')
  expect(await restore('README.md')).toMatchObject({ success: false })
  expect(readFileSync(join(worktree, 'README.md'), 'utf8')).toBe('two\n')
})

test('a session gets a worktree on a branch of the remote', async () => {
  const { root, worktree, remote, sync, push: colleaguePushes } = startGitProject()
  expect(await checkout('feature')).toEqual({
    success: false,
    error: `project clone missing at ${root} — open the project to clone first`,
  })
  await sync()
  const base = gitAs(remote, 'rev-parse', 'main')
  gitAs(remote, 'checkout', '-b', 'feature')
  const first = colleaguePushes({ 'a.txt': '' })
  const answer = {
    success: true,
    worktree_path: worktree,
    branch_name: 'feature',
    base_commit_sha: base,
    head_commit_sha: first,
  }
  // Two windows ask at once.
  expect(await Promise.all([checkout('feature'), checkout('feature')])).toEqual([answer, answer])
  expect(await checkout('feature', 's2')).toEqual({
    success: false,
    error: "branch 'feature' is already checked out in another worktree",
  })
  expect(await checkout('nowhere', 's2')).toEqual({
    success: false,
    error: "branch 'nowhere' not found on origin or locally",
  })
  expect(await checkout('--force', 's2')).toEqual({ success: false, error: 'invalid branch name: --force' })

  gitAs(root, 'worktree', 'remove', worktree)
  const rewritten = colleaguePushes({ 'a.txt': 'anew' }, '--amend')
  expect(await checkout('feature')).toEqual({ ...answer, head_commit_sha: rewritten })
})

test('a worktree that git no longer knows is made anew, and what lay in it is kept', async () => {
  const { root, worktree, remote } = await startSession()
  gitAs(remote, 'branch', 'feature')
  writeFiles(worktree, { 'unsaved.txt': 'mine' })
  rmSync(join(root, '.git/worktrees'), { recursive: true })
  expect(await checkout('feature')).toMatchObject({ success: true, branch_name: 'feature' })
  expect(readdirSync(worktree).sort()).toEqual(['.git', 'README.md'])
  const [kept = ''] = readdirSync(dirname(worktree)).filter((name) => name.startsWith('s1.kept-'))
  expect(readFileSync(join(dirname(worktree), kept, 'unsaved.txt'), 'utf8')).toBe('mine')
})
