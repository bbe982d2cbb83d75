/** A desktop host in a home folder of its own, its pages as Playwright's, and the user of its system. */
import { fork, type ChildProcess } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import type { DesktopState } from '@host/runtime/chromium/desktop-state'
import type { FromHost, ToHost, UserAct } from '@host/runtime/chromium/remote-user'
import { freePort } from '@host/testing'
import { chromium, type Browser, type BrowserContext, type Page } from 'playwright-core'

import { serveDebugging } from './debugging'
import { PATIENCE_MS } from './patience'

export interface RunningHost {
  readonly process: ChildProcess
  readonly home: string
  /** The page of the first window. */
  readonly page: Page
  /** The pages of all windows. */
  readonly context: BrowserContext
  /** The same pages anew: Playwright gives up on a page that has crashed once. */
  readonly connect: () => Promise<BrowserContext>
  /** Does what a user of the system would, and answers what the system shows afterwards. */
  readonly act: (act: UserAct) => Promise<DesktopState>
  readonly look: () => Promise<DesktopState>
  /** Starts the application once more beside this one; answers how that start ended. */
  readonly startAgain: (...args: string[]) => Promise<number | null>
  readonly readLog: () => string
  /** Resolves with the host's exit code. */
  readonly ended: Promise<number | null>
  readonly stop: () => Promise<void>
}

export interface HostOptions {
  script: string
  args?: string[]
  env?: Record<string, string>
  /** Node's own arguments. */
  nodeArgs?: string[]
  /** The home of an earlier run. It outlives this one too. */
  home?: string
}

const END_LIMIT_MS = 10_000

export async function launchHost({
  script,
  args = [],
  env,
  nodeArgs,
  home: given,
}: HostOptions): Promise<RunningHost> {
  const home = given ?? mkdtempSync(join(tmpdir(), 'orvel-e2e-'))
  // Many hosts run side by side, and each has servers for its agents.
  const toolServerPort = await freePort()
  const run = (...given: string[]) =>
    fork(script, given, {
      env: {
        ...process.env,
        HOME: home,
        XDG_CONFIG_HOME: '',
        XDG_DATA_HOME: '',
        // What a browser leaves there when it is killed. Elsewhere the path is too long for its socket.
        ...(process.platform === 'linux' ? { TMPDIR: home } : {}),
        ORVEL_HEADLESS: '1',
        ORVEL_TOOL_SERVER_PORT: String(toolServerPort),
        ...env,
      },
      execArgv: nodeArgs ?? [],
      silent: true,
    })

  const host = run(...args)
  const ended = exitOf(host)
  const output = collectOutput(host)
  const debugging = await serveDebugging(host)

  const clients: Browser[] = []

  async function stop() {
    await Promise.all(clients.map((client) => client.close()))
    host.kill('SIGTERM')
    await Promise.race([ended, wait(END_LIMIT_MS, null, { ref: false })])
    host.kill('SIGKILL')
    await debugging.close()
    if (!given) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }

  try {
    const act = userOf(host, ended)
    await act({ do: 'look' })
    const connect = async () => {
      // Playwright never shows a page that it met crashed.
      while ((await act({ do: 'look' })).windows.some(({ hasCrashed }) => hasCrashed)) await wait(50)
      const browser = await chromium.connectOverCDP(debugging.url)
      clients.push(browser)
      const context = browser.contexts()[0]!
      context.setDefaultTimeout(PATIENCE_MS)
      if (context.pages().length === 0) await context.waitForEvent('page')
      return context
    }
    const context = await connect()
    return {
      process: host,
      home,
      page: context.pages()[0]!,
      context,
      connect,
      act,
      look: () => act({ do: 'look' }),
      startAgain: (...given) => exitOf(run(...given)),
      readLog: () => readLog(home),
      ended,
      stop,
    }
  } catch (error) {
    await stop()
    throw new Error(`The host did not start.\n${output()}`, { cause: error })
  }
}

const exitOf = (child: ChildProcess) =>
  new Promise<number | null>((resolve) => child.once('exit', (code) => resolve(code)))

function collectOutput(child: ChildProcess): () => string {
  let text = ''
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (part) => (text += part))
  return () => text
}

function readLog(home: string): string {
  const file = join(home, '.config', 'orvel', 'logs', 'main.log')
  return existsSync(file) ? readFileSync(file, 'utf8') : ''
}

type Answer = Extract<FromHost, { kind: 'answer' }>

function userOf(host: ChildProcess, ended: RunningHost['ended']): RunningHost['act'] {
  const waiting = new Map<number, (answer: Answer) => void>()
  const gone = ended.then((code) => Promise.reject(new Error(`The host ended with ${code}.`)))
  gone.catch(() => {}) // matters only to those who wait for an answer
  let lastId = 0
  host.on('message', (message: FromHost) => {
    if (message.kind === 'answer') waiting.get(message.id)?.(message)
  })
  return async (act) => {
    const id = ++lastId
    const answered = new Promise<Answer>((resolve) => waiting.set(id, resolve))
    host.send({ kind: 'ask', id, act } satisfies ToHost, () => {}) // its end tells why it hears nothing
    const { state, failure } = await Promise.race([answered, gone])
    waiting.delete(id)
    if (failure) throw new Error(failure)
    return state
  }
}
