import { spawn } from 'node:child_process'
import { connect } from 'node:net'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'

import { Connection } from './connection'

export interface BrowserProcess {
  readonly connection: Connection
  /** None when the program could not be started. */
  readonly pid: number | undefined
  /** Resolves with the reason when the process has ended, or could not be started. */
  readonly ended: Promise<string>
  /** Ends the process and all that it started. */
  kill(signal: NodeJS.Signals): void
}

/**
 * The browser is driven through pipes that only this process holds: no other program can reach the pages,
 * and the browser ends when this process does.
 */
export function startBrowser(executable: string, switches: string[]): BrowserProcess {
  // A group of its own: Ctrl+C in a terminal reaches the host alone, which then ends the browser in order.
  const child = spawn(executable, switches, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    detached: process.platform !== 'win32',
  })
  const ended = new Promise<string>((resolve) => {
    child.once('exit', (code, signal) => resolve(signal ?? `status ${code}`))
    child.once('error', ({ message }) => resolve(message))
  })
  return {
    pid: child.pid,
    connection: new Connection(child.stdio[3] as Writable, child.stdio[4] as Readable),
    ended,
    kill(signal) {
      if (!child.pid) return
      try {
        // Windows soon gives the number of a process that has ended to another one.
        if (process.platform === 'win32') child.kill(signal)
        else process.kill(-child.pid, signal)
      } catch {
        // It has ended already.
      }
    },
  }
}

/**
 * A window without tabs or an address field. Only a start of the program can ask for one: it hands the wish
 * over to the browser that runs on the same profile. Saying the same words to that browser takes a fraction of it.
 */
export async function openAppWindow(
  browser: Pick<BrowserProcess, 'ended'>,
  { executable, profile, isRoot }: { executable: string; profile: string; isRoot: boolean },
  url: string,
): Promise<void> {
  // "test-type" keeps the browser's remarks about its own switches out of the window.
  const switches = [`--user-data-dir=${profile}`, `--app=${url}`, '--test-type']
  if (isRoot) switches.push('--no-sandbox')
  if (await handOver(profile, [executable, ...switches])) return
  const start = spawn(executable, switches, { stdio: 'ignore' })
  start.once('error', (error) => console.error('[chromium] no window could be opened', error))
  // Without a browser to hand the wish to, it would become one itself.
  void browser.ended.then(() => start.kill('SIGKILL'))
}

/** Whether the browser of the profile took the command line. On Windows it listens in another way. */
function handOver(profile: string, commandLine: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    let answer = ''
    connect({ path: join(profile, 'SingletonSocket'), allowHalfOpen: true })
      .setEncoding('utf8')
      .on('data', (part) => (answer += part))
      .on('error', () => {}) // told by its end
      .on('close', () => resolve(answer === 'ACK'))
      .end(['START', process.cwd(), ...commandLine].join('\0'))
  })
}
