/*
 * Runs the sync against a temporary home and a replaced `fetch`, and looks at the answer, the
 * requests and the files left on the disk. `row` and `tombstone` build the server's list, `serve`
 * installs it, and `sync` starts a run. By default a file's content is its own path, so the hash
 * from `row` fits the download without further setup. Many tests sync once to record what came
 * from the server, change something on either side and sync again, because what happens to a local
 * file depends on that record.
 */
import { createHash } from 'node:crypto'
import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs'
import { rename } from 'node:fs/promises'
import os from 'node:os'
import { join } from 'node:path'

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'

import { workspaceProjectRoot } from '../workspace-paths'
import { writeProjectFile } from './local-files'
import { syncProjectFiles } from './project-files-sync'
import { writeFiles } from './testing'

// Wraps the real `rename` in a mock that still calls it, so that one test can make a single call
// fail while all others move files as usual.
vi.mock('node:fs/promises', async (load) => {
  const real = await load<{ rename: typeof rename }>()
  return { ...real, rename: vi.fn(real.rename) }
})

/**
 * Ends with a slash, so that cutting it off a URL leaves `meta` or the encoded path alone.
 */
const BASE = 'http://backend.test/api/projects/p1/files/'
const sync = (projectId = 'p1') =>
  syncProjectFiles({ workspaceId: 'w1', projectId, authToken: 't', apiBaseUrl: 'http://backend.test' })
const counts = (downloaded: number, skipped: number, deleted: number) => ({ downloaded, skipped, deleted })
const row = (path: string, content = path) => ({
  path,
  sha256: createHash('sha256').update(content).digest('hex'),
  size_bytes: content.length,
  deleted: false,
})

const tombstone = (path: string) => ({ path, deleted: true })

let root = ''
beforeEach(() => {
  const home = mkdtempSync(join(os.tmpdir(), 'orvel-sync-'))
  vi.spyOn(os, 'homedir').mockReturnValue(home)
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  onTestFinished(() => {
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
    rmSync(home, { recursive: true })
  })
  root = workspaceProjectRoot('w1', 'p1')
})

/** A store whose files hold their own path. Answers what it was asked for. */
function serve(list: unknown, answers: Record<string, Response> = {}): string[] {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    const path = url.replace(BASE, '')
    asked.push(path)
    // A prepared answer wins, even over the list. The body of a Response can be read only once, so
    // a prepared one serves a single request; the others are made anew each time.
    return answers[path] ?? (path === 'meta' ? Response.json(list) : new Response(decodeURIComponent(path)))
  })
  return asked
}

test('only what differs is fetched, and only what the server deleted goes', async () => {
  // By turns: equal to the server's, different from it, unknown to it, deleted there, and a folder
  // whose name the server lists as deleted.
  writeFiles(root, { same: 'same', old: 'before', own: '', gone: '', 'folder/x': '' })
  const asked = serve([
    row('same'),
    row('old'),
    row('docs/ü ?.txt'),
    { ...row('docs/ü ?.txt'), path: 'empty/' },
    { path: 'also-empty', sha256: 'dir' },
    { path: 'gone', deleted: true },
    { path: 'never-there', deleted: true },
    { path: 'folder', deleted: true },
    row('../x'),
    row('.git/config'),
    null,
    { path: 'no-hash' },
    row(' blank '),
  ])
  // A second request meanwhile gets the same answer.
  const answer = { success: true, ...counts(4, 1, 1) }
  // The second call finds the first in flight. Downloaded are `old`, the file in `docs`, `no-hash`
  // and ` blank `; skipped is `same`; deleted is `gone`, since `never-there` isn't on the disk and
  // `folder` stays with its content.
  expect(await Promise.all([sync(), sync()])).toEqual([answer, answer])
  // One `meta` serves both callers, and the paths that lead out or into `.git` are not asked for.
  // ` blank ` is requested with its blanks, as the server knows it, but stored without them.
  expect(asked).toEqual(['meta', 'old', 'docs/%C3%BC%20%3F.txt', 'no-hash', '%20blank%20'])
  expect(readFileSync(join(root, 'docs/ü ?.txt'), 'utf8')).toBe('docs/ü ?.txt')
  expect(
    ['own', 'gone', 'folder/x', 'empty', 'also-empty', 'blank'].map((path) => existsSync(join(root, path))),
  ).toEqual([true, false, true, true, true, true])
  // Without a hash there is nothing to compare, so `no-hash` is fetched again; the four others are
  // skipped.
  expect(await sync()).toEqual({ success: true, ...counts(1, 4, 0) })
})

test('a failed download ends the sync; what came before it stays', async () => {
  const rows = ['a', 'b', 'c', 'd', 'e'].map((path) => row(path))
  const asked = serve(rows, { c: new Response('', { status: 404, statusText: 'Not Found' }) })
  expect(await sync()).toEqual({
    success: false,
    ...counts(2, 0, 0),
    error: 'download c failed: 404 Not Found',
  })
  // Downloads go one after the other in the order of the list, so nothing after `c` is asked for.
  expect(asked).toEqual(['meta', 'a', 'b', 'c'])
  expect(existsSync(join(root, 'b'))).toBe(true)
})

test.each([
  ['at all', () => new Promise<never>(() => {})],
  [
    'to the end',
    async () => new Response(new ReadableStream({ start: (body) => body.enqueue(Buffer.from('[')) })),
  ],
])('a server that does not answer %s holds nobody up for good', async (_, answer) => {
  // Only these two are faked; the disk work of the sync goes on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  /** As the real one does, it gives up with its signal. */
  const ask = vi.fn(async (_: string, { signal }: { signal: AbortSignal }) => {
    const gone = new Promise<never>((_, reject) =>
      signal.addEventListener('abort', () => reject(signal.reason)),
    )
    // With the first case `answer` never settles, so only the abort ends the race.
    const { body } = await Promise.race([answer(), gone])
    // For the second case the headers arrive and the body begins with `[` but never closes. The
    // signal on the pipe makes reading that body fail on abort.
    return new Response(body?.pipeThrough(new TransformStream(), { signal }))
  })
  vi.stubGlobal('fetch', ask)
  const answered = sync()
  // The sync works on the disk before it asks the server. If the clock moved earlier, it would
  // pass before the request has begun.
  await vi.waitUntil(() => ask.mock.calls.length > 0)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await answered).toEqual({
    success: false,
    ...counts(0, 0, 0),
    error: 'The server no longer answers',
  })
})

test('a file that is only written in other letters now stays where the system has one for both', async () => {
  serve([row('Notes'), row('other')])
  await sync()
  // Two names with one inode, which is what the sync compares, so this works on a system that
  // tells upper and lower case apart as well.
  linkSync(join(root, 'Notes'), join(root, 'notes')) // as such a system finds it
  serve([row('Notes'), { path: 'notes', deleted: true }, row('Other'), { path: 'other', deleted: true }])
  // `Notes` is skipped and `Other` downloaded. `other` is a separate file with its own inode here,
  // so it is deleted, while `notes` is spared.
  expect(await sync()).toEqual({ success: true, ...counts(1, 1, 1) })
  expect(readdirSync(root).sort()).toEqual(['Notes', 'Other', 'notes'])
})

test('a file that has no place here keeps no other away, and is told of', async () => {
  // Makes `notes` a folder, over which the downloaded file can't be renamed.
  writeFiles(root, { 'notes/own': 'mine' })
  serve([row('notes'), row('after')])
  const error = expect.stringContaining('notes')
  // The download itself was complete, so the loop goes on to `after` and the failure is answered
  // at the end.
  expect(await sync()).toEqual({ success: false, ...counts(1, 0, 0), error })
  expect(readFileSync(join(root, 'notes/own'), 'utf8')).toBe('mine')
  expect(existsSync(join(root, 'after'))).toBe(true)
  // The download waits beside the project folder, so a leftover of the failed one would show up
  // here.
  expect(readdirSync(join(root, '..'))).toEqual(['.orvel-synced-p1', 'p1'])
})

test('a folder that has no place here keeps no file away, and is told of', async () => {
  writeFiles(root, { docs: 'mine' })
  serve([row('docs/'), row('after')])
  // The error of mkdir is kept until the loop is through and only then thrown, so `after` has
  // arrived all the same.
  await expect(sync()).rejects.toThrow('EEXIST')
  expect(readdirSync(root)).toEqual(['after', 'docs'])
})

/** What was kept beside its place, by the name of that. */
const keptFiles = () =>
  Object.fromEntries(
    readdirSync(root)
      .filter((name) => name.includes('.kept-'))
      .map((name) => [name.replace(/\.kept-\d+$/, ''), readFileSync(join(root, name), 'utf8')]),
  )

test('what was written on this computer alone stays beside its place, and nothing else does', async () => {
  // The first sync records these five as the server's, which later tells local work from mere old
  // versions.
  serve(['edited', 'deleted', 'saved', 'untouched', 'gone'].map((path) => row(path)))
  await sync()
  // Straight to the disk, as any other program would do it, so nothing notes these contents.
  writeFiles(root, { edited: 'mine', deleted: 'mine, too' })
  // Through the app's own write, which notes the content as saved. That is why no copy of it is
  // kept below.
  await writeProjectFile({ workspaceId: 'w1', projectId: 'p1', path: 'saved', content: 'sent before' })
  const changed = ['edited', 'saved', 'untouched']
  serve(
    [...changed.map((path) => row(path, 'new')), ...['deleted', 'gone'].map(tombstone)],
    Object.fromEntries(changed.map((path) => [path, new Response('new')])),
  )
  // Three newer versions replace what was there, and both tombstones count as deletions, also
  // where the file was put aside instead of removed.
  expect(await sync()).toEqual({ success: true, ...counts(3, 0, 2) })
  expect(changed.map((path) => readFileSync(join(root, path), 'utf8'))).toEqual(['new', 'new', 'new'])
  expect(keptFiles()).toEqual({ edited: 'mine', deleted: 'mine, too' })
})

test('what the store has not changed since stays in its place as somebody has written it here', async () => {
  // The same list is served each time, so the server has nothing newer. `written` was never here
  // when its deletion was first recorded.
  const rows = [row('edited'), { path: 'no-hash' }, tombstone('written'), row('missing')]
  serve(rows)
  await sync()
  const mine = { edited: 'mine', 'no-hash': 'mine', written: 'where another was deleted' }
  writeFiles(root, mine)
  rmSync(join(root, 'missing'))
  // The second round shows that a sync doesn't take the local content for the server's and replace
  // it the next time.
  for (let syncs = 0; syncs < 2; syncs++) {
    serve(rows)
    expect(await sync()).toMatchObject({ success: true, deleted: 0 })
    const files = Object.keys(mine).map((path) => [path, readFileSync(join(root, path), 'utf8')])
    expect(Object.fromEntries(files)).toEqual(mine)
  }
  // `missing` was fetched again, since only a file that is present can be skipped, and no copy
  // lies beside the others.
  expect(readdirSync(root).sort()).toEqual(['edited', 'missing', 'no-hash', 'written'])
})

test('what a page saves while a newer version arrives leaves nothing behind', async () => {
  serve([row('a')])
  await sync()
  // Saves in the middle of the download, after the sync has looked at the old file. The save
  // needn't wait, because only putting the file in its place is queued; the content is then hashed
  // anew and found among what was saved.
  const load = async () => {
    await writeProjectFile({ workspaceId: 'w1', projectId: 'p1', path: 'a', content: 'sent before' })
    return new Response('new')
  }
  vi.stubGlobal('fetch', async (url: string) =>
    url.endsWith('/meta') ? Response.json([row('a', 'new')]) : load(),
  )
  expect(await sync()).toEqual({ success: true, ...counts(1, 0, 0) })
  expect(readFileSync(join(root, 'a'), 'utf8')).toBe('new')
  expect(keptFiles()).toEqual({})
})

test('a file that another program holds open is replaced later, and leaves no old version', async () => {
  serve([row('a')])
  await sync()
  const replace = () => {
    serve([row('a', 'new')], { a: new Response('new') })
    return sync()
  }
  // Only the next rename fails, the one that would put the download in its place.
  vi.mocked(rename).mockRejectedValueOnce(new Error('EBUSY'))
  expect(await replace()).toEqual({ success: false, ...counts(0, 0, 0), error: 'EBUSY' })
  // What is there came from the server, so it isn't put aside before the rename, and the failed
  // attempt leaves it where it was.
  expect(readFileSync(join(root, 'a'), 'utf8')).toBe('a')
  expect(await replace()).toEqual({ success: true, ...counts(1, 0, 0) })
  expect(keptFiles()).toEqual({})
})

test('a link in a project has nothing written or deleted outside of it, and one that stays inside stays a link', async () => {
  const outside = join(root, '../../outside')
  writeFiles(outside, { a: 'mine', c: '' })
  mkdirSync(root, { recursive: true })
  symlinkSync(outside, join(root, 'link'))
  symlinkSync('here', join(root, 'inside'))
  writeFiles(root, { here: 'before' })
  serve([row('link/a'), row('link/b'), row('link/d/'), tombstone('link/c'), row('inside')])
  // Only `inside` counts. The rows through `link` are passed over without a request, a folder or a
  // deletion.
  expect(await sync()).toEqual({ success: true, ...counts(1, 0, 0) })
  // The new content went to the file the link names; a rename onto the link itself would have left
  // `before` here.
  expect(readFileSync(join(root, 'here'), 'utf8')).toBe('inside')
  expect(readdirSync(outside)).toEqual(['a', 'c'])
  expect(readFileSync(join(outside, 'a'), 'utf8')).toBe('mine')
})

test('a download that breaks off leaves the file as it was, and nothing beside it', async () => {
  writeFiles(root, { old: 'before' })
  chmodSync(join(root, 'old'), 0o755)
  // Ten parts of 65,536 bytes, 655,360 in all, arrive before the stream fails.
  let parts = 10
  const broken = new ReadableStream({
    // More than waits to be written: by the end, the beginning is on the disk.
    pull: (body) => (parts-- > 0 ? body.enqueue(Buffer.alloc(65_536)) : body.error(new Error('terminated'))),
  })
  serve([row('old'), row('new')], { old: new Response(broken) })
  // Nothing complete arrived, so the sync ends here and `new` isn't tried, unlike when only the
  // rename fails.
  expect(await sync()).toEqual({ success: false, ...counts(0, 0, 0), error: 'terminated' })
  expect(readFileSync(join(root, 'old'), 'utf8')).toBe('before')
  serve([row('old'), row('new')])
  expect(await sync()).toEqual({ success: true, ...counts(2, 0, 0) })
  expect(readFileSync(join(root, 'old'), 'utf8')).toBe('old')
  // The download is a new file, so it has to be given the mode of the one it replaces.
  expect(statSync(join(root, 'old')).mode & 0o777).toBe(0o755)
  expect(readdirSync(join(root, '..'))).toEqual(['.orvel-synced-p1', 'p1'])
})

// By turns: a refusal, of whose 300 characters the error quotes the first 200; a body that is no
// JSON; and valid JSON that is no array, which counts as an empty list and succeeds.
test.each([
  [
    new Response('x'.repeat(300), { status: 401, statusText: 'Unauthorized' }),
    { success: false, error: `files/meta failed: 401 Unauthorized — ${'x'.repeat(200)}` },
  ],
  [new Response('<html>'), { success: false, error: expect.stringContaining('JSON') }],
  [Response.json({ files: [] }), { success: true }],
])('a list that is none changes nothing', async (response, answer) => {
  serve([], { meta: response })
  expect(await sync()).toEqual({ ...counts(0, 0, 0), ...answer })
})

test('an incomplete request is answered, a harmful one fails', async () => {
  expect(await sync('')).toMatchObject({
    success: false,
    error: 'workspaceId, projectId, authToken, and apiBaseUrl are required',
  })
  // Missing fields are answered, but an id that would lead elsewhere is thrown before anything is
  // created or requested.
  await expect(sync('../p1')).rejects.toThrow('invalid projectId')
  mkdirSync(join(root, '..'), { recursive: true })
  // A file where the project folder belongs makes the first mkdir fail, before the list is
  // fetched.
  writeFiles(join(root, '..'), { p1: 'in the way' })
  await expect(sync()).rejects.toThrow('EEXIST')
})
