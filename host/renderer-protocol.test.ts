/*
 * Follows a page's address from route to file. Tables put routes, addresses and requests through
 * the pure functions, then one test sends requests through the registered handler to a temporary
 * folder. The last feeds a console message to a fake page and reads the printed line.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import {
  attachRendererConsole,
  devRendererUrl,
  isRendererUrl,
  registerRendererProtocol,
  rendererPageUrl,
  resolveRendererFile,
} from './renderer-protocol'
import { TestPage, TestRuntime } from './runtime/testing'

// One leading `#` is dropped and a missing slash added, so `#/jam/mini` and `jam/mini` end alike.
test.each([
  [undefined, ''],
  ['/login', '#/login'],
  ['#/jam/mini', '#/jam/mini'],
  ['jam/mini', '#/jam/mini'],
])('the route %s follows the page address as %s', (route, fragment) => {
  expect(rendererPageUrl(route)).toBe(`orvel://localhost/index.html${fragment}`)
  expect(devRendererUrl(route)).toBe(`http://localhost:3001${fragment}`)
})

// The port counts in both modes: `localhost:99` differs from the bare host, and 3002 from the
// development server's 3001.
test.each([
  ['orvel://localhost/index.html#/login', true, true],
  ['orvel://elsewhere/index.html', false, false],
  ['orvel://localhost:99/index.html', false, false],
  ['https://localhost/index.html', false, false],
  ['http://localhost:3001/#/login', false, true],
  ['http://localhost:3002/', false, false],
  ['not a url', false, false],
  ['', false, false],
])('%s is a page of the application: packaged %s, in development %s', (url, packaged, development) => {
  expect(isRendererUrl(url, false)).toBe(packaged)
  expect(isRendererUrl(url, true)).toBe(development)
})

// Escapes are decoded after the URL is parsed, so `foo%2f..%2f..%2fsecret.txt` arrives as one
// segment and then resolves to `/app/secret.txt`, outside the folder. `%2fetc/passwd` becomes
// `//etc/passwd`, loses its leading slashes and stays inside. `foo%2f..` is the folder itself,
// which is no file.
test.each([
  ['orvel://localhost/', 'index.html'],
  ['orvel://localhost', 'index.html'],
  ['orvel://localhost/index.html#/login', 'index.html'],
  ['orvel://localhost/assets/a%20b.js?v=1', 'assets/a b.js'],
  ['orvel://localhost/foo%2f..%2f..%2fsecret.txt', null],
  ['orvel://localhost/foo%5c..%5c..%5csecret.txt', null],
  ['orvel://localhost/%2fetc/passwd', 'etc/passwd'],
  ['orvel://localhost/foo%00.txt', null],
  ['orvel://localhost/%E0%A4%A.txt', null],
  ['orvel://localhost/foo%2f..', null],
  ['file:///app/dist/index.html', null],
  ['index.html', null],
])('%s names the file %s', (url, file) => {
  expect(resolveRendererFile('/app/dist', url)).toBe(file && join('/app/dist', file))
})

test('the pages get their files and a 404 for everything else', async () => {
  const appRoot = mkdtempSync(join(tmpdir(), 'orvel-pages-'))
  mkdirSync(join(appRoot, 'dist'))
  writeFileSync(join(appRoot, 'dist', 'index.html'), 'the page')
  writeFileSync(join(appRoot, 'dist', 'sealed-frame.html'), 'a frame')
  // It exists one level above `dist`, just where the escaping request points, so that 404 comes
  // from the refused path.
  writeFileSync(join(appRoot, 'secret.txt'), 'a secret')
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const runtime = new TestRuntime({ facts: { appRoot } })
  registerRendererProtocol(runtime)
  const get = async (path: string) => {
    const response = await runtime.scheme.request(`orvel://localhost${path}`)
    return [response.status, await response.text()]
  }

  expect(await get('/')).toEqual([200, 'the page'])
  expect(await get('/foo%2f..%2f..%2fsecret.txt')).toEqual([404, 'Not found'])
  const allowlistOf = async (path: string) =>
    (await runtime.scheme.request(`orvel://localhost${path}`)).headers.get('Connection-Allowlist')
  expect(await allowlistOf('/')).toBe(null)
  expect(await allowlistOf('/sealed-frame.html')).toBe('()')
  // A refused path is answered before anything is read and logs nothing; a file that can't be
  // fetched leaves a line.
  expect(log).not.toHaveBeenCalled()
  expect(await get('/assets/missing.js')).toEqual([404, 'Not found'])
  expect(log.mock.lastCall?.[0]).toBe('[renderer] protocol fetch failed')

  log.mockRestore()
  rmSync(appRoot, { recursive: true })
})

test('the log tells which request of a page failed, and not what was searched', () => {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const page = new TestPage(new TestRuntime(), 1)
  attachRendererConsole(page)
  // The address stands in the message and as the source. In the message the cut ends at the
  // closing quote, so the words after it survive.
  const source = 'https://api.orvel.app/api/search?q=severance&types=threads'
  const message = `Access to fetch at '${source}' has been blocked`
  page.emit('console-message', { level: 'error', message, source, line: 0 })
  const told = 'https://api.orvel.app/api/search?…'
  expect(log.mock.calls).toEqual([
    [`[renderer ERROR] Access to fetch at '${told}' has been blocked (${told}:0)`],
  ])
  log.mockRestore()
})
