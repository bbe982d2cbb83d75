/*
 * Runs real git, and where it is installed git-lfs, between a remote repository, the project's
 * folder and a session's worktree. A test lets a colleague commit to the remote or writes files
 * itself, then syncs, checks out, commits or pushes, and reads back what lies on either side.
 * Failures come from a shell script put in git's place, a local HTTPS server that refuses, a faked
 * answer about free disk space or damaged files under `.git`. Content may arrive after a sync has
 * returned, so several tests poll for it.
 */
import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync, rmSync, utimesSync } from 'node:fs'
import { statfs } from 'node:fs/promises'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'

import { generate } from 'selfsigned'
import { expect, onTestFinished, test, vi } from 'vitest'

import { readProjectFile } from './local-files'
import { checkoutLocalGitRef } from './session-checkout'
import { commitAndPushLocalGitSession } from './session-push'
import { access, author, commit, gitAs, session, startGitProject, writeFiles } from './testing'

// Calls reach the real `statfs` until a test queues an answer, and everything else in the module
// stays real.
vi.mock('node:fs/promises', async (load) => {
  const real = await load<{ statfs: typeof statfs }>()
  return { ...real, statfs: vi.fn(real.statfs) }
})

/**
 * Also false where git itself can't be started, since the status is then null.
 */
const hasTool = spawnSync('git', ['lfs', 'version']).status === 0
/**
 * Has to be part of a commit: `fetchLargeFiles` does nothing for a commit without `filter=lfs` in
 * one of its `.gitattributes`.
 */
const ATTRIBUTES = { '.gitattributes': '*.bin filter=lfs diff=lfs merge=lfs -text' }
const push = () =>
  commitAndPushLocalGitSession({
    ...session,
    ...access,
    ...author,
    branchName: 'work',
    commitMessage: 'Save',
  })

/** Git-lfs is set up for the colleague alone, as in the settings of a user. */
function startProject() {
  const project = startGitProject(ATTRIBUTES)
  gitAs(project.remote, 'lfs', 'install', '--local')
  return project
}

/** What the remote has for the note at a revision. */
function published(remote: string, revision: string): string {
  // `git show` prints the note as it was committed. For a file committed whole there is no match,
  // so the path ends at the objects folder and the read throws.
  const [, id = ''] = /^oid sha256:(.+)$/m.exec(gitAs(remote, 'show', revision)) ?? []
  return readFileSync(largeFile(remote, id), 'utf8')
}

/**
 * The id `abcd12…` lies at `.git/lfs/objects/ab/cd/abcd12…`.
 */
const largeFile = (remote: string, id: string) =>
  join(remote, '.git/lfs/objects', id.slice(0, 2), id.slice(2, 4), id)

test.skipIf(!hasTool)('large files arrive and leave whole, and commits hold their notes', async () => {
  const { root, worktree, remote, push: colleaguePushes, sync } = startProject()
  const contents = (...files: string[]) => files.map((file) => readFileSync(file, 'utf8'))
  colleaguePushes({ 'a.bin': 'a large file' })
  // Branched off before the second push, so `work` keeps "a large file" while the main branch
  // moves on to "a larger file".
  gitAs(remote, 'branch', 'work')
  expect(await sync()).toMatchObject({ success: true })
  colleaguePushes({ 'a.bin': 'a larger file' })
  expect(await sync()).toMatchObject({ success: true })
  expect(await checkoutLocalGitRef({ ...session, ...access, branchName: 'work' })).toMatchObject({
    success: true,
  })
  expect(contents(join(root, 'a.bin'), join(worktree, 'a.bin'))).toEqual(['a larger file', 'a large file'])

  // The colleague's commit has to land on `work`. Afterwards the remote goes back to `main`,
  // because git by default refuses a push to the branch that a repository has checked out.
  gitAs(remote, 'checkout', 'work')
  colleaguePushes({ 'b.bin': 'of a colleague' })
  gitAs(remote, 'checkout', 'main')
  writeFiles(worktree, { 'c.bin': 'of the agent' })
  expect(await push()).toEqual({ success: true, dirty_committed: 1 })
  expect(contents(join(worktree, 'b.bin'), join(worktree, 'c.bin'))).toEqual([
    'of a colleague',
    'of the agent',
  ])
  expect(published(remote, 'work:c.bin')).toBe('of the agent')
})

test.skipIf(!hasTool)('large files that can’t be had hold up nothing else, and come later', async () => {
  const { folder, root, push: colleaguePushes, sync, replaceGit, realGit } = startProject()
  await sync()
  const told = join(folder, 'told')
  // Git-lfs writes what it knows from there into logs of its own.
  replaceGit(`case "$*" in *" lfs fetch "*) env > ${told}; exit 2 ;; esac\n${realGit}`)
  colleaguePushes({ 'a.bin': 'a large file', 'a.txt': 'text' })
  expect(await sync()).toMatchObject({ success: true, downloaded: 1 })
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('text')
  expect(readFileSync(join(root, 'a.bin'), 'utf8')).toContain('oid sha256:')
  const read = () => readProjectFile({ ...session, sessionId: '', path: 'a.bin' })
  expect(await read()).toEqual({ success: false, error: expect.stringContaining('not on this computer yet') })
  expect(readFileSync(told, 'utf8')).toMatch(/GIT_ASKPASS=/)
  // The header would carry the token in base64, which "secret" doesn't match, so its name is
  // looked for as well.
  expect(readFileSync(told, 'utf8')).not.toMatch(/secret|AUTHORIZATION/)
  replaceGit(realGit)
  // Nothing was pushed since, so this sync has no new commit and must still ask again for the file
  // that is missing.
  expect(await sync()).toMatchObject({ success: true, skipped: 1 })
  await expect.poll(() => readFileSync(join(root, 'a.bin'), 'utf8')).toBe('a large file')
  expect(await read()).toMatchObject({ success: true })
})

/** Has the remote's large files, and gives them to whoever brings the token once it is open. */
async function startLargeFileServer(remote: string) {
  const { cert, private: key } = await generate([{ name: 'commonName', value: 'Large files' }])
  // `state` is declared further down because its address needs the port. The handler reads it only
  // once a request comes, and by then it is set.
  const server = createServer({ cert, key }, async (request, response) => {
    state.asked++
    const isKnown = request.headers.authorization === `Basic ${btoa('x-access-token:secret')}`
    const [, id] = /file\/(.+)/.exec(request.url!) ?? []
    // While closed, even the right token gets a 401.
    if (!state.isOpen || !isKnown) response.writeHead(401, { 'WWW-Authenticate': 'Basic' }).end()
    else if (id) response.end(readFileSync(largeFile(remote, id)))
    else {
      // Any address other than a file's counts as git-lfs asking where objects are, and each one
      // asked for gets a download link.
      const { objects } = JSON.parse(Buffer.concat(await request.toArray()).toString())
      const found = objects.map((object: { oid: string }) => {
        return { ...object, actions: { download: { href: `${state.url}/file/${object.oid}` } } }
      })
      response.setHeader('Content-Type', 'application/vnd.git-lfs+json')
      response.end(JSON.stringify({ objects: found }))
    }
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  const state = {
    url: `https://127.0.0.1:${(server.address() as AddressInfo).port}`,
    isOpen: false,
    asked: 0,
  }
  return state
}

test.skipIf(!hasTool)('a server that refuses the token is not asked on and on', async () => {
  const project = startProject()
  const { root, remote, credentials, worktree, push: colleaguePushes, sync } = project
  const server = await startLargeFileServer(remote)
  const repository = `${server.url}/project.git`
  // The token goes only to the host of this address, so the project has to seem to live on the
  // large file server.
  credentials.authenticated_clone_url = repository.replace('//', '//x-access-token:secret@')
  // Git's own traffic is turned back to the folder of the remote, and the self-signed certificate
  // is accepted. The trailing `-c` restores the one that the next line replaces.
  const settings = ` -c http.sslVerify=false -c url.file://${remote}.insteadOf=${repository} -c `
  project.replaceGit(project.realGit.replace(' -c ', settings))
  colleaguePushes({ '.lfsconfig': `[lfs]\n  url = ${server.url}/large` })
  await sync()
  project.startSession()
  const files = { 'a.bin': 'one', 'b.bin': 'two', 'c.bin': 'three' }
  colleaguePushes(files)

  expect(await sync()).toMatchObject({ success: true })
  writeFiles(worktree, { 'd.bin': 'of the agent' })
  expect(await push()).toEqual({ success: false, error: expect.stringContaining('server refuses') })
  // Above zero shows that the refusals came from this server. The upper bound covers the sync and
  // the push together.
  expect(server.asked).toBeGreaterThan(0)
  expect(server.asked).toBeLessThan(20)

  server.isOpen = true
  const syncAndRead = async () => {
    await sync()
    return Object.keys(files).map((file) => readFileSync(join(root, file), 'utf8'))
  }
  await expect.poll(syncAndRead, { timeout: 60_000 }).toEqual(Object.values(files))
})

test('without git-lfs, a large file says what it needs', async () => {
  const { root, sync, replaceGit, realGit } = startGitProject(ATTRIBUTES)
  await sync()
  writeFiles(root, { 'a.bin': 'version https://git-lfs.github.com/spec/v1' })
  replaceGit(`[ "$*" = "lfs version" ] && exit 1\n${realGit}`)
  vi.resetModules() // Others have found it.
  // The import at the top still holds what it learned earlier, so only a copy loaded after the
  // reset asks the replaced git.
  const local = await import('./local-files')
  expect(await local.readProjectFile({ ...session, sessionId: '', path: 'a.bin' })).toEqual({
    success: false,
    error: expect.stringContaining('not installed'),
  })
})

test.skipIf(!hasTool)('nothing is published whose large files can’t be uploaded', async () => {
  const { remote, worktree, sync, startSession, replaceGit, realGit } = startProject()
  await sync()
  startSession()
  writeFiles(worktree, { 'a.bin': 'a large file' })
  const refusal = `echo "git: 'lfs' is not a git command." >&2; exit 1`
  replaceGit(`case "$*" in *" lfs push "*) ${refusal} ;; esac\n${realGit}`)
  expect(await push()).toEqual({ success: false, error: expect.stringContaining('git-lfs is not installed') })
  // Large files have to go up before the branch does, or others would get notes without content.
  expect(gitAs(remote, 'branch', '--list', 'work')).toBe('')
  replaceGit(realGit)
  // Nothing was edited in between, so this publishes the commit that the failed push left waiting.
  expect(await push()).toMatchObject({ success: true })
})

test.skipIf(!hasTool)('what git-lfs can’t take is not committed whole', async () => {
  const { root, worktree, sync, startSession } = startProject()
  await sync()
  startSession()
  writeFiles(worktree, { 'a.bin': 'a large file' })
  // With a plain file in place of its folder, git-lfs can't store content, for the worktree
  // either, as both share this `.git`.
  rmSync(join(root, '.git/lfs'), { recursive: true, force: true })
  writeFiles(root, { '.git/lfs': 'in the way' })
  expect(await commit()).toMatchObject({ success: false })
})

test.skipIf(!hasTool)('large files of commits that wait for their push outlive a damaged clone', async () => {
  const { root, remote, worktree, sync, startSession } = startProject()
  await sync()
  startSession()
  // The second commit replaces the first version, which from then on is needed by history alone.
  for (const content of ['the first version', 'the second']) {
    writeFiles(worktree, { 'a.bin': content })
    await commit()
  }
  writeFiles(root, { '.git/HEAD': '' })
  expect(await sync()).toMatchObject({ success: true, downloaded: 1 })
  expect(await push()).toMatchObject({ success: true })
  // `work~` is the commit before the last one.
  expect(published(remote, 'work~:a.bin')).toBe('the first version')
})

test.skipIf(!hasTool)('a file that was committed whole counts as nobody’s edit', async () => {
  const { root, remote, sync } = startGitProject({ 'a.bin': 'whole' })
  writeFiles(remote, ATTRIBUTES)
  // `a.bin` is left out on purpose: adding it again could turn it into a note, and the test needs
  // it whole under the new attributes.
  gitAs(remote, 'add', '.gitattributes')
  gitAs(remote, 'commit', '-m', 'Keep large files elsewhere from now on')
  for (let syncs = 0; syncs < 2; syncs++) {
    expect(await sync()).toMatchObject({ success: true })
    // With a changed time git runs the filter again, and the note it yields differs from the whole
    // file in the commit, which looks like an edit.
    utimesSync(join(root, 'a.bin'), 1, 1) // Git looks at the content again.
  }
  expect(await sync()).toMatchObject({ success: true })
  // The exact list also rules out a second copy beside `a.bin`.
  expect(readdirSync(root).toSorted()).toEqual(['.git', '.gitattributes', 'a.bin'])
})

test.skipIf(!hasTool)('a large file comes to its place once the disk has room for all of it', async () => {
  const { root, push: colleaguePushes, sync } = startProject()
  colleaguePushes({ 'a.bin': 'a large file' })
  // Room for 1 × 4096 bytes, where the 12 of the file and the spare 32 MiB make 33,554,444.
  // `putInPlace` therefore stops before the checkout and the note stays. The answer serves one
  // call, so the next sync sees the real disk.
  vi.mocked(statfs).mockResolvedValueOnce({ bavail: 1, bsize: 4096 } as Awaited<ReturnType<typeof statfs>>)
  expect(await sync()).toMatchObject({ success: true })
  expect(readFileSync(join(root, 'a.bin'), 'utf8')).toContain('oid sha256:')
  expect(await sync()).toMatchObject({ success: true })
  await expect.poll(() => readFileSync(join(root, 'a.bin'), 'utf8')).toBe('a large file')
})
