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
} from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'

import { workspaceProjectRoot } from '../workspace-paths'
import { syncProjectFiles } from './project-files-sync'
import { writeFiles } from './testing'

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
    return answers[path] ?? (path === 'meta' ? Response.json(list) : new Response(decodeURIComponent(path)))
  })
  return asked
}

test('only what differs is fetched, and only what the server deleted goes', async () => {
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
  expect(await Promise.all([sync(), sync()])).toEqual([answer, answer])
  expect(asked).toEqual(['meta', 'old', 'docs/%C3%BC%20%3F.txt', 'no-hash', '%20blank%20'])
  expect(readFileSync(join(root, 'docs/ü ?.txt'), 'utf8')).toBe('docs/ü ?.txt')
  expect(
    ['own', 'gone', 'folder/x', 'empty', 'also-empty', 'blank'].map((path) => existsSync(join(root, path))),
  ).toEqual([true, false, true, true, true, true])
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
  expect(asked).toEqual(['meta', 'a', 'b', 'c'])
  expect(existsSync(join(root, 'b'))).toBe(true)
})

test('a file that is only written in other letters now stays where the system has one for both', async () => {
  writeFiles(root, { Notes: 'Notes', other: 'other' })
  linkSync(join(root, 'Notes'), join(root, 'notes')) // as such a system finds it
  serve([row('Notes'), { path: 'notes', deleted: true }, row('Other'), { path: 'other', deleted: true }])
  expect(await sync()).toEqual({ success: true, ...counts(1, 1, 1) })
  expect(readdirSync(root).sort()).toEqual(['Notes', 'Other', 'notes'])
})

test('a file that has no place here keeps no other away, and is told of', async () => {
  writeFiles(root, { 'notes/own': 'mine' })
  serve([row('notes'), row('after')])
  const error = expect.stringContaining('notes')
  expect(await sync()).toEqual({ success: false, ...counts(1, 0, 0), error })
  expect(readFileSync(join(root, 'notes/own'), 'utf8')).toBe('mine')
  expect(existsSync(join(root, 'after'))).toBe(true)
  expect(readdirSync(join(root, '..'))).toEqual(['p1'])
})

test('a download that breaks off leaves the file as it was, and nothing beside it', async () => {
  writeFiles(root, { old: 'before' })
  chmodSync(join(root, 'old'), 0o755)
  let parts = 10
  const broken = new ReadableStream({
    // More than waits to be written: by the end, the beginning is on the disk.
    pull: (body) => (parts-- > 0 ? body.enqueue(Buffer.alloc(65_536)) : body.error(new Error('terminated'))),
  })
  serve([row('old'), row('new')], { old: new Response(broken) })
  expect(await sync()).toEqual({ success: false, ...counts(0, 0, 0), error: 'terminated' })
  expect(readFileSync(join(root, 'old'), 'utf8')).toBe('before')
  serve([row('old'), row('new')])
  expect(await sync()).toEqual({ success: true, ...counts(2, 0, 0) })
  expect(readFileSync(join(root, 'old'), 'utf8')).toBe('old')
  expect(statSync(join(root, 'old')).mode & 0o777).toBe(0o755)
  expect(readdirSync(join(root, '..'))).toEqual(['p1'])
})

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
  await expect(sync('../p1')).rejects.toThrow('invalid projectId')
  mkdirSync(join(root, '..'), { recursive: true })
  writeFiles(join(root, '..'), { p1: 'in the way' })
  await expect(sync()).rejects.toThrow('EEXIST')
})
