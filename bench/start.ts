/**
 * `npm start` beside that of a bare Chromium with an empty page: the second start of each, until the window is at rest.
 * Both begin in the same way, as npm and Node take their time for any program, and on some machines most of it.
 * It takes port 3001, and a display where there is one.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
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

/** What `npm start` runs in a folder. */
interface Program {
  folder: string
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
  folder: process.cwd(),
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
  const folder = join(home, 'bare')
  const profile = join(folder, 'profile')
  const root = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const args = [`--user-data-dir=${profile}`, '--no-first-run', ...OBSERVED, ...root]
  if (isHeadless) args.push('--headless')
  const page = 'data:text/html,<title>Page</title><p>An empty page'
  const command = [findChromium(process.env), [...args, page], { stdio: 'inherit' }]
  mkdirSync(folder)
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ scripts: { start: 'node start.mjs' } }))
  writeFileSync(
    join(folder, 'start.mjs'),
    `import { spawn } from 'node:child_process'\nspawn(...${JSON.stringify(command)})\n`,
  )
  return { folder, env: { HOME: home }, profile }
}

type Evaluate = (expression: string) => Promise<unknown>

/** Starts the program and ends it again. Answers how many milliseconds it took until its window was at rest. */
async function startOf(program: Program, then?: (evaluate: Evaluate) => Promise<void>): Promise<number> {
  const { folder, env, profile } = program
  const portFile = join(profile, 'DevToolsActivePort')
  rmSync(portFile, { force: true })
  const begun = now()
  const child = spawn('npm', ['start'], {
    cwd: folder,
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
    // npm ends alone when it is told to.
    detached: true,
  })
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
    if (child.exitCode === null) process.kill(-child.pid!)
    await ended
  }
}

/** In milliseconds of the clock that the engine tells its times by. */
const now = () => Number(process.hrtime.bigint()) / 1e6

async function observePage(portFile: string) {
  const page = new WebSocket(await addressOfPage(portFile))
  await new Promise((resolve) => page.once('open', resolve))
  let lastId = 0
  const waiting = new Map<number, (answer: { result?: { value?: unknown } }) => void>()
  const send = (method: string, params = {}) =>
    new Promise<{ result?: { value?: unknown } }>((resolve) => {
      waiting.set(++lastId, resolve)
      page.send(JSON.stringify({ id: lastId, method, params }))
    })
  const evaluate = async (expression: string) =>
    (await send('Runtime.evaluate', { expression })).result?.value
  /** Whoever comes after a paint isn't told of it, but can ask. Answers nothing as long as there is none. */
  const firstPaint = async () => {
    const painted = `performance.getEntriesByName('first-contentful-paint')[0]?.startTime`
    const time = await evaluate(`performance.timeOrigin + ${painted}`)
    return typeof time === 'number' ? time - Date.now() + now() : NaN
  }
  const rest = new Promise<number>((resolve) => {
    // A window begins with an empty document, which may be idle, too.
    let loader = ''
    page.on('message', (data) => {
      const { id, method, params, result } = JSON.parse((data as Buffer).toString())
      waiting.get(id)?.(result)
      if (method !== 'Page.lifecycleEvent') return
      loader = params.loaderId
      if (params.name === 'networkIdle') void settle(params.loaderId, params.timestamp * 1000)
    })
    const settle = async (idleLoader: string, idle: number): Promise<void> => {
      const painted = await firstPaint()
      if (loader !== idleLoader) return
      if (painted) resolve(Math.max(idle, painted))
      else await wait(50).then(() => settle(idleLoader, idle))
    }
  })
  await send('Page.enable')
  await send('Page.setLifecycleEventsEnabled', { enabled: true })
  return {
    rest,
    evaluate,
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
