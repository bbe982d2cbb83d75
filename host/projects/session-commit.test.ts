/*
 * Changes the worktree of a started session, commits or renames through the host's functions, and
 * then asks git what came of it. `commit` is given no folder: it works on the session that the
 * test has started, so `startSession` has to come first. The number in `dirty_committed` counts
 * the entries of a git status, not files. Several tests walk through refusals in a fixed order,
 * where settling one obstacle lets the next commit meet another.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { asOffered, statusLocalGitSession } from './project-git-session'
import { dirtyDiffLocalGitSession } from './session-changes'
import { renameLocalGitSessionBranch } from './session-commit'
import { author, commit, gitAs, session, startSession, writeFiles } from './testing'

// Git looks for a repository in the parent folders too. Without its `.git`, the worktree would
// pass for a part of the project clone, and a commit would land there.
test('a folder without a repository of its own is not taken for the one around it', async () => {
  const { worktree, root } = await startSession()
  rmSync(join(worktree, '.git'))
  // Gives a commit that went astray something to take in; otherwise the log of the clone would
  // look right either way.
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
  // The name in the configuration stands for the machine's own. It must turn up neither as author
  // nor as committer.
  gitAs(worktree, 'config', 'user.name', 'root')
  // Three files make two entries: git status names the new folder `new/` once, not the two files
  // in it.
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
  // The second request waits for the first and counts only then, so it finds 0 entries. Counting
  // before waiting would have both find 1, and the later commit would fail with nothing left to
  // take in.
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
  // Both branches changed the same line, so git stops with a conflict, and `gitAs` throws because
  // the command failed.
  expect(() => gitAs(worktree, 'merge', 'work')).toThrow('merge work')
  expect(await commit()).toEqual({ success: false, error: expect.stringContaining('in "README.md"') })
  write('both\n')
  // Nobody has run `git add` here. Writing the file without conflict markers is decision enough,
  // and the one unmerged path counts as one entry.
  expect(await commit()).toEqual({ success: true, dirty_committed: 1 })
})

test('no version of a file that a merge has left undecided is published or lost', async () => {
  // The zero byte makes git treat the pictures as binary, so a conflict leaves no markers in them.
  // With `-diff`, `lock.json` counts as binary in diffs although the merge does write markers into
  // it, so a search that relies on diffs would pass it over.
  const files = (text: string) => ({
    'notes.txt': `${text}\n`,
    'lock.json': `${text}\n`,
    'logo.png': `\0${text}`,
    'old.png': `\0${text}`,
  })
  const { worktree, push, sync } = await startSession({
    ...files('one'),
    '.gitattributes': 'lock.json -diff',
  })
  writeFiles(worktree, files('mine'))
  await commit()
  push(files('theirs'))
  await sync()
  rmSync(join(worktree, 'old.png'))
  expect(() => gitAs(worktree, 'merge', 'main')).toThrow('merge main')
  // Expects a refusal that names the given path. The calls depend on their order, as each file is
  // settled before the next is asked for.
  const asksFor = async (path: string) =>
    expect(await commit()).toEqual({ success: false, error: expect.stringContaining(`"${path}"`) })
  await asksFor('lock.json')
  writeFiles(worktree, { 'lock.json': 'both\n' })
  await asksFor('notes.txt')
  // A text about merges may hold such a line.
  writeFiles(worktree, { 'notes.txt': '<<<<<<< HEAD\n' })
  // Adding the file is a decision too. It takes the path out of git's list of unmerged ones, so
  // the line that looks like a marker no longer matters.
  gitAs(worktree, 'add', 'notes.txt')
  await asksFor('logo.png')
  // This writes their version into the worktree but leaves the path unmerged in the index, so the
  // changed content has to be recognised as the choice.
  gitAs(worktree, 'checkout', '--theirs', 'logo.png')
  // It was deleted before anybody knew what the others had made of it.
  await asksFor('old.png')
  gitAs(worktree, 'rm', 'old.png')
  // All four files differ from the last commit of the session: two rewritten, one taken from the
  // others, one deleted.
  expect(await commit()).toEqual({ success: true, dirty_committed: 4 })
  expect(gitAs(worktree, 'show', 'HEAD:logo.png')).toBe('\0theirs')
})

test('a merge in which all of one’s own is kept can be concluded', async () => {
  const { worktree, push, sync } = await startSession()
  push({ 'README.md': 'theirs\n' })
  await sync()
  // The strategy `ours` keeps the tree exactly as it was, so git status lists nothing. The count
  // of 1 comes from the merge still being open, without which the commit would be skipped.
  gitAs(worktree, 'merge', '--no-commit', '--no-ff', '--strategy=ours', 'main')
  const status = async () => asOffered(await statusLocalGitSession(session), session)
  expect(await status()).toMatchObject({ dirty_count: 1 })
  expect(await commit()).toMatchObject({ success: true })
  expect(await status()).toMatchObject({ dirty_count: 0 })
  // No commit of `main` is missing from the branch, so the merge was concluded with both its
  // parents.
  expect(gitAs(worktree, 'log', '..main')).toBe('')
})

test('a repository in the worktree is neither left out nor published as a mere name', async () => {
  const { worktree } = await startSession()
  gitAs(worktree, 'init', 'tools/library')
  writeFiles(worktree, { 'tools/library/code.js': 'code', 'new.txt': '' })
  const refusal = { success: false, error: expect.stringContaining('Remove "tools/library/.git"') }
  expect(await commit()).toEqual(refusal)
  // With a commit of its own, the inner repository could be added, but as a link to that commit
  // and without its files. Before, `git add` would have failed on it.
  gitAs(join(worktree, 'tools/library'), 'commit', '--allow-empty', '-m', 'Its own')
  expect(await commit()).toEqual(refusal)
  // Now the link is staged already, and the refusal has to come all the same.
  gitAs(worktree, 'add', '-A')
  expect(await commit()).toEqual(refusal)
  rmSync(join(worktree, 'tools/library/.git'), { recursive: true })
  expect(await commit()).toEqual({ success: true, dirty_committed: 2 })
  // The link staged above has given way to the file itself.
  expect(gitAs(worktree, 'show', 'HEAD:tools/library/code.js')).toBe('code')
})

test.each(['', '\0'.repeat(99)])(
  'an index that a power cut has damaged holds up no session',
  async (damaged) => {
    const { root, worktree } = await startSession()
    writeFiles(worktree, { 'new.txt': '' })
    // The index of a linked worktree lies in the clone, under the name of the worktree.
    writeFiles(root, { '.git/worktrees/s1/index': damaged })
    // Both requests meet the damaged index at the same time, so neither may spoil the recovery of
    // the other.
    const [status, changes] = await Promise.all([
      statusLocalGitSession(session),
      dirtyDiffLocalGitSession(session),
    ])
    // The one change is the new file. Had the index merely been replaced by one without entries,
    // the committed files would show as deleted.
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
  // Git takes the repository that is already in `library`, so nothing is fetched from the address.
  gitAs(worktree, 'submodule', 'add', 'https://git.example/team/library.git', 'library')
  // The two entries are `.gitmodules` and the link to the commit of the submodule.
  expect(await commit()).toEqual({ success: true, dirty_committed: 2 })
  writeFiles(submodule, { 'built.js': '' })
  // A new file inside the submodule doesn't move the commit it stands at, so there is nothing to
  // commit here.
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
  // The branch `better` is gone now. The next rename asks for it, doesn't find it, and so renames
  // the branch that is checked out.
  gitAs(worktree, 'branch', '-m', 'name-of-the-agent')
  expect(await rename('better', 'good')).toEqual({ success: true })
  expect(await rename('', 'best')).toEqual({ success: true })
  expect(gitAs(worktree, 'branch', '--show-current')).toBe('best')
  expect(await rename('best', ' ')).toEqual({ success: false, error: 'New branch name is required' })
  // Makes `best` look published without a remote being asked. `best/of-all` begins with `best/`,
  // and git can't hold both names side by side, so the rename is refused before the local branch
  // is touched.
  gitAs(worktree, 'update-ref', 'refs/remotes/origin/best', 'HEAD')
  expect(await rename('best', 'best/of-all')).toEqual({
    success: false,
    error: expect.stringContaining('beside the branch "best"'),
  })
})
