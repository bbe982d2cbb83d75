/** The desktop runtime over a Chromium that is installed on the machine. */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'

import type { DesktopRuntime, Platform } from '../runtime'
import { Addresses } from './addresses'
import { ChromiumApplication } from './application'
import { openAppWindow, startBrowser } from './browser-process'
import { ChromiumDefaultSession } from './default-session'
import { readFacts, type Installation } from './facts'
import { findChromium } from './find-chromium'
import { ChromiumGuests } from './guests/guests'
import { createImage } from './image'
import { chooseItem } from './menu-items'
import { NotificationCentre } from './notification'
import { Overlays } from './overlays'
import { PageIpc } from './page-ipc'
import { ChromiumScheme } from './page-scheme'
import { prepareProfile } from './profile'
import { isRemotelyUsed, serveRemoteUser } from './remote-user'
import { interceptRequests } from './requests'
import { claimedItems, parseAccelerator } from './shortcuts'
import { type StorageChange, StorageJournal } from './storage-journal'
import { chromiumSwitches, guestSwitches } from './switches'
import { DesktopSystem } from './system'
import { UpdateClient } from './update-client'
import { Windows } from './windows'

/**
 * Answers at once, so that the host can register what must stand before the runtime is ready; the browser
 * starts right after. Throws `ChromiumMissing` when there is none.
 */
export function createChromiumRuntime(installation: Installation): DesktopRuntime {
  const { env, commandLine } = installation
  const executable = findChromium(env)
  const facts = readFacts(installation)
  // Setting ORVEL_HEADLESS to exactly "1" rules out a display everywhere. Otherwise only Linux is
  // checked, where DISPLAY or WAYLAND_DISPLAY has to be set.
  const hasDisplay = env.ORVEL_HEADLESS !== '1' && findDisplay(facts.platform, env)
  const addresses = new Addresses()
  const ipc = new PageIpc()
  const scheme = new ChromiumScheme(addresses)
  const session = new ChromiumDefaultSession(addresses, ipc)
  // Windows has no `getuid`, so the optional call gives undefined there and `isRoot` is false.
  const isRoot = process.getuid?.() === 0
  const overlays = new Overlays(ipc)
  const system = new DesktopSystem({
    platform: facts.platform,
    hasUser: hasDisplay,
    isPlayed: isRemotelyUsed(),
    ipc,
    // `windows` is declared further down, so it is passed as a function. Reading it while this
    // constructor runs would throw, and the same goes for `windows`, `guests` and `shortcuts` in
    // the callbacks of `app`.
    windows: () => windows,
    overlays,
    // For root the system's own opener starts no Chromium, as it doesn't give the first switch.
    opener: isRoot ? [executable, '--no-sandbox', '--test-type'] : undefined,
  })

  const app = new ChromiumApplication({
    facts,
    env,
    commandLine,
    hasDisplay,
    system,
    windows: () => windows.all(),
    endGuests: () => guests.end(),
    onMenu: () => windows.all().forEach(({ page }) => page.send('window:shortcuts', shortcuts())),
  })
  const journal = new StorageJournal(join(facts.userDataPath, 'storage-journal'))
  // `Windows` gets this very array while it is still empty, and `start` fills it later. It has to
  // be pushed to, as a new array would never reach the windows.
  const lostStorage: StorageChange[] = []
  ipc.on('storage:changed', (_, ...change) => journal.add(change as StorageChange))
  const windows = new Windows({
    addresses,
    ipc,
    key: `orvel-${randomUUID()}`,
    lostStorage,
    hasDisplay,
    facts,
    onPageCreated: (page) => app.emit('web-contents-created', page),
    onFocus: (window) => app.emit('browser-window-focus', window),
    onAllClosed: () => app.windowsClosed(),
  })
  const guests = new ChromiumGuests({
    executable,
    // A function, because `userAgent` is declared below and gets its real value only when the
    // browser has told its version. Each call reads what is known by then.
    switches: (profile) =>
      guestSwitches({
        profile,
        isRoot,
        hasDevices: hasDisplay,
        userAgent,
        extra: env.ORVEL_CHROMIUM_FLAGS ?? '',
      }),
    downloads: join(facts.homePath, 'Downloads'),
    userDataPath: facts.userDataPath,
    windows,
    overlays,
    colors: system,
    openExternal: (url) =>
      void system.openExternal(url).catch((error) => console.warn('[chromium] nothing opened', url, error)),
    onPageCreated: (page) => app.emit('web-contents-created', page),
  })
  let userAgent = ''
  // The first window's page shows the notifications. Without a display or a window there is no
  // page, and nothing is sent.
  const notifications = new NotificationCentre(ipc, () => (hasDisplay ? windows.all()[0]?.page : undefined))

  // Worked out from the menu at each call, so a changed menu needs no extra bookkeeping here.
  const shortcuts = () =>
    claimedItems(system.menu).map(({ accelerator }) => parseAccelerator(accelerator, facts.platform))
  // A new document knows no shortcuts yet, so each one gets them when it opens. `onMenu` above
  // brings them to windows that are open already.
  ipc.on('window:opened', ({ page }) => page.send('window:shortcuts', shortcuts()))
  ipc.on('window:shortcut', ({ page }, pressed) => {
    // The page sends back the accelerator as the menu spells it, and the first item with the same
    // text wins. A shortcut that has left the menu since then finds nothing and is dropped.
    const claimed = claimedItems(system.menu).find(({ accelerator }) => accelerator === pressed)
    if (claimed) chooseItem(claimed.item, windows.of(page))
  })

  async function start() {
    const profile = join(facts.userDataPath, 'browser')
    prepareProfile(profile)
    // What the journal kept must be in the array before the browser starts, since the windows'
    // pages get it in their settings.
    lostStorage.push(...journal.open())
    // The switches are read here once. A scheme or switch that the host adds after this point
    // doesn't reach the browser's command line.
    const browser = startBrowser(
      executable,
      chromiumSwitches({
        profile,
        headless: !hasDisplay,
        isRoot,
        webSecurity: facts.isPackaged,
        schemes: addresses.schemes,
        appended: app.switches,
        extra: env.ORVEL_CHROMIUM_FLAGS ?? '',
      }),
    )
    // Only an end with status 0 empties the journal. After any other end it stays for the next
    // start, as the browser may have lost what it was told to store.
    void browser.ended.then((reason) => {
      if (reason === 'status 0') journal.clear()
    })
    app.attach(browser)
    const { root } = browser.connection
    // The session and the interception are set up before `windows` gets its way to open windows,
    // so that a window's first request already meets them.
    session.connect(root)
    interceptRequests(root, { addresses, scheme, session, windows })
    windows.connect(browser.connection, (url, { width, height }) => {
      // With a display the executable opens the window on the same profile. Without one a target
      // is created over the connection, which also takes the size.
      if (hasDisplay) void openAppWindow(browser, { executable, profile, isRoot }, url)
      else root.tell('Target.createTarget', { url, newWindow: true, width, height })
      // Its first request would wait for them.
      if (url.startsWith('http')) void session.grantPermissions(url)
    })
    // Only the first result is used, but all three must succeed: one rejection ends the start and
    // reaches the `catch` below.
    const [{ product, jsVersion, userAgent: ownAgent }] = await Promise.all([
      root.send('Browser.getVersion'),
      // What these two load holds up nothing: the browser takes longer to start.
      guests.start(),
      scheme.prepare(),
    ])
    // Without a display the engine calls itself "HeadlessChrome". Cutting the word leaves
    // "Chrome", as with a display.
    userAgent = ownAgent.replace('Headless', '')
    // Everything up to the last slash goes, so "Chrome/1.2" leaves "1.2".
    facts.versions.engine = product.replace(/^.*\//, '')
    facts.versions.script = jsVersion
    if (isRemotelyUsed())
      serveRemoteUser(browser.connection, { system, windows, notifications }, () => app.exit(1))
    // Comes last, so that the versions and the user agent are in place when the host hears that
    // the runtime is ready.
    app.becomeReady()
  }
  // After the host's own start has run to its end.
  setImmediate(() => {
    // As `start` is async, an error thrown in its synchronous part, such as in `prepareProfile`,
    // ends up here too.
    start().catch(({ message }: Error) =>
      app.browserEnded(`The browser did not start (${message}). Run by itself, ${executable} tells why.`),
    )
  })

  return {
    facts,
    app,
    scheme,
    ipc,
    session,
    system,
    guests,
    // Only an AppImage is one file that another can replace.
    autoUpdater: env.APPIMAGE ? new UpdateClient({ ...facts, app, appImage: env.APPIMAGE }) : null,
    createWindow: (options) => windows.create(options),
    windows: () => windows.all(),
    createTray: () => system.createTray(),
    createNotification: (options) => notifications.create(options),
    createImage,
  }
}

const findDisplay = (platform: Platform, env: NodeJS.ProcessEnv) =>
  platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY)
