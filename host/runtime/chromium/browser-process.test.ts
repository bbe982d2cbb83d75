/*
 * Runs openAppWindow against a temporary profile to see which of its two ways it takes. A local
 * socket in the profile plays the running browser and records what it is sent, while a small
 * script plays the program and leaves a file once it has been started. The words on the socket and
 * the presence of that file together tell a handover from a start.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import { writeProgram } from '../testing-program'
import { openAppWindow } from './browser-process'

/** A profile, and a program that writes down how it was started. */
function startProfile() {
  const profile = mkdtempSync(join(tmpdir(), 'orvel-profile-'))
  onTestFinished(() => rmSync(profile, { recursive: true }))
  const executable = join(profile, 'program')
  // The script writes its arguments beside itself, so started() gives false until it has run and
  // its command line afterwards.
  writeProgram(executable, 'echo "$@" >"$0.started"')
  const started = () => existsSync(`${executable}.started`) && readFileSync(`${executable}.started`, 'utf8')
  const open = () =>
    openAppWindow({ ended: new Promise(() => {}) }, { executable, profile, isRoot: false }, 'http://a.test/')
  return { profile, executable, started, open }
}

/** The browser that runs on the profile. Answers what it hears. */
async function listen(profile: string, answer: string): Promise<string[]> {
  const heard: string[] = []
  // Half-open, because the client ends its side after the request and still waits for the answer.
  const browser = createServer({ allowHalfOpen: true }, (socket) => {
    let text = ''
    socket.on('data', (part) => (text += part)).on('end', () => (heard.push(text), socket.end(answer)))
  })
  await new Promise<void>((resolve) => browser.listen(join(profile, 'SingletonSocket'), resolve))
  onTestFinished(() => void browser.close())
  return heard
}

const isWindows = process.platform === 'win32'

test.skipIf(isWindows)(
  'the browser that runs is asked for a window without another start of it',
  async () => {
    const { profile, executable, started, open } = startProfile()
    const heard = await listen(profile, 'ACK')
    await open()
    const words = [executable, `--user-data-dir=${profile}`, '--app=http://a.test/', '--test-type']
    expect(heard).toEqual([['START', process.cwd(), ...words].join('\0')])
    expect(started()).toBe(false)
  },
)

// Only an exact ACK counts as taken. Another word, an end without a word and a socket that does
// not exist all lead to a start.
test.skipIf(isWindows).each(['SHUTDOWN', '', null])(
  'the program is started for a window when the browser answers %j',
  async (answer) => {
    const { profile, started, open } = startProfile()
    if (answer !== null) await listen(profile, answer)
    await open()
    // openAppWindow returns once it has spawned the program, not when that has run, so the file is
    // polled for.
    await vi.waitFor(() => expect(started()).toContain('--app=http://a.test/'), 10_000)
  },
)
