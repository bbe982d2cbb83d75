/*
 * These tests drive `ensureLocalGitClone` from outside, through the `sync` that `startGitProject`
 * hands out, against real git and a remote on the same disk. Most follow one path: sync once to
 * get a clone, `push` to the remote or disturb the clone, sync again, then compare the answer and
 * what lies on the disk. Where a moment must be caught or a command must fail, `replaceGit` puts a
 * shell script in front of the real git, and `realGit` restores it. `withSession` adds a worktree
 * with committed, staged and unsaved work, whose survival `expectAllWork` checks at the end.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import {
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import { projectWorktreesStashPath } from '../workspace-paths'
import { ensureOrvelGitExclude } from './git-clone'
import { readProjectFile, writeProjectFile } from './local-files'
import { gitAs, PUBLIC_URL, startGitProject, writeFiles } from './testing'

/**
 * `downloaded` is 1 for a run that has cloned or moved the checkout, however many files came with
 * it. It doesn't count files.
 */
const done = { success: true, downloaded: 1, skipped: 0, deleted: 0 }
const unchanged = { ...done, downloaded: 0, skipped: 1 }
/**
 * It has no `error`: tests either spread it and add the sentence they expect, or use
 * `toMatchObject`, which lets an error through.
 */
const failed = { success: false, downloaded: 0, skipped: 0, deleted: 0 }

test('clones a project, then follows its remote', async () => {
  const { root, sync, push, startSession } = startGitProject({
    'README.md': 'one\n',
    'lines.txt': 'one\ntwo\n',
    '.gitignore': '.env\n',
  })
  expect(await sync()).toEqual(done)
  // Both URLs are written without credentials, since agents can read the clone's settings.
  expect(gitAs(root, 'config', '--get-regexp', 'remote.origin.*url').split('\n')).toEqual([
    `remote.origin.url ${PUBLIC_URL}`,
    `remote.origin.pushurl ${PUBLIC_URL}`,
  ])
  expect(await sync()).toEqual(unchanged)

  // The session branches off before the remote moves on, so that the last check can tell whether
  // the two histories still share their starting point.
  const worktree = startSession()
  writeFiles(worktree, { 'work.txt': '' })
  gitAs(worktree, 'add', '-A')
  gitAs(worktree, 'commit', '-m', 'Session work')
  // A case for each way a local file can meet the pull: README.md differs on both sides, lines.txt
  // differs in line ends alone, new.txt collides with a new remote file, same.txt equals one,
  // own.txt meets nothing, docs is a file where the remote has a folder, and .env is ignored here
  // but tracked there.
  writeFiles(root, {
    'README.md': 'changed here\n',
    'lines.txt': 'one\r\ntwo\r\n',
    'new.txt': 'mine\n',
    'same.txt': 'same\n',
    'own.txt': '',
    docs: 'my notes\n',
    '.env': 'KEY=mine\n',
  })
  const tip = push({
    '.gitignore': '',
    '.env': 'KEY=theirs\n',
    'README.md': 'two\n',
    'new.txt': 'theirs\n',
    'same.txt': 'same\n',
    'docs/a.md': '',
    'docs/b.md': '',
  })
  expect(await sync()).toEqual(done)
  expect(gitAs(root, 'rev-parse', 'HEAD')).toBe(tip)
  expect(readFileSync(join(root, 'README.md'), 'utf8')).toBe('two\n')
  // Git lists these by path, capitals before small letters, so the contents come in the order of
  // .env, README.md, docs, new.txt and own.txt. The first four are copies set aside. lines.txt and
  // same.txt leave no copy, as nothing of theirs would be lost. The emptied .gitignore hides none
  // of them.
  const others = gitAs(root, 'ls-files', '--others', '--exclude-standard').split('\n')
  expect(others.map((name) => readFileSync(join(root, name), 'utf8'))).toEqual([
    'KEY=mine\n',
    'changed here\n',
    'my notes\n',
    'mine\n',
    '',
  ])
  // The session still knows where it left the main branch.
  expect(gitAs(worktree, 'diff', '--name-only', 'main...HEAD')).toBe('work.txt')
})

// A file saved through `writeProjectFile` is treated differently from one changed by other means:
// it stays in place as a local change instead of being set aside at the next pull.
test('what is written into the main checkout keeps its place until the remote has something newer', async () => {
  const { root, sync, push } = startGitProject({ 'README.md': 'one\n', 'other.md': '' })
  await sync()
  const file = { workspaceId: 'w1', projectId: 'p1', path: 'README.md' }
  await writeProjectFile({ ...file, content: 'mine\n' })
  const status = () => gitAs(root, 'status', '--porcelain')
  // This deletion was not made through the app's own writer, so the next sync puts other.md back.
  // The status then names README.md alone, though the remote has nothing new.
  rmSync(join(root, 'other.md'))
  expect([await sync(), status()]).toEqual([unchanged, 'M README.md'])
  push({ 'other.md': 'two\n' })
  expect([await sync(), status()]).toEqual([done, 'M README.md'])
  expect(readFileSync(join(root, 'README.md'), 'utf8')).toBe('mine\n')
  // Now the remote changes the very file that was saved here. Its version takes the place, and the
  // saved one remains beside it under a name ending in `.kept-` and a number.
  push({ 'README.md': 'two\n' })
  expect([await sync(), status()]).toEqual([done, expect.stringMatching(/^\?\? README\.md\.kept-\d+$/)])
})

// The script lets `reset --hard` fail. For `checkout --force` it runs the real git without `exec`,
// so that the shell lives on, cuts README.md down to the single letter `t` and reports failure.
test('a file that a full disk has cut off in a pull arrives whole once there is room', async () => {
  const { root, sync, push, replaceGit, realGit } = startGitProject()
  await sync()
  push({ 'README.md': 'two\n' })
  // Git then goes on to the new commit all the same.
  replaceGit(`case "$*" in *" reset --hard "*) exit 1 ;; *" checkout --force "*)
  ${realGit.replace('exec ', '')}; printf t > ${root}/README.md; exit 1 ;;
esac
${realGit}`)
  expect(await sync()).toMatchObject(failed)
  replaceGit(realGit)
  // No new commit is left to fetch, hence `unchanged`. The sync must still notice the cut-off
  // file, or it would stay that way until the remote changed it.
  expect(await sync()).toEqual(unchanged)
  expect(readFileSync(join(root, 'README.md'), 'utf8')).toBe('two\n')
})

test('what is saved while a pull puts its files in place stays', async () => {
  const { folder, root, sync, push, replaceGit, realGit } = startGitProject()
  await sync()
  push({ 'README.md': 'two\n' })
  // Two files serve as signals between test and script: the script creates `begun` when git is
  // about to replace files, then waits until the test creates `goOn`.
  const [begun, goOn] = [join(folder, 'begun'), join(folder, 'go-on')]
  replaceGit(`case "$*" in *"reset --hard"*)
  touch ${begun}; while [ ! -e ${goOn} ]; do sleep 0.01; done ;;
esac
${realGit}`)
  const pulled = sync()
  await vi.waitFor(() => expect(existsSync(begun)).toBe(true), { timeout: 30_000 })
  const file = { workspaceId: 'w1', projectId: 'p1', path: 'README.md' }
  // This must not be awaited yet: the save waits for the pull, and the pull waits for `goOn`,
  // which is written only further down.
  const saved = writeProjectFile({ ...file, content: 'mine\n' })
  // Reads go on meanwhile, and give a write the time to do harm.
  for (let read = 0; read < 20; read++) expect(await readProjectFile(file)).toMatchObject({ success: true })
  writeFileSync(goOn, '')
  // The save lands after the pull's files, so its 5 bytes, `mine` and a line end, are what
  // remains.
  expect([await pulled, await saved]).toEqual([done, { success: true, bytesWritten: 5 }])
  expect(readFileSync(join(root, 'README.md'), 'utf8')).toBe('mine\n')
})

test('what was committed in the main checkout and published nowhere counts as written there', async () => {
  const { root, sync, push } = startGitProject({ 'README.md': 'one\n' })
  await sync()
  push({ 'README.md': 'two\n' })
  await sync()
  // Written anew, the remote's history no longer holds what is checked out here.
  push({ 'README.md': 'three\n' }, '--amend')
  await sync()
  // The checked-out commit is no longer in the remote's history, but it did come from there.
  // Taking it for local work would leave `two` behind as a change.
  expect(gitAs(root, 'status', '--porcelain')).toBe('')
  writeFiles(root, { 'README.md': 'mine\n', 'new.txt': 'mine, too\n' })
  gitAs(root, 'add', '-A')
  gitAs(root, 'commit', '-m', 'My work')
  // Nothing was pushed since the last sync. The answer is `done` because the local commit had
  // moved HEAD, and the sync moves it back to the remote's commit.
  expect(await sync()).toEqual(done)
  // The content of the local commit is now uncommitted: README.md shows as modified, and new.txt,
  // which the remote doesn't know, as untracked.
  expect(gitAs(root, 'status', '--porcelain')).toBe('M README.md\n?? new.txt')
  const files = ['README.md', 'new.txt'].map((name) => readFileSync(join(root, name), 'utf8'))
  expect(files).toEqual(['mine\n', 'mine, too\n'])
})

test('what stands in the place of a file or folder that somebody has removed is kept beside it', async () => {
  const { root, sync } = startGitProject({ notes: '', 'docs/a.md': '', 'docs/b.md': '' })
  await sync()
  rmSync(join(root, 'notes'))
  rmSync(join(root, 'docs'), { recursive: true })
  // Both directions are covered: a folder where the file `notes` was, and a file where the folder
  // `docs` was. The tracked ones return, so these have to make way.
  writeFiles(root, { 'notes/today.md': 'mine', docs: 'mine, too' })
  expect(await sync()).toEqual(unchanged)
  expect(gitAs(root, 'ls-files', '--deleted')).toBe('')
  const others = gitAs(root, 'ls-files', '--others').split('\n')
  expect(others.map((name) => readFileSync(join(root, name), 'utf8'))).toEqual(['mine, too', 'mine'])
})

test('a file that the remote has renamed by a capital alone is not in its own way', async () => {
  const { root, remote, push, sync } = startGitProject({ 'README.md': 'one\n' })
  await sync()
  gitAs(remote, 'mv', 'README.md', 'Readme.md')
  push({ 'Readme.md': 'two\n' })
  // What a disk shows for which both names are the same.
  gitAs(root, 'config', 'core.ignoreCase', 'true')
  // With a hard link both names lead to the same file, so a check by name finds `Readme.md`
  // occupied by what is really the old README.md. Setting that aside would leave a needless copy.
  linkSync(join(root, 'README.md'), join(root, 'Readme.md'))
  expect(await sync()).toEqual(done)
  expect(readdirSync(root)).toEqual(['.git', 'Readme.md'])
})

test('the git of an agent writes the line ends that the host expects, whatever its user has set', async () => {
  const { folder, sync, startSession } = startGitProject()
  await sync()
  writeFiles(folder, { settings: '[core]\nautocrlf = true\n' })
  vi.stubEnv('GIT_CONFIG_GLOBAL', join(folder, 'settings'))
  // Git would write `\r\n` here if the user's setting counted. The `-c` options after `clone` are
  // stored in the clone's own settings, which outrank the global ones.
  expect(readFileSync(join(startSession(), 'README.md'), 'utf8')).toBe('one\n')
})

test('a submodule that somebody has fetched stays as it is, and its host never sees the token', async () => {
  const { root, remote, push, sync } = startGitProject()
  const submodule = join(remote, 'library')
  gitAs(remote, 'init', submodule)
  // Each call gives the submodule a new commit and lets the remote's project point to it, so a
  // pull sees the submodule change.
  const move = () => {
    gitAs(submodule, 'commit', '--allow-empty', '-m', 'A step')
    push({ '.gitmodules': `[submodule "library"]\npath = library\nurl = ${submodule}\n` })
  }
  move()
  await sync()
  gitAs(root, 'clone', submodule, 'library')
  // This is the last state of the submodule's remote that was fetched. It would move if a pull
  // also fetched inside the submodule.
  const known = () => gitAs(join(root, 'library'), 'rev-parse', 'origin/HEAD')
  const before = known()
  move()
  // The second answer matters as much as the first: the submodule still stands on its older
  // commit, and that must not count as something to bring up to date at each sync.
  for (const answer of [done, unchanged]) expect(await sync()).toEqual(answer)
  expect(readdirSync(root)).toEqual(['.git', '.gitmodules', 'README.md', 'library'])
  expect(known()).toBe(before)
})

test('a merge that somebody has begun in the main checkout stops no pull', async () => {
  const { root, sync, push } = startGitProject()
  await sync()
  gitAs(root, 'checkout', '-b', 'other')
  writeFiles(root, { 'README.md': 'other\n' })
  gitAs(root, 'commit', '-am', 'Other')
  gitAs(root, 'checkout', 'main')
  writeFiles(root, { 'README.md': 'mine\n' })
  gitAs(root, 'commit', '-am', 'Mine')
  // Both branches changed README.md, so the merge stops with a conflict and leaves the checkout in
  // the middle of it.
  expect(() => gitAs(root, 'merge', 'other')).toThrow('merge other')
  const tip = push({ 'new.txt': '' })
  expect(await sync()).toEqual(done)
  expect(gitAs(root, 'rev-parse', 'HEAD')).toBe(tip)
  // An unfinished conflict would show as `UU`. Only an ordinary local change is left.
  expect(gitAs(root, 'status', '--porcelain')).toBe('M README.md')
})

test('a session that works on the main branch itself keeps it', async () => {
  const { root, worktree, sync, push } = startGitProject()
  await sync()
  gitAs(root, 'checkout', '-b', 'other')
  // Git lets a branch be checked out in one worktree at a time, so the main checkout has to leave
  // `main` first. The sync then has to bring it to the new commit without moving the branch under
  // the session.
  gitAs(root, 'worktree', 'add', worktree, 'main')
  gitAs(worktree, 'commit', '--allow-empty', '-m', 'Session work')
  const tip = push({ 'README.md': 'two\n' })
  expect(await sync()).toEqual(done)
  expect(gitAs(root, 'rev-parse', 'HEAD')).toBe(tip)
  expect(gitAs(worktree, 'log', '-1', '--format=%s')).toBe('Session work')
})

/** A clone with a session that has committed, staged and unsaved work. */
async function withSession() {
  const project = startGitProject()
  await project.sync()
  const worktree = project.startSession()
  writeFiles(worktree, { 'committed.txt': '' })
  gitAs(worktree, 'add', '-A')
  gitAs(worktree, 'commit', '-m', 'Session work')
  writeFiles(worktree, { 'staged.txt': '' })
  gitAs(worktree, 'add', '-A')
  writeFiles(worktree, { 'new.txt': '' })
  const commit = gitAs(worktree, 'rev-parse', 'HEAD')
  // Call it once per project, as it commits the staged file and so moves HEAD. That commit also
  // proves that the worktree is still tied to a working repository, and the three dots in
  // `main...HEAD` need a common ancestor: if the histories had come apart, git would fail here.
  const expectAllWork = () => {
    expect(gitAs(worktree, 'rev-parse', 'HEAD')).toBe(commit)
    expect(gitAs(worktree, 'status', '--porcelain').split('\n')).toEqual(['A  staged.txt', '?? new.txt'])
    gitAs(worktree, 'commit', '-m', 'Staged work')
    expect(gitAs(worktree, 'diff', '--name-only', 'main...HEAD')).toBe('committed.txt\nstaged.txt')
  }
  return { ...project, expectAllWork }
}

test.each([
  ['HEAD', ''],
  ['config', '\0\0\0'],
  ['packed-refs', 'half a li'],
])('a clone with a damaged %s is replaced; the work of sessions stays', async (file, damage) => {
  const { root, sync, push, expectAllWork } = await withSession()
  // Two pushes put the session's starting point out of reach of the new clone, which is made with
  // `--depth 1` and holds the last commit alone. `joinHistory` has to close the gap.
  push({ 'README.md': 'two\n' })
  const tip = push({ 'README.md': 'three\n' })
  writeFileSync(join(root, '.git', file), damage)
  expect(await sync()).toEqual(done)
  expect(gitAs(root, 'rev-parse', 'HEAD')).toBe(tip)
  expectAllWork()
  // Neither the stash for the worktrees nor a temporary `.orvel-clone-` folder may remain beside
  // the project.
  expect(readdirSync(dirname(root))).toEqual([basename(root)])
})

test.each([
  ['HEAD', []],
  // Without the list of its files git can't tell old ones from those of somebody.
  ['index', ['', '']],
])('with a damaged %s, what somebody has written into a clone stays', async (file, old) => {
  const { root, remote, sync, push } = startGitProject({
    'README.md': 'one\n',
    'docs/a.md': '',
    'old.md': '',
  })
  await sync()
  writeFiles(root, { 'README.md': 'mine\n', 'docs/b.md': 'mine, too\n', '.env': 'KEY=mine\n' })
  // HEAD is emptied in both cases, so that the clone counts as unusable. For `index` that file is
  // emptied as well.
  writeFiles(root, { '.git/HEAD': '', [`.git/${file}`]: '' })
  rmSync(join(remote, 'old.md'))
  push({ 'docs/a.md': 'two\n' })
  // The first attempt has to fail with the remote out of reach: what somebody has written must
  // survive the tidying up after a failed clone, too.
  renameSync(remote, `${remote}-gone`)
  expect(await sync()).toMatchObject(failed)
  renameSync(`${remote}-gone`, remote)
  expect(await sync()).toEqual(done)
  expect(readFileSync(join(root, 'README.md'), 'utf8')).toBe('one\n')
  // With the index intact, git can tell that old.md and docs/a.md were untouched, and they go.
  // Without it both are kept to be on the safe side, which gives the two empty contents in `old`.
  // The contents are sorted because the names of the copies vary.
  const others = gitAs(root, 'ls-files', '--others').split('\n')
  expect(others.map((name) => readFileSync(join(root, name), 'utf8')).toSorted()).toEqual([
    ...old,
    'KEY=mine\n',
    'mine\n',
    'mine, too\n',
  ])
  expect(readdirSync(join(root, '.git')).join()).not.toContain('.kept-')
})

test.each(['.orvel', '.ORVEL/worktrees', '.orvel/worktrees/s2/HEAD'])(
  'a repository with a link at %s can neither take the place of sessions nor lead them elsewhere',
  async (link) => {
    const { root, remote, push, sync, expectAllWork } = await withSession()
    mkdirSync(dirname(join(remote, link)), { recursive: true })
    symlinkSync(tmpdir(), join(remote, link))
    push({})
    // The refusal names the path as the remote spells it, also for `.ORVEL`, which is the same
    // folder as `.orvel` on a disk that ignores case.
    const refusal = { ...failed, error: expect.stringContaining(`has a file at "${link}"`) }
    expect(await sync()).toEqual(refusal)
    expectAllWork()
    // Without the folder the next sync takes the way of a new clone instead of a pull. Both ways
    // must refuse, and the second must not leave a project folder behind.
    rmSync(root, { recursive: true })
    expect(await sync()).toEqual(refusal)
    expect(existsSync(root)).toBe(false)
  },
)

test('a crafted tree reaches no file beside the project', async () => {
  const { root, remote, sync } = startGitProject()
  await sync()
  const beside = join(dirname(root), 'beside.txt')
  writeFileSync(beside, 'of the user')
  // `--literally` makes git store the object without checking its form. Its usual commands would
  // not accept a tree with an entry named `..`.
  const write = (type: string, content: Buffer) => {
    const args = ['-C', remote, 'hash-object', '-w', '--literally', '-t', type, '--stdin']
    return execFileSync('git', args, { input: content, encoding: 'utf8' }).trim()
  }
  // An entry of a tree is its mode, a space, its name, a zero byte and the hash as raw bytes,
  // hence the conversion from hex.
  const tree = (mode: string, name: string, hash: string) =>
    write('tree', Buffer.concat([Buffer.from(`${mode} ${name}\0`), Buffer.from(hash, 'hex')]))
  const inBeside = tree('100644', 'a', write('blob', Buffer.from('theirs')))
  // Read from the outside in, the path is `../beside.txt/a`: writing it out would turn the user's
  // file beside the project into a folder.
  const crafted = tree('40000', '..', tree('40000', 'beside.txt', inBeside))
  gitAs(remote, 'reset', '--soft', gitAs(remote, 'commit-tree', crafted, '-p', 'HEAD', '-m', 'Crafted'))
  expect(await sync()).toMatchObject({ success: false })
  expect(readFileSync(beside, 'utf8')).toBe('of the user')
})

test('a clone that fails leaves the work of sessions and nothing else', async () => {
  const { root, remote, sync, expectAllWork } = await withSession()
  renameSync(remote, `${remote}-gone`)
  // An empty HEAD makes the clone unusable, so the sync tries to clone anew, from a remote that is
  // gone.
  writeFileSync(join(root, '.git/HEAD'), '')
  const answer = await sync()
  expect(answer).toEqual({ ...failed, error: expect.stringContaining('not appear to be a git repository') })
  expect(JSON.stringify(answer)).not.toMatch(/secret|c2VjcmV0/)
  // README.md is gone, as the remote can supply it again. `.git` stays with `.orvel` because the
  // commits of the sessions are in it.
  expect(readdirSync(root).sort()).toEqual(['.git', '.orvel'])
  renameSync(`${remote}-gone`, remote)
  expect(await sync()).toEqual(done)
  expectAllWork()
})

test('a clone that fails leaves the one that an agent has made meanwhile', async () => {
  const { folder, root, remote, sync, replaceGit, realGit } = startGitProject()
  const agents = join(folder, 'agents')
  gitAs(folder, 'clone', remote, agents)
  writeFiles(agents, { 'new.txt': 'of the agent' })
  mkdirSync(dirname(root), { recursive: true })
  // The script stands for an agent that finishes first: it moves a complete clone into place, then
  // lets the host's own clone fail. `tidyUp` has to look again before it wipes the folder, or
  // new.txt would be lost.
  replaceGit(`case "$*" in *" clone "*) mv ${agents} ${root}; exit 1 ;; esac\n${realGit}`)
  expect(await sync()).toEqual({ ...failed, error: expect.stringContaining('Command failed: git') })
  expect(gitAs(root, 'status', '--porcelain')).toBe('?? new.txt')
})

type Push = ReturnType<typeof startGitProject>['push']

// Each function leaves the folders as they would be if the application ended between two steps of
// `replaceClone`.
test.each<[string, (root: string, stash: string, push: Push) => void]>([
  ['the repository was moved away', (root, stash) => renameSync(join(root, '.git'), join(stash, '.git'))],
  [
    'everything was moved away',
    (root, stash) => {
      renameSync(join(root, '.git'), join(stash, '.git'))
      renameSync(join(root, '.orvel'), join(stash, '.orvel'))
    },
  ],
  [
    'the new clone was in its place',
    (root, stash, push) => {
      renameSync(join(root, '.git'), join(stash, '.git'))
      renameSync(join(root, '.orvel'), join(stash, '.orvel'))
      // The session's starting point is missing from this shallow clone. As the clone itself is
      // usable, the next run takes the way of a pull, which therefore has to call `joinHistory`
      // too.
      push({ 'README.md': 'two\n' })
      push({ 'README.md': 'three\n' })
      gitAs(root, 'clone', '--depth', '1', PUBLIC_URL, 'new')
      renameSync(join(root, 'new/.git'), join(root, '.git'))
    },
  ],
])('an application that was ended when %s goes on from there', async (_, end) => {
  const { root, sync, push, expectAllWork } = await withSession()
  const stash = projectWorktreesStashPath(root)
  mkdirSync(stash)
  // A half-finished clone of the earlier run also lies there, and must not get in the way.
  writeFiles(dirname(root), { [`.orvel-clone-${basename(root)}.1/half`]: '' })
  end(root, stash, push)
  expect(await sync()).toMatchObject({ success: true })
  expectAllWork()
  expect(existsSync(stash)).toBe(false)
})

// When git itself fails, nothing is known about the clone. `isUsableGitCheckout` must then throw
// instead of answering false, since false leads to the clone being replaced.
test.each([
  ['does not run', 'echo "git: broken by an update" >&2; exit 1'],
  [
    'may not look',
    'case "$*" in *version*) ;; *) echo "fatal: detected dubious ownership" >&2; exit 128; esac',
  ],
  ['is killed', 'kill -9 $$'],
  // All that would replace the clone still works.
  ['is killed as it looks at the clone', 'case "$*" in *"rev-parse HEAD") kill -9 $$ ;; esac'],
  ['breaks as it looks at the clone', 'case "$*" in *"rev-parse HEAD" | --version) exit 1 ;; esac'],
])('a git that %s changes nothing', async (_, script) => {
  const { root, sync, replaceGit, realGit, expectAllWork } = await withSession()
  writeFiles(root, { 'new.txt': '' })
  // The script comes before the real git, so a command that its `case` doesn't catch still works
  // as usual.
  replaceGit(`${script}\n${realGit}`)
  expect(await sync()).toEqual({ ...failed, error: expect.stringContaining('Command failed: git') })
  expect(existsSync(join(root, 'new.txt'))).toBe(true)
  replaceGit(realGit)
  expectAllWork()
})

test('a remote that has fallen silent holds up nobody for good', async () => {
  const { sync, remote, replaceGit, realGit } = startGitProject()
  await sync()
  // The server accepts connections but sends nothing. Port 0 lets the system choose a free one.
  const silent = createServer().listen(0, '127.0.0.1')
  await once(silent, 'listening')
  // In the script below, `:+1` shortens the time limit to one second only if the host has set one.
  // Without a limit from the host the variable stays empty, and the test can't pass by accident.
  const { port } = silent.address() as AddressInfo
  // A second stands for however long it may be silent.
  replaceGit(`export GIT_HTTP_LOW_SPEED_TIME=\${GIT_HTTP_LOW_SPEED_TIME:+1}
${realGit.replace(`file://${remote}`, `http://127.0.0.1:${port}/r`)}`)
  expect(await sync()).toMatchObject({ ...failed, error: expect.stringContaining('too slow') })
  silent.close()
  replaceGit(realGit)
  expect(await sync()).toEqual(unchanged)
})

test('branches that a power cut has emptied get their commits back, those of the remote too', async () => {
  const { root, sync, push, expectAllWork } = await withSession()
  push({ 'README.md': 'two\n' })
  await sync()
  writeFiles(root, { '.git/refs/heads/work': '', '.git/refs/remotes/origin/main': '' })
  // `unchanged` shows that the remote's branch is back on its commit as well: the sync finds
  // nothing new to move to.
  expect(await sync()).toEqual(unchanged)
  expectAllWork()
})

test('a session whose HEAD a power cut has emptied stands on its branch again, or at least on its commit', async () => {
  const { root, worktree, sync, expectAllWork } = await withSession()
  const head = join(root, '.git/worktrees/s1/HEAD')
  // Another session stands on the same commit, on a branch of its own.
  gitAs(root, 'worktree', 'add', '-b', 'taken', join(root, '.orvel/worktrees/s2'), 'work')
  writeFileSync(head, '')
  expect(await sync()).toEqual(unchanged)
  // Two branches stand on this commit, but `taken` is checked out in the other session, which
  // leaves `work` as the only candidate.
  expect(readFileSync(head, 'utf8')).toBe('ref: refs/heads/work\n')
  expectAllWork()
  const commit = gitAs(worktree, 'rev-parse', 'HEAD')
  // Now `work` and `twin` are both free and on the same commit, so the right one can't be told.
  // HEAD then gets the commit itself, which loses no work.
  gitAs(root, 'branch', 'twin', commit)
  writeFileSync(head, '')
  expect(await sync()).toEqual(unchanged)
  expect(readFileSync(head, 'utf8')).toBe(`${commit}\n`)
})

test('a damaged index stops no pull, nor does the lock that a killed git has left with it', async () => {
  const { root, sync, push } = startGitProject()
  await sync()
  push({ 'README.md': 'two\n', 'new.txt': '' })
  writeFiles(root, { '.git/index': 'half', '.git/index.lock': '', 'own.txt': '' })
  // The lock is dated to one second after the start of 1970, so it can't belong to a git that is
  // still running.
  utimesSync(join(root, '.git/index.lock'), 1, 1)
  expect(await sync()).toEqual(done)
  // HEAD is intact here, unlike in the test above that empties both. The old README.md can thus be
  // recognized as unchanged, and no copy of it is set aside.
  expect(gitAs(root, 'status', '--porcelain')).toBe('?? own.txt')
})

test('a clone whose settings a power cut has emptied finds its remote again', async () => {
  const { root, sync, push } = startGitProject()
  await sync()
  push({ 'README.md': 'two\n' })
  writeFiles(root, { '.git/config': '' })
  expect(await sync()).toEqual(done)
  expect(gitAs(root, 'config', 'remote.origin.url')).toBe(PUBLIC_URL)
})

test.each(['index', 'config', 'refs/remotes/origin/main'])(
  'a lock on %s that a killed git left long ago stops no pull',
  async (locked) => {
    const { root, sync, push } = startGitProject()
    await sync()
    push({ 'README.md': 'two\n' })
    const lock = join(root, '.git', `${locked}.lock`)
    writeFileSync(lock, '')
    // A fresh lock may belong to a git at work, so the sync gives up and leaves it. Only its age,
    // set on the next line, allows its removal.
    expect(await sync()).toEqual({ ...failed, error: expect.stringContaining('File exists') })
    utimesSync(lock, 0, 0)
    expect(await sync()).toEqual(done)
  },
)

// The branch name would be read as an option if it reached git's command line. A URL without
// credentials is turned down only in `cloneBeside`, hence its different sentence.
test.each([
  [{ default_branch: '--upload-pack=touch harm' }, 'invalid branch name: --upload-pack=touch harm'],
  [
    { authenticated_clone_url: '', clone_url: PUBLIC_URL },
    'Missing GitHub App installation credentials for clone. Reconnect the Git integration.',
  ],
  [{ authenticated_clone_url: '' }, 'clone credentials missing clone URL'],
  [{ authenticated_clone_url: 5, default_branch: null }, 'clone credentials missing clone URL'],
])('credentials like %j clone nothing', async (change, error) => {
  const { credentials, sync, root } = startGitProject()
  Object.assign(credentials, change)
  expect(await sync()).toEqual({ ...failed, error })
  expect(existsSync(root)).toBe(false)
})

// The cases are an empty file, a last line without a line end, which needs one before the
// addition, and two spellings that already cover the folder and must stay byte for byte.
test.each([
  ['', '# orvel session worktrees\n.orvel/\n'],
  ['*.log', '*.log\n# orvel session worktrees\n.orvel/\n'],
  ['*.log\r\n .orvel \r\n', '*.log\r\n .orvel \r\n'],
  ['/.orvel/', '/.orvel/'],
])('git is told once to leave the sessions alone: %j', async (before, after) => {
  const folder = mkdtempSync(join(tmpdir(), 'orvel-exclude-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, '.git/info/exclude')
  writeFiles(folder, { '.git/info/exclude': before })
  // The second call has to recognize the line that the first one wrote, or the file would grow
  // with each sync.
  await ensureOrvelGitExclude(folder)
  await ensureOrvelGitExclude(folder)
  expect(readFileSync(file, 'utf8')).toBe(after)
})
