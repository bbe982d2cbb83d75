/*
 * Runs the application class with hand-made contexts that hold only what each test touches. One
 * test reads the desktop entry written for links; the other plays an ending during which a second
 * start arrives, and looks for the file which that start's command creates.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, it, vi } from 'vitest'

import { ChromiumApplication, type ApplicationContext } from './application'
import type { BrowserProcess } from './browser-process'
import { takeInstanceLock } from './instance-lock'

it.each([
  [{}, '/usr/bin/node /app/host.js'],
  [{ APPIMAGE: '/home/ada/Orvel.AppImage' }, '/home/ada/Orvel.AppImage'],
])('has links opened by a program that is there when it does not run: %j', (env, command) => {
  const homePath = mkdtempSync(join(tmpdir(), 'orvel-application-'))
  // Only the first two words become the command, so the link is dropped; an AppImage replaces
  // both.
  const commandLine = ['/usr/bin/node', '/app/host.js', 'orvel://auth']
  const context = {
    facts: { platform: 'linux', homePath },
    // Without the tools that would tell the desktop of whoever runs this test.
    env: { ...env, PATH: homePath },
    commandLine,
    hasDisplay: true,
  } as unknown
  new ChromiumApplication(context as ApplicationContext).setAsDefaultProtocolClient('orvel')
  const entry = join(homePath, '.local/share/applications/orvel-links.desktop')
  expect(readFileSync(entry, 'utf8')).toContain(`\nExec=${command} %u\n`)
  rmSync(homePath, { recursive: true })
})

it('runs again for a start that came while it ended', async () => {
  // On a busy machine the other start takes longer than the application would wait for its browser.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const folder = mkdtempSync(join(tmpdir(), 'orvel-application-'))
  // The new program is spawned just before `process.exit`, which must return here for the test to
  // go on.
  const exit = vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
  const app = new ChromiumApplication({
    facts: { userDataPath: folder },
    env: process.env,
    commandLine: ['/nowhere/orvel'],
    // With no window left open, `quit` goes straight on to wait for the browser.
    windows: () => [],
    endGuests: async () => {},
  } as unknown as ApplicationContext)
  let endBrowser!: (reason: string) => void
  const ended = new Promise<string>((resolve) => (endBrowser = resolve))
  app.attach({ connection: { end() {} }, kill() {}, ended } as unknown as BrowserProcess)
  expect(app.requestSingleInstanceLock()).toBe(true)

  app.quit()
  const proof = join(folder, 'proof')
  // The lock is held, so this start gets none and its command line goes to the holder, which keeps
  // it because it is already ending.
  expect(takeInstanceLock(folder, ['/usr/bin/env', 'touch', proof], () => {})).toBeNull()
  // A few turns, in which the words of the other start arrive.
  for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setImmediate(resolve))
  // Only now does the ending go on: the fake clock never reaches the time limit.
  endBrowser('status 0')
  await expect.poll(() => existsSync(proof)).toBe(true)
  expect(exit).toHaveBeenCalledWith(0)

  vi.useRealTimers()
  exit.mockRestore()
  rmSync(folder, { recursive: true })
})
