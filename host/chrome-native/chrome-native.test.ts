/*
 * Drives the `chromeNative` family through a page's bridge, with a temporary folder as home,
 * resources and project. Small shell scripts take the place of `reg`, `open`, the browsers and the
 * like; each writes its arguments to a file, which the tests read back to see what was started.
 * `machine` builds a host for a chosen platform, registers the handlers and stops the presence
 * timer again, so only the last test lets that timer run. Programs have to be placed before the
 * request that looks for them, and the folder is made anew for each test.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import type { Platform } from '../runtime/runtime'
import { writeProgram } from '../runtime/testing-program'
import { ORVEL_EXTENSION_IDS } from '../settings'
import { pageBridge, testHost, testWindow } from '../testing'
import { disposeChromeNativeIpc, registerChromeNativeIpc } from './chrome-native-ipc'

/**
 * Sixteen letters from a to p, twice: the 32 characters that a valid id has.
 */
const ID = 'abcdefghijklmnop'.repeat(2)
let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-chrome-'))
  mkdirSync(join(folder, 'programs'))
})
afterEach(() => {
  // Undoes the fake clock of the last test even when that test fails.
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

const home = (path: string) => readFileSync(join(folder, 'home', path), 'utf8')
const record = (path: string) => JSON.parse(home(path))

function write(path: string, text: string) {
  mkdirSync(dirname(join(folder, path)), { recursive: true })
  writeFileSync(join(folder, path), text)
  // The mode makes the file executable, which the Chrome of the Windows test needs in order to be
  // spawned.
  chmodSync(join(folder, path), 0o755)
}

/** A program of the system, which writes down how it was started. */
const place = (name: string, end = '') =>
  writeProgram(
    join(folder, 'programs', name),
    `printf '%s\\n' "$@" > "${folder}/${name}.tmp"\n/bin/mv "${folder}/${name}.tmp" "${folder}/${name}"\n${end}`,
  )

/**
 * Null means that the program has not run. The script writes under a `.tmp` name and then moves
 * the file, so a poll never sees half of the arguments. Without arguments `printf` still prints
 * one empty line, which reads as `['']`.
 */
const startedWith = (name: string) =>
  existsSync(join(folder, name)) ? readFileSync(join(folder, name), 'utf8').trimEnd().split('\n') : null

async function machine({
  platform = 'linux',
  isPackaged = true,
}: { platform?: Platform; isPackaged?: boolean } = {}) {
  const executable = platform === 'win32' ? 'orvel-chrome-host.exe' : 'orvel-chrome-host'
  if (isPackaged) write(`resources/chrome-native/${executable}`, '')
  // A packaged run finds nothing but the programs placed by the test, so a browser of the real
  // system cannot be started by accident. The development run adds the real PATH, because it has
  // to find `which` and `node`.
  const path = [join(folder, 'programs'), ...(isPackaged ? [] : [process.env.PATH])]
  const host = await testHost({
    facts: {
      platform,
      homePath: join(folder, 'home'),
      resourcesPath: join(folder, 'resources'),
      appRoot: join(folder, 'project', 'app'),
    },
    env: { PATH: path.join(delimiter), PROGRAMFILES: join(folder, 'Programs') },
  })
  registerChromeNativeIpc(host)
  // Registering has already written the presence file and created `.orvel`. Stopping the timer
  // here keeps it from outliving the test or writing over what `install` records.
  disposeChromeNativeIpc(host)
  return { host, bridge: pageBridge(testWindow(host)).chromeNative }
}

describe('registering the native host', () => {
  test('lets the paired extension and the workspace’s own connect', async () => {
    const { bridge } = await machine()
    const statusPath = join(folder, 'home', '.orvel', 'chrome-native.json')
    // No id is given and none is stored, so the list is just the workspace's own and its first
    // entry is the one answered.
    expect(await bridge.install()).toEqual({
      success: true,
      extensionId: ORVEL_EXTENSION_IDS[0],
      extensionIds: ORVEL_EXTENSION_IDS,
      statusPath,
    })
    expect(await bridge.setExtensionId('short')).toEqual({ ok: false, error: 'valid extensionId required' })
    expect(await bridge.setExtensionId(` ${ID} `)).toEqual({ ok: true })
    // Pairing stores the id but does not register anything: the status keeps the ids of the last
    // install until the next one.
    expect((await bridge.status()).status?.extensionIds).toEqual(ORVEL_EXTENSION_IDS)

    // The given id replaces the stored `ID`, which therefore drops out of the list. It is also one
    // of the workspace's own, and is listed once, in front.
    expect(await bridge.install(ORVEL_EXTENSION_IDS[1])).toMatchObject({
      extensionIds: [ORVEL_EXTENSION_IDS[1], ORVEL_EXTENSION_IDS[0]],
    })
    expect(await bridge.install(ID)).toMatchObject({ extensionIds: [ID, ...ORVEL_EXTENSION_IDS] })

    const hostPath = join(folder, 'resources', 'chrome-native', 'orvel-chrome-host')
    const manifestPath = '.config/google-chrome/NativeMessagingHosts/com.orvel.chrome.json'
    expect(record(manifestPath)).toEqual({
      name: 'com.orvel.chrome',
      description: 'Orvel Chrome native host — wake Chrome, verify files, desktop bridge',
      path: hostPath,
      type: 'stdio',
      allowed_origins: [ID, ...ORVEL_EXTENSION_IDS].map((id) => `chrome-extension://${id}/`),
    })
    expect(await bridge.status()).toEqual({
      status: {
        hostName: 'com.orvel.chrome',
        installedAt: expect.stringMatching(/^\d{4}-.*\.\d{3}Z$/),
        hostPath,
        manifestPath: join(folder, 'home', manifestPath),
        extensionIds: [ID, ...ORVEL_EXTENSION_IDS],
        chromeFlavor: 'chrome',
        platform: 'linux',
      },
      extensionId: ID,
    })
    // `install` adds the ids to the presence file as well, for the native host to read.
    expect(record('.orvel/desktop-chrome.json').extensionIds).toEqual([ID, ...ORVEL_EXTENSION_IDS])
    // The id is refused before anything is written, and the message repeats it with its spaces.
    expect(await bridge.install(' none ')).toEqual({
      success: false,
      error: 'Invalid Chrome extension id:  none ',
    })
  })

  test('on Windows names the manifest in the registry', async () => {
    place('reg')
    const { bridge } = await machine({ platform: 'win32' })
    expect(await bridge.install()).toMatchObject({ success: true })
    const manifest = join(
      folder,
      'home',
      '.orvel',
      'chrome-native',
      'windows-manifests',
      'com.orvel.chrome.json',
    )
    const key = 'HKCU\\Software\\Google\\Chrome\\NativeMessagingHosts\\com.orvel.chrome'
    // The registry's default value for the key has to hold the full path of the manifest, passed
    // as one argument.
    expect(startedWith('reg')).toEqual(['add', key, '/ve', '/t', 'REG_SZ', '/d', manifest, '/f'])
    expect(existsSync(manifest)).toBe(true)

    // With the earlier record gone, a null status below proves that a failed `reg` leaves no new
    // one.
    rmSync(join(folder, 'home', '.orvel', 'chrome-native.json'))
    place('reg', 'echo Access denied >&2; exit 1')
    expect(await bridge.install()).toEqual({ success: false, error: 'Access denied' })
    expect((await bridge.status()).status).toBeNull()
  })

  test('in a development run is left to the extension’s own project', async () => {
    const { bridge } = await machine({ isPackaged: false })
    expect(await bridge.install()).toMatchObject({
      success: false,
      error: expect.stringContaining('not found'),
    })
    // The application's root is `project/app`, so this script is found by the second candidate,
    // one folder up; two folders up there is none.
    write(
      'project/extension/native-host/install.mjs',
      `import { writeFileSync } from 'node:fs'\nwriteFileSync(${JSON.stringify(join(folder, 'script'))}, process.argv[2])`,
    )
    expect(await bridge.install()).toMatchObject({ success: true })
    expect(startedWith('script')).toEqual([`--extension-id=${ORVEL_EXTENSION_IDS.join(',')}`])
    // `console.error()` prints just a line break, which is empty once trimmed, so the message
    // falls back to the exit code.
    write('project/extension/native-host/install.mjs', 'console.error()\nprocess.exitCode = 4')
    expect(await bridge.install()).toEqual({ success: false, error: 'install exited 4' })
  })
})

describe('starting Chrome', () => {
  // `orvel.example` has no scheme and does not parse; the other two parse, but their schemes are
  // neither http nor https.
  test.each(['file:///etc/passwd', 'orvel.example', 'javascript:alert(1)'])('opens no %s', async (url) => {
    place('google-chrome')
    const { bridge } = await machine()
    expect(await bridge.ensureChrome(url)).toEqual({
      ok: false,
      error: 'Only http(s) URLs can be opened in Chrome',
    })
    expect(startedWith('google-chrome')).toBeNull()
  })

  test('takes the first program that is there, with the address as one argument', async () => {
    const { bridge } = await machine()
    // Blanks count as no address. None of the three browsers is on the PATH, so each spawn fails
    // in turn and the list runs out.
    expect(await bridge.ensureChrome('  ')).toEqual({ ok: false, error: 'Could not launch Google Chrome' })
    place('xdg-open')
    // `xdg-open` comes last and is tried only with an address. The address passes through `URL`,
    // which turns the space into `%20` and the quotes into `%22`, while the semicolon stays as
    // part of the one argument.
    expect(await bridge.ensureChrome('https://a.example/x y;"z"')).toEqual({ ok: true, via: 'xdg-open' })
    await expect.poll(() => startedWith('xdg-open')).toEqual(['https://a.example/x%20y;%22z%22'])
    place('google-chrome-stable')
    expect(await bridge.ensureChrome()).toEqual({ ok: true, via: 'google-chrome-stable' })
    // The answer comes once the program has started, not when it is done, so its file has to be
    // polled for.
    await expect.poll(() => startedWith('google-chrome-stable')).toEqual([''])
  })

  test('on a Mac asks the system for it', async () => {
    place('open')
    const { bridge } = await machine({ platform: 'darwin' })
    expect(await bridge.ensureChrome('https://a.example')).toEqual({ ok: true, via: 'open' })
    // The standard form of the address adds the final slash.
    await expect.poll(() => startedWith('open')).toEqual(['-a', 'Google Chrome', 'https://a.example/'])
  })

  test('on Windows leaves an address to the preferred browser where there is no Chrome', async () => {
    place('explorer.exe')
    const { bridge } = await machine({ platform: 'win32' })
    // Without Chrome and without an address there is no command to try at all.
    expect(await bridge.ensureChrome()).toMatchObject({ ok: false })
    expect(await bridge.ensureChrome('https://a.example')).toEqual({ ok: true, via: 'explorer.exe' })
    const chrome = join('Programs', 'Google', 'Chrome', 'Application', 'chrome.exe')
    write(chrome, '#!/bin/sh\n')
    // Now that `PROGRAMFILES` leads to a Chrome, it is preferred to `explorer.exe`, and `via` is
    // its full path.
    expect(await bridge.ensureChrome()).toEqual({ ok: true, via: join(folder, chrome) })
  })
})

test('keeps telling that the application runs, until it quits', async () => {
  // Just the interval and the clock are faked, so that other timers and promises go on as usual
  // and `updatedAt` can be compared exactly.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  const host = await testHost({ facts: { homePath: join(folder, 'home') } })
  registerChromeNativeIpc(host)
  const first = record('.orvel/desktop-chrome.json')
  expect(first).toEqual({ app: 'orvel-desktop', updatedAt: Date.now(), pid: process.pid })
  // One full interval brings exactly one further write; the 60 seconds after disposal would bring
  // two more if the timer still ran.
  vi.advanceTimersByTime(30_000)
  expect(record('.orvel/desktop-chrome.json').updatedAt).toBe(first.updatedAt + 30_000)
  disposeChromeNativeIpc(host)
  vi.advanceTimersByTime(60_000)
  expect(record('.orvel/desktop-chrome.json').updatedAt).toBe(first.updatedAt + 30_000)
})
