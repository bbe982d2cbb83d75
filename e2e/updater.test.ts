/** The desktop host against a release feed on this machine. */
import { createHash } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, it } from 'vitest'

import { startDesktop, type Desktop } from './kit/desktop'

/** A release that tells when it is started. */
const RELEASE = '#!/bin/sh\necho started > "$(dirname "$0")/proof"\n'
const asset = (ext: string) => ({ arch: 'x64', ext, url: `https://releases.example/orvel.${ext}` })

/**
 * The feed reads version and digest when it is asked, so a test can change them before it starts
 * the application.
 */
let folder: string
let feed: Server
let desktop: Desktop | undefined
let digest: string
let version: string
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-feed-'))
  // The hash is taken from the very bytes the feed serves. They are plain ASCII, so the length of
  // the string is also the size in bytes.
  digest = createHash('sha512').update(RELEASE).digest('base64')
  version = '99.0.0'
  const file = () => ({ url: 'Orvel.AppImage', size: RELEASE.length, sha512: digest })
  feed = createServer(({ url = '' }, response) => {
    // The JSON names the packages to download, the yml the AppImage with its size and hash. JSON
    // is valid inside YAML, so the entry is inserted as it is.
    if (url === '/releases/latest.json')
      response.end(JSON.stringify({ version, downloads: { linux: [asset('AppImage'), asset('deb')] } }))
    else if (/^\/releases\/latest\/latest-linux.*\.yml$/.test(url))
      response.end(`version: 99.0.0\nfiles:\n  - ${JSON.stringify(file())}\n`)
    else if (url === '/releases/latest/Orvel.AppImage') response.end(RELEASE)
    else response.writeHead(404).end()
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => feed.listen(0, '127.0.0.1', resolve))
})
// The application stops first, as it may still use the feed and the folder. This also runs after
// tests in which it has already ended by itself.
afterEach(async () => {
  await desktop?.stop()
  feed.close()
  rmSync(folder, { recursive: true })
})

async function start(env: Record<string, string> = {}) {
  const url = `http://127.0.0.1:${(feed.address() as AddressInfo).port}/releases/latest`
  const started = await startDesktop({ env: { ORVEL_UPDATE_FEED_URL: url, ...env } })
  desktop = started
  // Looks at the menu anew on each call and gives undefined while the item is missing, so it can
  // be polled.
  const updateItem = async () =>
    (await started.look()).menu.at(-1)?.submenu?.find(({ id }) => id === 'app-update')?.label
  return { ...started, updateItem }
}

/**
 * APPIMAGE tells the application which file it runs from. Here that is a plain text file, whose
 * content shows whether it has been replaced.
 */
async function startAppImage() {
  const appImage = join(folder, 'Orvel.AppImage')
  writeFileSync(appImage, 'the running release')
  return { ...(await start({ APPIMAGE: appImage })), installed: () => readFileSync(appImage, 'utf8') }
}

it('offers a newer package in the menu, which leads to its download', async () => {
  const app = await start()
  await expect.poll(app.updateItem).toBe('Download Orvel v99.0.0…')
  const { openedUrls } = await app.act({ do: 'choose menu item', item: 'app-update' })
  expect(openedUrls).toEqual(['https://releases.example/orvel.deb'])
})

it('tells that there is nothing newer, in a box that a button closes', async () => {
  version = '0.0.1'
  const app = await start()
  await app.page.waitForLoadState()
  // Nobody can ask while the application looks by itself, which it does ten seconds after its start.
  const ask = () => app.act({ do: 'choose menu item', item: 'app-update' })
  // A refused request becomes the text of its error instead of failing the test, so the poll asks
  // again until one is accepted.
  await expect.poll(() => ask().then(() => 'asked', String)).toBe('asked')
  const box = app.page.getByRole('alertdialog', { name: "You're up to date" })
  await box.getByRole('button', { name: 'OK' }).click()
  await expect.poll(() => box.count()).toBe(0)
})

it('restarts an AppImage into its next release', async () => {
  const app = await startAppImage()
  await expect.poll(app.updateItem).toBe('Restart to Update (v99.0.0)')
  // The update is ready at this point, yet the file must stay untouched until somebody chooses the
  // restart.
  expect(app.installed()).toBe('the running release')
  app.act({ do: 'choose menu item', item: 'app-update' }).catch(() => {}) // it may end before it answers
  expect(await app.ended).toBe(0)
  expect(app.installed()).toBe(RELEASE)
  // The release writes "proof" beside itself, so this file shows that it was started and not only
  // copied. It may appear after the old process has ended, hence the poll.
  await expect.poll(() => readdirSync(folder)).toEqual(['Orvel.AppImage', 'proof'])
})

it('never installs a release that is not the one of the feed', async () => {
  // The feed still serves RELEASE with its right size, so only the hash disagrees.
  digest = createHash('sha512').update('another release').digest('base64')
  const app = await startAppImage()
  await expect
    .poll(() => app.page.evaluate(() => desktopBridge?.updater.getState()))
    .toMatchObject({ status: 'error', message: expect.stringContaining('not the file that was released') })
  app.act({ do: 'choose tray item', item: 'Quit' }).catch(() => {}) // it may end before it answers
  expect(await app.ended).toBe(0)
  // Quitting must not install the refused file either: the old content is still there, no "proof"
  // was written and no download is left in the folder.
  expect([app.installed(), readdirSync(folder)]).toEqual(['the running release', ['Orvel.AppImage']])
})
