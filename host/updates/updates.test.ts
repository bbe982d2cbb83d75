/*
 * Tries updates as a whole on a test host: the updater, both menus, the page bridge, message boxes
 * and notifications together. The helper updating builds the host in the order the code needs and
 * returns the handles that the tests use. Setting APPIMAGE makes a packaged Linux run update in
 * place through the client; without it the run reads a manifest, which serveManifest supplies.
 * Tests then emit client events or click items, and look at what reached the user.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { installAppMenu } from '../menus/app-menu'
import type { AppUpdaterState } from '../bridge'
import type { Host } from '../host'
import { findMenuItem } from '../runtime/testing'
import { pageBridge, testHost } from '../testing'
import { createTrayController } from '../menus/tray'
import { registerUpdaterIpc, setupAppUpdater } from './updates'

for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()

/**
 * Setup starts the updater's real timers, so each test's host is remembered and stopped
 * afterwards.
 */
let started: Host | undefined
afterEach(() => started?.appUpdater?.stop())

async function updating(env: Host['env'] = {}, isPackaged = true) {
  const host = await testHost({ facts: { isPackaged, version: '0.2.0' }, env })
  started = host
  // The tray has to exist before the updater is set up, because setup hands it the first state.
  host.trayController = createTrayController(host)
  registerUpdaterIpc(host)
  setupAppUpdater(host)
  installAppMenu(host)
  host.mainWindow.createWindow()
  const window = host.runtime.windows()[0]!
  const { app, autoUpdater: client, system, trays } = host.runtime
  return {
    host,
    window,
    client,
    system,
    updater: pageBridge(window).updater,
    // Looked up afresh on each call, since the menus are rebuilt as the state changes and an item
    // kept from before would be out of date.
    menuItem: () => findMenuItem(app.menu, 'app-update'),
    trayItem: () => findMenuItem(trays[0]!.menu, 'app-update'),
  }
}

const asset = (ext: string, url: string) => ({ arch: 'x64', ext, url })

/**
 * Replaces the fetch of one host after setup, which works because the updater looks it up at each
 * check.
 */
function serveManifest({ system }: Awaited<ReturnType<typeof updating>>, ...linux: object[]) {
  system.fetch = vi.fn(async () => Response.json({ version: '0.3.0', downloads: { linux } }))
}

test('a Linux package is offered the newer package, in both menus and to the pages', async () => {
  // The spaces and trailing slashes are cut off, and then the ending "/latest" becomes
  // "/latest.json".
  const here = await updating({ ORVEL_UPDATE_FEED_URL: ' https://feed.example/releases/latest// ' })
  serveManifest(
    here,
    asset('AppImage', 'https://x.example/a.AppImage'),
    asset('deb', 'https://x.example/a.deb'),
  )
  const states: AppUpdaterState[] = []
  here.updater.onState((state) => states.push(state))
  expect(await here.updater.check()).toMatchObject({ status: 'manual' })

  expect(here.system.fetch).toHaveBeenCalledWith('https://feed.example/releases/latest.json')
  expect(states.map(({ status }) => status)).toEqual(['checking', 'manual'])
  // One state feeds both menus, so their labels have to agree. Below, the menu and the page each
  // open the address once, which gives two equal entries.
  expect([here.menuItem()?.label, here.trayItem()?.label]).toEqual(Array(2).fill('Download Orvel v0.3.0…'))
  here.menuItem()?.click?.()
  await here.updater.openDownload()
  expect(here.system.openedUrls).toEqual(Array(2).fill('https://x.example/a.deb'))
})

test('a manifest opens nothing but web addresses', async () => {
  const here = await updating()
  // The check itself still finds this installer; it is the opening that refuses a file address.
  serveManifest(here, asset('deb', 'file:///etc/passwd'))
  await here.updater.check()
  await here.updater.openDownload()
  expect(here.system.openedUrls).toEqual([])
})

test('a manifest that is not there fails the check', async () => {
  const { updater } = await updating()
  expect(await updater.check()).toMatchObject({ status: 'error', message: 'latest.json: HTTP 404' })
})

test('a download rebuilds the menus once a tenth, and the pages hear of all of it', async () => {
  const { host, client, updater, menuItem } = await updating({ APPIMAGE: '/opt/Orvel.AppImage' })
  const rebuilt = vi.spyOn(host.runtime.app, 'setApplicationMenu')
  const told = vi.fn()
  updater.onState(told)
  client.emit('update-available', { version: '0.3.0' })
  for (let percent = 1; percent <= 100; percent++) client.emit('download-progress', { percent })
  // The states run from 0 to 100, one for "update-available" and one for each percent, so the page
  // hears 101. The menus follow the tens: 0 to 9 share one build, and so on up to 100 on its own,
  // which makes 11.
  expect([rebuilt.mock.calls.length, told.mock.calls.length]).toEqual([11, 101])
  expect(menuItem()).toMatchObject({ label: 'Downloading Update (100%)…', enabled: false })
})

test('whoever has the window out of sight hears once that an update is ready, and a click installs it', async () => {
  const { host, client, window } = await updating({ APPIMAGE: '/opt/Orvel.AppImage' })
  const { notifications, trays } = host.runtime
  window.show()
  client.emit('update-downloaded', { version: '0.3.0' })
  window.hide()
  // Version 0.3.0 came while the window was on screen and counts as told from then on, so hiding
  // the window doesn't bring a notification later.
  client.emit('update-downloaded', { version: '0.3.0' })
  expect(notifications).toEqual([])

  client.emit('update-downloaded', { version: '0.4.0' })
  // The repeat must not notify again: each version is told once.
  client.emit('update-downloaded', { version: '0.4.0' })
  expect(notifications.map(({ options }) => options.title)).toEqual(['Orvel 0.4.0 is ready'])
  notifications[0]?.emit('click')
  // The click doesn't wait for the installation, which first ends the running work, so the result
  // is polled for.
  await expect.poll(() => client.installs).toHaveLength(1)
  expect([host.isQuitting, trays[0]?.destroyed]).toEqual([true, true])
})

test('the user’s own check tells its outcome, and may lead on', async () => {
  const { client, system, menuItem } = await updating({ APPIMAGE: '/opt/Orvel.AppImage' })
  // Clicking doesn't return the check's promise, so this waits until one more message box has
  // appeared and answers that one.
  const ask = async () => {
    const asked = system.messageBoxes.length
    menuItem()?.click?.()
    await expect.poll(() => system.messageBoxes).toHaveLength(asked + 1)
    return system.messageBoxes.at(-1)
  }
  // Replaces the client's check for the next question; each version of it leads to another
  // outcome.
  client.checkForUpdates = async () => client.emit('update-not-available')
  expect(await ask()).toMatchObject({ message: "You're up to date", buttons: [] })
  client.checkForUpdates = () => Promise.reject(new Error('offline'))
  expect(await ask()).toMatchObject({ type: 'warning', detail: 'offline' })

  // Button 1 is "Later", so the update stays ready and nothing is installed.
  system.pressedButton = 1
  client.checkForUpdates = async () => client.emit('update-downloaded', { version: '0.3.0' })
  expect(await ask()).toMatchObject({ buttons: ['Restart Now', 'Later'], defaultId: 0, cancelId: 1 })
  expect(client.installs).toEqual([])
  // The item now offers the restart itself. The pressed button is still "Later", so this
  // installation can't come from an accepted message box.
  menuItem()?.click?.()
  await expect.poll(() => client.installs).toHaveLength(1)
})

// An unpackaged run has no feed unless the variable asks for one, and an empty feed turns a
// packaged run off as well. An unset variable is different from an empty one: it means the default
// feed.
test.each<[string, Host['env'], boolean, AppUpdaterState['status']]>([
  ['an unpackaged run', {}, false, 'unsupported'],
  ['an unpackaged run that asks for updates', { ORVEL_UPDATER_DEV: '1' }, false, 'idle'],
  ['a packaged run', {}, true, 'idle'],
  ['a packaged run with its feed emptied', { ORVEL_UPDATE_FEED_URL: '' }, true, 'unsupported'],
])('%s starts %3$s', async (_, env, isPackaged, status) => {
  expect(await (await updating(env, isPackaged)).updater.getState()).toMatchObject({ status })
})
