/**
 * `npm start` beside a bare Chromium that opens an empty page: the second start of each, until the window is at rest.
 * It takes port 3001, and a display where there is one.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { findChromium } from '@host/runtime/chromium/find-chromium'
import { startPracticeWorkspace } from '@practice/workspace/server'
import { WebSocket } from 'ws'

import { startWebApp } from '../e2e/kit/web-app'
import { pagesSettings } from '../scripts/build.mjs'
import { medianRatioOf, unlessEnded } from './ratio'

const ROUNDS = 7
const isHeadless = process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY
/** Leads to the pages from outside. The browser writes the port that it has found into its profile. */
const OBSERVED = ['--remote-debugging-port=0', '--remote-allow-origins=*']

interface Program {
  command: string
  args: string[]
  env: NodeJS.ProcessEnv
  profile: string
}

/** To the sign-in. */
export const startRatio = (): Promise<number> =>
  withHome(async (home) => {
    const application = applicationIn(home)
    await startOf(application)
    return compare(application, home)
  })

/** To the lists of somebody who has signed in before, at a service that runs already. */
export const signedInStartRatio = (): Promise<number> =>
  withHome(async (home) => {
    const practice = await startPracticeWorkspace({ agentPace: 0 })
    try {
      const web = await startWebApp(practice)
      const [stored] = (await (await web.enter()).context().storageState()).origins
      await web.stop()
      // With the same settings the pages need not be built anew.
      const application = applicationIn(home, { ...pagesSettings(), ORVEL_API_BASE: practice.url })
      await startOf(application, async (evaluate) => {
        const items = JSON.stringify(stored!.localStorage)
        await evaluate(`for (const { name, value } of ${items}) localStorage.setItem(name, value)`)
      })
      return await compare(application, home)
    } finally {
      await practice.close()
    }
  })

async function withHome(measure: (home: string) => Promise<number>): Promise<number> {
  const home = mkdtempSync(join(tmpdir(), 'orvel-bench-'))
  try {
    return await measure(home)
  } finally {
    rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function compare(application: Program, home: string): Promise<number> {
  const bare = bareChromiumIn(home)
  await startOf(bare)
  return medianRatioOf(
    () => startOf(application),
    () => startOf(bare),
    ROUNDS,
  )
}

const applicationIn = (home: string, settings: NodeJS.ProcessEnv = {}): Program => ({
  command: 'npm',
  args: ['start'],
  env: {
    ...settings,
    HOME: home,
    XDG_CONFIG_HOME: join(home, '.config'),
    ORVEL_HEADLESS: isHeadless ? '1' : '',
    ORVEL_CHROMIUM_FLAGS: OBSERVED.join(' '),
  },
  profile: join(home, '.config', 'orvel', 'browser'),
})

function bareChromiumIn(home: string): Program {
  const profile = join(home, 'bare')
  const root = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const args = [`--user-data-dir=${profile}`, '--no-first-run', ...OBSERVED, ...root]
  if (isHeadless) args.push('--headless')
  const page = 'data:text/html,<title>Page</title><p>An empty page'
  return { command: findChromium(process.env), args: [...args, page], env: { HOME: home }, profile }
}

type Evaluate = (expression: string) => Promise<void>

/** Starts the program and ends it again. Answers how many milliseconds it took until its window was at rest. */
async function startOf(program: Program, then?: (evaluate: Evaluate) => Promise<void>): Promise<number> {
  const { command, args, env, profile } = program
  const portFile = join(profile, 'DevToolsActivePort')
  rmSync(portFile, { force: true })
  const begun = now()
  const child = spawn(command, args, { env: { ...process.env, ...env }, stdio: ['ignore', 'pipe', 'pipe'] })
  let complaints = ''
  child.stdout.resume()
  child.stderr.on('data', (text) => (complaints += text))
  // Once everything has ended that it has started: npm goes first, while port and profile are still in use.
  const ended = new Promise((resolve) => child.once('close', resolve))
  const measure = async () => {
    const observer = await observePage(portFile)
    const rest = await observer.rest
    await then?.(observer.evaluate)
    observer.close()
    return rest - begun
  }
  try {
    return await unlessEnded(ended, measure())
  } catch (error) {
    console.error(complaints)
    throw error
  } finally {
    child.kill()
    await ended
  }
}

/** In milliseconds of the clock that the engine tells its times by. */
const now = () => Number(process.hrtime.bigint()) / 1e6

async function observePage(portFile: string) {
  const page = new WebSocket(await addressOfPage(portFile))
  await new Promise((resolve) => page.once('open', resolve))
  let lastId = 0
  const waiting = new Map<number, () => void>()
  const send = (method: string, params = {}) =>
    new Promise<void>((resolve) => {
      waiting.set(++lastId, resolve)
      page.send(JSON.stringify({ id: lastId, method, params }))
    })
  const rest = new Promise<number>((resolve) => {
    let loader = ''
    let marks: Record<string, number> = {}
    page.on('message', (data) => {
      const { id, method, params } = JSON.parse((data as Buffer).toString())
      waiting.get(id)?.()
      if (method !== 'Page.lifecycleEvent') return
      // A window begins with an empty document.
      if (params.loaderId !== loader) marks = {}
      loader = params.loaderId
      marks[params.name] = params.timestamp * 1000
      const { networkIdle, firstContentfulPaint } = marks
      if (networkIdle && firstContentfulPaint) resolve(Math.max(networkIdle, firstContentfulPaint))
    })
  })
  await send('Page.enable')
  await send('Page.setLifecycleEventsEnabled', { enabled: true })
  return {
    rest,
    evaluate: (expression: string) => send('Runtime.evaluate', { expression }),
    close: () => page.close(),
  }
}

async function addressOfPage(portFile: string): Promise<string> {
  for (;;) {
    await wait(50)
    const port = existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n')[0]
    if (!port) continue
    const targets = (await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()) as {
      type: string
      webSocketDebuggerUrl: string
    }[]
    const page = targets.find(({ type }) => type === 'page')
    if (page) return page.webSocketDebuggerUrl
  }
}
