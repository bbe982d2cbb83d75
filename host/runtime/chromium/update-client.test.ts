import { createHash } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { TestRuntime } from '../testing'
import { UpdateClient } from './update-client'

const RELEASE = 'the next release'
const sha512 = createHash('sha512').update(RELEASE).digest('base64')

let folder: string
let server: Server
let feed: string
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-update-'))
  writeFileSync(join(folder, 'Orvel.AppImage'), 'this release')
  server = createServer((request, response) => {
    if (request.url === '/latest/latest-linux.yml') response.writeHead(302, { Location: '/stored/1' }).end()
    else if (request.url === '/stored/1') response.end(feed)
    else if (request.url === '/latest/Orvel-0.3.0.AppImage') response.end(RELEASE)
    else response.writeHead(302, { Location: `http://elsewhere.example${request.url}` }).end()
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
})
afterEach(() => {
  server.close()
  rmSync(folder, { recursive: true })
})

const feedOf = (file: { version?: string; url?: string; size?: number; sha512?: string }) => {
  const { version, ...rest } = {
    version: '0.3.0',
    url: 'Orvel-0.3.0.AppImage',
    size: RELEASE.length,
    sha512,
    ...file,
  }
  return JSON.stringify({ version, files: [{ url: 'orvel_0.3.0_amd64.deb', size: 1, sha512: 'x' }, rest] })
}

async function check(served: string) {
  feed = served
  const { app } = new TestRuntime()
  const appImage = join(folder, 'Orvel.AppImage')
  const client = new UpdateClient({ app, appImage, version: '0.2.0', arch: 'x64' })
  client.configure({
    feedUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/latest`,
    autoDownload: true,
    autoInstallOnAppQuit: true,
    allowPrerelease: false,
    logger: console,
  })
  const outcome = new Promise<string>((resolve) => {
    client.on('update-not-available', () => resolve('none'))
    client.on('update-downloaded', ({ version }) => resolve(version))
    client.on('error', ({ message }) => resolve(message))
  })
  await client.checkForUpdates()
  return { app, client, outcome: await outcome, installed: () => readFileSync(appImage, 'utf8') }
}

test('a released file takes the place of the running one when the application quits', async () => {
  const { app, client, outcome, installed } = await check(feedOf({}))
  expect([outcome, installed()]).toEqual(['0.3.0', 'this release'])
  client.quitAndInstall(true, true)
  expect([installed(), app.relaunches, readdirSync(folder)]).toEqual([RELEASE, 1, ['Orvel.AppImage']])
  expect(statSync(join(folder, 'Orvel.AppImage')).mode & 0o111).toBe(0o111)
})

test.each([
  ['another digest', { sha512: createHash('sha512').update('other').digest('base64') }],
  ['fewer bytes than released', { size: RELEASE.length + 1 }],
  ['more bytes than released', { size: RELEASE.length - 1 }],
])('a file with %s is deleted and never installed', async (_, file) => {
  const { app, outcome, installed } = await check(feedOf(file))
  expect(outcome).toMatch(/not the file that was released/)
  app.quit()
  expect([installed(), readdirSync(folder)]).toEqual(['this release', ['Orvel.AppImage']])
})

test('nothing comes over an unsafe way, not even by a redirect', async () => {
  expect((await check(feedOf({ url: 'http://elsewhere.example/a.AppImage' }))).outcome).toMatch(/HTTPS/)
  expect((await check(feedOf({ url: 'moved.AppImage' }))).outcome).toMatch(/HTTPS/)
})

test.each(['0.2.0', '0.1.9', '0.3.0-beta.1'])('release %s is no update', async (version) => {
  expect((await check(feedOf({ version }))).outcome).toBe('none')
})

test('a feed without digests fails the check', async () => {
  await expect(check(feedOf({ sha512: '' }))).rejects.toThrow(/names no AppImage/)
})
