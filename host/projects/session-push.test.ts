/*
 * Publishes the commits of a session to a remote that others push to as well, and looks at both
 * sides afterwards. The remote is a repository with a worktree: `colleaguePushes` commits to the
 * branch checked out there, so tests switch it to `work` and then back to `main`. Where the remote
 * has moved on, a push first puts the session's commits on top. Some tests put a script in the
 * place of git, which notes, fails or delays certain commands and may hand the rest to `realGit`.
 * Others follow the token through command lines, hooks, filters and messages.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, utimesSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { expect, test } from 'vitest'

import { git } from './git'
import { parseInstallationAuthUrl } from './installation-auth'
import { asOffered, statusLocalGitSession } from './project-git-session'
import { commitAndPushLocalGitSession, pushLocalGitSessionBranch } from './session-push'
import { access, author, commit, gitAs, PUBLIC_URL, session, startSession, writeFiles } from './testing'

/**
 * Makes a text one word for the shell. A single quote ends the quoted part, stands escaped, and
 * opens the next: `a'b` becomes `'a'\''b'`.
 */
const quoted = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`
const push = (branchName = 'work') => pushLocalGitSessionBranch({ ...session, ...access, branchName })

test('a push publishes what is committed, on top of what others have pushed', async () => {
  const { worktree, remote, push: colleaguePushes } = await startSession()
  writeFiles(worktree, { 'a.txt': '' })
  const options = { ...session, ...access, ...author, branchName: 'work', commitMessage: 'First' }
  expect(await commitAndPushLocalGitSession(options)).toEqual({ success: true, dirty_committed: 1 })
  expect(await statusLocalGitSession(session)).toMatchObject({ ahead_count: 0, ahead_state: 'known' })

  // What the colleague commits goes to the branch checked out at the remote. It has to be left
  // again before the next push, since git by default refuses to update a branch that is checked
  // out.
  gitAs(remote, 'checkout', 'work')
  colleaguePushes({ 'b.txt': '' })
  gitAs(remote, 'checkout', 'main')
  writeFiles(worktree, { 'c.txt': '' })
  await commit('Second')
  expect(await push()).toEqual({ success: true })
  // `Second` was put on top of the colleague's commit and so has a new committer, while its author
  // stays. `First` was published before and is not rewritten.
  expect(gitAs(remote, 'log', '-3', '--format=%s, %an, %cn', 'work').split('\n')).toEqual([
    'Second, Yara Novak, Orvel',
    'Work of a colleague, Mina, Mina',
    'First, Yara Novak, Yara Novak',
  ])
  // The address with the token is used for the run and not stored as that of the remote.
  expect(gitAs(worktree, 'config', '--get-regexp', 'url')).not.toContain('secret')

  gitAs(remote, 'checkout', 'work')
  colleaguePushes({ 'd.txt': 'theirs' })
  gitAs(remote, 'checkout', 'main')
  writeFiles(worktree, { 'd.txt': 'mine' })
  await commit('Third')
  const before = gitAs(worktree, 'rev-parse', 'HEAD')
  // Both sides added `d.txt` with different content. The push gives up and takes its rebase back,
  // so the commit and the clean worktree are as before.
  expect(await push()).toEqual({ success: false, error: expect.stringContaining('(rebase conflict)') })
  expect(gitAs(worktree, 'rev-parse', 'HEAD')).toBe(before)
  expect(gitAs(worktree, 'status', '--porcelain')).toBe('')
  expect(await push('')).toEqual({ success: false, error: 'Branch name is required' })
})

test('what only a merge holds stays, in the session and at the remote', async () => {
  const { worktree, remote, push: colleaguePushes, sync } = await startSession()
  writeFiles(worktree, { 'README.md': 'mine\n' })
  await commit()
  await push()
  colleaguePushes({ 'README.md': 'theirs\n' })
  await sync()
  expect(() => gitAs(worktree, 'merge', 'main')).toThrow('merge main')
  // Neither this text of `README.md` nor `new.txt` is in any parent of the merge. A plain rebase
  // leaves merge commits out and would lose both.
  writeFiles(worktree, { 'README.md': 'both\n', 'new.txt': 'written in the merge' })
  await commit()
  gitAs(remote, 'checkout', 'work')
  // Forces the push to bring the merge together with a newer commit of the remote.
  colleaguePushes({ 'b.txt': '' })
  gitAs(remote, 'checkout', 'main')
  expect(await push()).toEqual({ success: true })
  expect(gitAs(remote, 'ls-tree', '--name-only', 'work').split('\n')).toEqual([
    'README.md',
    'b.txt',
    'new.txt',
  ])
  expect(gitAs(worktree, 'show', 'HEAD:README.md')).toBe('both')
})

test('uncommitted work that a push doesn’t touch keeps its place', async () => {
  const { worktree, remote, push: colleaguePushes } = await startSession({ 'docs/a.txt': '', 'b.txt': '' })
  await push()
  gitAs(remote, 'checkout', 'work')
  colleaguePushes({ 'b.txt': 'theirs' })
  gitAs(remote, 'checkout', 'main')
  rmSync(join(worktree, 'docs'), { recursive: true })
  // To git these are two uncommitted changes: `docs/a.txt` is deleted and `docs` is new. The
  // colleague's commit touches `b.txt` alone, so neither has to give way.
  writeFiles(worktree, { docs: 'a file by now' })
  expect(await push()).toEqual({ success: true })
  expect(readFileSync(join(worktree, 'docs'), 'utf8')).toBe('a file by now')
})

test.each(['other', ''])('what was pushed from the branch %j waits no longer', async (branch) => {
  const { worktree } = await startSession()
  // In both cases `work` is not what is checked out: either another branch is, or none.
  gitAs(worktree, 'checkout', ...(branch ? ['-b', branch] : ['--detach']))
  writeFiles(worktree, { 'new.txt': '' })
  await commit()
  const status = async () => {
    // The status is asked for the branch that the push publishes to, whatever is checked out.
    // Compared with anything else, the commit would seem to wait for ever.
    const options = { ...session, branchName: 'work' }
    return asOffered(await statusLocalGitSession(options), options)
  }
  expect(await status()).toMatchObject({ ahead_count: 1 })
  expect(await push()).toEqual({ success: true })
  expect(await status()).toMatchObject({ ahead_count: 0, ahead_state: 'known' })
})

test('where another branch takes the place of the name, a push asks for another', async () => {
  const { remote } = await startSession()
  // Git can't have a branch `team` beside one named `team/more`, as the first name would have to
  // be a folder for the second.
  gitAs(remote, 'branch', 'team')
  expect(await push('team/more')).toEqual({
    success: false,
    error: expect.stringContaining('beside the branch "team". Choose another name.'),
  })
  expect(await push('more')).toEqual({ success: true })
})

test('files with other line ends than the repository asks for hold up no push', async () => {
  const { worktree, remote } = await startSession({ 'run.bat': 'one\r\n', 'old.bat': '\r\n' })
  const add = (folder: string, path: string, content: string) => {
    writeFiles(folder, { [path]: content })
    gitAs(folder, 'add', path)
    gitAs(folder, 'commit', '-m', path)
  }
  // From here on, git would store the `.bat` files with other line ends than the commits hold. It
  // can report them as modified though nobody touched them, and a rebase refuses to start with
  // modified files.
  add(worktree, '.gitattributes', '*.bat text\n')
  await push()
  gitAs(remote, 'checkout', 'work')
  add(remote, 'theirs.txt', '')
  // The remote's own worktree has the same trouble with line ends, which could hold up a plain
  // checkout.
  gitAs(remote, 'checkout', '--force', 'main')
  // Commits `run.bat` anew with the line ends asked for, while `old.bat` stays as it was
  // throughout the push.
  add(worktree, 'run.bat', 'two\r\n')
  expect(await push()).toEqual({ success: true })
  expect(gitAs(remote, 'show', 'work:run.bat')).toBe('two')
  expect(gitAs(remote, 'show', 'work:theirs.txt')).toBe('')
})

test('an ignored file is kept beside one that others have published, and in no commit', async () => {
  const { worktree, remote, push: colleaguePushes } = await startSession({ '.gitignore': '.env\nbuild\n' })
  await push()
  gitAs(remote, 'checkout', 'work')
  // The colleague no longer ignores the files and publishes them. `.env` meets a file of the same
  // name, and `build` is a file where the session has a folder.
  colleaguePushes({ '.gitignore': '', '.env': 'KEY=theirs', build: 'theirs', 'a.txt': 'theirs' })
  gitAs(remote, 'checkout', 'main')
  const mine = { '.env': 'KEY=mine', 'build/out.js': 'mine' }
  writeFiles(worktree, { ...mine, 'a.txt': 'not committed yet' })
  const read = (path: string) => readFileSync(join(worktree, path), 'utf8')

  const refusesAndKeeps = async () => {
    // `a.txt` is in the way too, and it is not ignored, so it is work that may still be meant for
    // a commit. The push stops before any file is moved.
    expect(await push()).toEqual({ success: false, error: expect.stringContaining('Commit them') })
    expect(Object.keys(mine).map(read)).toEqual(Object.values(mine))
  }
  await refusesAndKeeps()
  expect(read('a.txt')).toBe('not committed yet')
  rmSync(join(worktree, 'a.txt'))
  // Makes the session look as if a merge were under way. The file in the way is gone, but the push
  // has to refuse even so and leave the ignored ones alone.
  gitAs(worktree, 'update-ref', 'MERGE_HEAD', 'HEAD')
  await refusesAndKeeps()
  // Ends the merge without changing index or files.
  gitAs(worktree, 'merge', '--quit')
  expect(await push()).toEqual({ success: true })
  expect(read('.env')).toBe('KEY=theirs')
  // Lists untracked files with the ignored ones among them. The kept copies have other names by
  // now, so they are recognised by their content.
  const kept = gitAs(worktree, 'ls-files', '--others').split('\n')
  expect(kept.map(read)).toEqual(Object.values(mine))
  // The copies don't show in the status, so a later commit would not take them in.
  expect(gitAs(worktree, 'status', '--porcelain')).toBe('')
})

// The number is how often the push is run. A refused login or an unknown host gets one run, a
// rejected ref a second one. The 403 in the branch name and in the commit id must not be taken for
// an answer of the server about access.
test.each([
  ["fatal: Authentication failed for 'https://git.example'", 1, /^Couldn't authenticate/],
  ['! [rejected] HEAD -> fix-403 (fetch first)', 2, /rejected/],
  [
    '! [remote rejected] HEAD -> fix-403 (cannot lock ref: is at 0c1e403b7a but expected 5d)',
    2,
    /cannot lock/,
  ],
  [`fatal: unable to access '${PUBLIC_URL}': Could not resolve host`, 1, /resolve host/],
])('a push that fails with %j is tried %i time(s)', async (complaint, tries, error) => {
  const { worktree, folder, replaceGit, realGit } = await startSession()
  gitAs(worktree, 'branch', '-m', 'fix-403')
  const attempts = join(folder, 'attempts')
  // Only pushes fail; other commands reach the real git. Each push adds one line break to the
  // file, so its length is the number of tries.
  replaceGit(
    `case "$*" in *" push "*) echo >> ${attempts}; echo "${complaint}" >&2; exit 1 ;; esac\n${realGit}`,
  )
  expect(await push('fix-403')).toEqual({ success: false, error: expect.stringMatching(error) })
  expect(readFileSync(attempts, 'utf8')).toHaveLength(tries)
})

test('the token stands on no command line and in no message, and goes with the run', async () => {
  const { worktree, folder, replaceGit, realGit } = await startSession()
  const notes = join(folder, 'notes')
  // Notes each command line, and has the push print its settings and the path of its askpass
  // script as if they were an error. That shows both what the message hides and which folder to
  // look for afterwards.
  replaceGit(
    `echo "$*" >> ${notes}
case "$*" in *" push "*) {
  echo "$GIT_CONFIG_VALUE_0"; echo "$GIT_ASKPASS"
} >&2; exit 1 ;; esac
${realGit}`,
  )
  const forgotten = mkdtempSync(join(tmpdir(), 'orvel-git-askpass-'))
  // Gives the folder a very old date, as if an earlier run had left it behind. The next push
  // clears it away.
  utimesSync(forgotten, 0, 0)
  const answer = await push()
  expect(existsSync(forgotten)).toBe(false)
  expect(answer).toEqual({
    success: false,
    error: expect.stringMatching(/AUTHORIZATION: basic \*\*\*\n\/.+askpass\.sh/),
  })
  // Takes the path of the script from the error message, to see that its folder went with the run
  // although the push failed.
  const [askpass = ''] = /\/\S+askpass\.sh/.exec(JSON.stringify(answer)) ?? []
  expect(existsSync(dirname(askpass))).toBe(false)
  expect(readFileSync(notes, 'utf8')).not.toMatch(/secret|eC1hY2Nlc3Mt/)
  expect(gitAs(worktree, 'config', '--list')).not.toContain('secret')
})

test('a session in the middle of a rebase is not published', async () => {
  const { worktree, remote, push: colleaguePushes } = await startSession()
  writeFiles(worktree, { 'a.txt': 'mine' })
  await commit()
  colleaguePushes({ 'a.txt': 'theirs' })
  gitAs(worktree, 'fetch', remote, 'main')
  // The conflict leaves `HEAD` on the colleague's commit, with the session's own not applied yet.
  // Publishing that would leave the session's work out.
  expect(() => gitAs(worktree, 'rebase', 'FETCH_HEAD')).toThrow('could not apply')
  expect(await push()).toEqual({
    success: false,
    error: expect.stringContaining('continue or abort the rebase'),
  })
  expect(gitAs(remote, 'branch', '--list', 'work')).toBe('')
  gitAs(worktree, 'rebase', '--abort')
  expect(await push()).toEqual({ success: true })
})

test('only a commit that the user asks for runs the hooks of a repository, and never with the token', async () => {
  // Each hook adds its name and its whole environment to the file `ran` in the clone. The path
  // goes by way of the common git folder, so it is the same one from any worktree.
  const hook = '#!/bin/sh\n{ echo "$0"; env; } >> "$(git rev-parse --git-common-dir)/../ran"\n'
  const names = [
    'pre-commit',
    'pre-push',
    'post-checkout',
    'post-rewrite',
    'reference-transaction',
    'fsmonitor',
  ]
  const {
    root,
    worktree,
    remote,
    credentials,
    push: colleaguePushes,
    sync,
  } = await startSession(
    Object.fromEntries([['README.md', 'one'], ...names.map((name) => [`hooks/${name}`, hook])]),
  )
  // Git skips hooks that are not executable, and the test would then prove nothing.
  for (const name of names) chmodSync(join(worktree, 'hooks', name), 0o755)
  gitAs(root, 'config', 'core.hooksPath', join(worktree, 'hooks'))
  // This setting names a program that git starts when it looks for changes, so it is no less a
  // hook than the others.
  gitAs(root, 'config', 'core.fsmonitor', join(worktree, 'hooks/fsmonitor'))
  colleaguePushes({ 'b.txt': '' })
  await sync()
  expect(await push()).toEqual({ success: true })
  gitAs(remote, 'checkout', 'work')
  // The next push has to put its commits on top of this one, which would run `post-rewrite` if
  // hooks were on.
  colleaguePushes({ 'c.txt': '' })
  gitAs(remote, 'checkout', 'main')
  // Neither the sync nor the push has run one so far.
  expect(existsSync(join(root, 'ran'))).toBe(false)
  writeFiles(worktree, { 'a.txt': '' })
  const options = { ...session, ...access, ...author, branchName: 'work', commitMessage: 'First' }
  // The number is left open, since the changed file modes above can count as changes as well.
  expect(await commitAndPushLocalGitSession(options)).toEqual({
    success: true,
    dirty_committed: expect.any(Number),
  })
  const ran = readFileSync(join(root, 'ran'), 'utf8')
  expect(ran).toContain('hooks/pre-commit')
  // The commit ran its hook without the token in the environment, and the push that followed ran
  // none.
  expect(ran).not.toMatch(/pre-push|post-rewrite|secret|AUTHORIZATION/)
  const installation = parseInstallationAuthUrl(credentials.authenticated_clone_url)!
  // Hooks are asked for and a token is given at once. The token wins: a dry run would otherwise
  // still start `pre-push`, and the file would grow.
  await git(worktree, ['push', '--dry-run', remote], { withHooks: true, installation })
  expect(readFileSync(join(root, 'ran'), 'utf8')).toBe(ran)
})

test('what a submodule has not published holds up no push', async () => {
  const { root, worktree } = await startSession()
  const submodule = join(worktree, 'library')
  gitAs(worktree, 'init', submodule)
  gitAs(submodule, 'commit', '--allow-empty', '-m', 'Published')
  // Makes the first commit count as published, so that the second is one the submodule's remote
  // doesn't have.
  gitAs(submodule, 'update-ref', 'refs/remotes/origin/main', 'HEAD')
  gitAs(submodule, 'commit', '--allow-empty', '-m', 'Not yet')
  // With this setting, git by itself refuses to push a link to a commit that the submodule has not
  // published.
  gitAs(root, 'config', 'push.recurseSubmodules', 'check')
  await commit()
  expect(await push()).toEqual({ success: true })
})

test('what files are filtered with has no part in the token', async () => {
  const {
    root,
    folder,
    push: colleaguePushes,
    sync,
  } = await startSession({ '.gitattributes': '*.txt filter=own' })
  const ran = join(folder, 'ran')
  // Git runs this command when it writes a `.txt` file into a worktree, and it notes the
  // environment it was given.
  gitAs(root, 'config', 'filter.own.smudge', `env >> ${ran}; cat`)
  // The new file matches the filter, so the sync has to run it.
  colleaguePushes({ 'b.txt': '' })
  expect(await sync()).toMatchObject({ success: true })
  expect(readFileSync(ran, 'utf8')).not.toMatch(/secret|AUTHORIZATION|askpass/)
})

test('the token answers the host of the remote, and no other that a repository names', async () => {
  const { folder, replaceGit, realGit } = await startSession()
  const told = join(folder, 'told')
  // One address is on the remote's host, one has the same host without encryption, and one has a
  // host that merely begins alike.
  const addresses = ['https://git.example/large', 'http://git.example/large', 'https://git.example.org/large']
  // The first two questions are about the remote's own host, also with a user name before it. The
  // other three name a longer host, an address with more behind the host, and a login of another
  // kind, and get no answer.
  const questions = [
    "Username for 'https://git.example': ",
    'Password for "https://x-access-token@git.example"',
    "Password for 'https://x-access-token@git.example.org': ",
    "Password for 'https://git.example/@other.example': ",
    "git@other.example's password: ",
  ]
  // Before the real push, and in its environment, asks git which header it would send to each
  // address, and puts each question to the askpass script.
  replaceGit(`case "$*" in *" push "*) {
  ${addresses.map((url) => `git config --get-urlmatch http.extraHeader ${url} || echo no header`).join('\n')}
  ${questions.map((question) => `"$GIT_ASKPASS" ${quoted(question)} || echo no answer`).join('\n')}
} > ${told} ;; esac
${realGit}`)
  expect(await push()).toEqual({ success: true })
  // One header and two refusals come first, then the answers in the order of the questions. The
  // token is printed without a line break, so the next refusal follows on the same line.
  expect(readFileSync(told, 'utf8')).toBe(
    `AUTHORIZATION: basic ${btoa('x-access-token:secret_token')}
no header
no header
x-access-token
secret_tokenno answer
no answer
no answer
`,
  )
})

test.each(['rebase', 'reset --keep'])(
  'what the agent commits just before the %s of a push stays',
  async (step) => {
    const { worktree, remote, push: colleaguePushes, replaceGit, realGit } = await startSession()
    await push()
    gitAs(remote, 'checkout', 'work')
    colleaguePushes({ 'b.txt': '' })
    gitAs(remote, 'checkout', 'main')
    writeFiles(worktree, { 'a.txt': '' })
    await commit('First')
    const agent = `git -C ${worktree} -c user.name=Agent -c user.email=agent@team.example`
    // Just before the named step, the agent commits `Second`. The file `c.txt` marks that as done,
    // so it happens once even if the step is run again.
    replaceGit(`case "$*" in *" ${step} "*) [ -e ${worktree}/c.txt ] || {
  touch ${worktree}/c.txt; ${agent} add -A; ${agent} commit -qm Second
} ;; esac
${realGit}`)
    expect(await push()).toEqual({ success: true })
    // `Second` came after the push had begun, and yet it is published in its place on top of
    // `First`.
    expect(gitAs(remote, 'log', '-3', '--format=%s', 'work').split('\n')).toEqual([
      'Second',
      'First',
      'Work of a colleague',
    ])
    // Setting the worktree to a result worked out without `Second` would have removed the file.
    expect(existsSync(join(worktree, 'c.txt'))).toBe(true)
  },
)
