/** What lets agents work outside the application: the driver of the user's computer, and the user's own Chrome. */
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'

const desktop = await sharedDesktop()

const stateFile = () => join(desktop.home, '.orvel', 'computer-mcp.json')

/** What an agent is answered. */
async function ask(method: string, params?: object) {
  // Read anew for each question, so the address and the token are those that the application has
  // written last.
  const { url, token } = JSON.parse(readFileSync(stateFile(), 'utf8'))
  const response = await fetch(url, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}` },
    body: JSON.stringify({ jsonrpc: '2.0', id: 1, method, params }),
  })
  return response.json()
}
const call = (name: string, args: object) => ask('tools/call', { name, arguments: args })

it('tells the user’s own Chrome where to find it', async () => {
  const folder = join(desktop.home, '.config', 'google-chrome', 'NativeMessagingHosts')
  await expect.poll(() => existsSync(join(folder, 'com.orvel.chrome.json'))).toBe(true)
  const { path, allowed_origins } = JSON.parse(readFileSync(join(folder, 'com.orvel.chrome.json'), 'utf8'))
  expect(allowed_origins[0]).toMatch(/^chrome-extension:\/\/[a-p]{32}\/$/)

  // Chrome puts the length before each message as four bytes, lowest first: 2, 0, 0, 0 and then
  // the two characters "{}". The answer comes in the same form, so its first four bytes are cut
  // off before parsing.
  const question = Buffer.from('\u0002\u0000\u0000\u0000{}')
  // Starts the very program that the manifest names, as Chrome would, with HOME pointing to the
  // home folder of the tested application.
  const answer = execFileSync(path, { input: question, env: { ...process.env, HOME: desktop.home } })
  expect(JSON.parse(answer.subarray(4).toString())).toEqual({ desktop: true })
})

it('lets agents use the computer once its driver is installed, and leaves nothing running', async () => {
  await expect.poll(() => existsSync(stateFile())).toBe(true)
  // The service already answers before the driver is there, but with an error whose code says what
  // is missing.
  expect(await ask('tools/list')).toMatchObject({ error: { data: { code: 'computer_use_not_ready' } } })

  const installed = await desktop.page.evaluate(() => desktopBridge?.computerUse.install())
  expect(installed).toMatchObject({ success: true, status: { state: 'ready', binarySource: 'downloaded' } })
  expect((await ask('tools/list')).result.tools).toContainEqual(
    expect.objectContaining({ name: 'type_text' }),
  )
  // Text typed into process 4102 can be read back from its window, while the same call for 4103 is
  // refused with a code of its own.
  await call('type_text', { pid: 4102, text: 'Hello' })
  expect(await call('get_window_state', { pid: 4102 })).toMatchObject({
    result: { structuredContent: { text: 'Hello' } },
  })
  expect(await call('type_text', { pid: 4103, text: 'rm -rf /' })).toMatchObject({
    error: { data: { code: 'orvel_blocked_app' } },
  })

  // The address has to be read now, as the state file is gone once the application has ended.
  const health = new URL('/health', JSON.parse(readFileSync(stateFile(), 'utf8')).url)
  expect(driverProcesses()).toHaveLength(2)
  await desktop.act({ do: 'choose tray item', item: 'Quit' }).catch(() => {}) // it may end before it answers
  // Only after the exit is it certain that the file and the port are given up. The driver's
  // processes may take a moment longer, so they are polled.
  expect(await desktop.ended).toBe(0)
  expect(existsSync(stateFile())).toBe(false)
  await expect(fetch(health)).rejects.toThrow('fetch failed')
  await expect.poll(driverProcesses).toEqual([])
})

/** The processes of the driver that lies in this application's home folder. */
const driverProcesses = () =>
  execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(join(desktop.home, '.orvel', 'cua-driver')))
