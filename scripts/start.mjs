/**
 * Starts Orvel with everything that it needs: the practice workspace, the page server and the desktop host.
 * "dev" serves the pages from their sources, with hot reload; "desktop" runs the host on Electron.
 */
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'

import { buildStale, pagesSettings } from './build.mjs'
import { ensureChromium } from './chromium.mjs'
import { ensurePackages, root } from './packages.mjs'
import { run, Stop } from './stop.mjs'

const PORT = 3001
const pagesUrl = `http://localhost:${PORT}`

const PRACTICE_PARTS = ['surroundings.js', 'practice.js']
const AGENT_PARTS = ['agent.js', 'chrome-host.js', 'resources']

const mode = process.argv[2] ?? 'start'
const isDev = mode === 'dev'
const isHeadless = process.env.ORVEL_HEADLESS === '1'

/** What ends each thing that runs. */
const endings = []
let isStopping = false

await run(async () => {
  try {
    await start()
  } catch (failure) {
    await endAll()
    throw failure
  }
})

async function start() {
  const port = await takePort()
  const service = process.env.ORVEL_API_BASE && (await requireService(process.env.ORVEL_API_BASE))
  ensurePackages()
  const host = hasDisplay() || isHeadless ? findHost() : null
  const pageParts = isDev ? [] : ['pages']
  await buildStale([...pageParts, ...(service ? [] : PRACTICE_PARTS), ...(host?.parts ?? [])])
  stopOnSignals()
  const prepared = service ? null : await preparePractice()
  // The host takes longer to open its window than all servers to start, so neither waits for the other.
  const opening = host
    ? startHost(host, prepared)
    : 'there is no display here, so the pages are in the browser only'
  const practice = prepared && (await prepared.start())
  await servePages(port, service || practice.url)
  // The page server listens too, and would end this script before the application has ended.
  stopOnSignals()
  if (process.env.npm_lifecycle_event) stopWithNpm()
  const window = await opening
  if (!isStopping) greet({ practice, window })
}

function stopOnSignals() {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.removeAllListeners(signal)
    process.once(signal, () => stop(0))
  }
}

function hasDisplay() {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}

/** The program that runs the desktop host, and the built parts that it needs. */
function findHost() {
  if (mode !== 'desktop') {
    const env = { ORVEL_CHROMIUM: ensureChromium() }
    const parts = ['host.js', 'preload.js', ...AGENT_PARTS]
    return { program: process.execPath, script: 'build/host.js', parts, env }
  }
  const electron = join(root, 'node_modules', 'electron')
  const path = join(electron, 'path.txt')
  if (!existsSync(path))
    throw new Stop('Electron’s own program is not installed yet. This downloads it: npx install-electron')
  const program = join(electron, 'dist', readFileSync(path, 'utf8'))
  const parts = ['electron.js', 'preload-electron.cjs', ...AGENT_PARTS]
  // Started on the folder, Electron takes the application's name and version from its package.json.
  return { program, script: '.', parts, env: {} }
}

/** From now on whoever asks the page server is heard, and answered as soon as it runs. */
async function takePort() {
  const waiting = []
  let take = (socket) => waiting.push(socket)
  const door = createServer({ allowHalfOpen: true, noDelay: true, pauseOnConnect: true }, (one) => take(one))
  await new Promise((resolve, reject) => door.once('error', reject).listen(PORT, 'localhost', resolve)).catch(
    () => {
      throw new Stop(
        `Port ${PORT} is taken: perhaps Orvel is running already. End what uses it and start again.`,
      )
    },
  )
  return {
    handTo(server) {
      take = (socket) => {
        server.emit('connection', socket)
        socket.resume()
      }
      for (const socket of waiting.splice(0)) take(socket)
    },
  }
}

/** A host can start with what stands around the practice workspace, which loads meanwhile. */
async function preparePractice() {
  const { createSurroundings } = await import('../build/surroundings.js')
  const surroundings = await createSurroundings()
  let running = surroundings
  endings.push(() => running.close())
  const start = async () => {
    const { startPracticeWorkspace } = await import('../build/practice.js')
    const log = (line) => console.log(`  ${line}`)
    running = await startPracticeWorkspace({ surroundings, pagesUrl, log })
    return running
  }
  return { agentSettings: surroundings.agentSettings, start }
}

async function requireService(address) {
  const url = URL.canParse(address) ? new URL(address) : null
  const answer = url && (await fetch(url, { signal: AbortSignal.timeout(10_000) }).catch(() => null))
  if (!answer)
    throw new Stop(
      `There is no answer from ${address}, the service that ORVEL_API_BASE names. ` +
        'Check the address, or unset ORVEL_API_BASE to use the practice workspace.',
    )
  return url.origin
}

/** One origin for an ordinary browser: the pages, and behind `/api` the workspace service. */
async function servePages(port, backend) {
  Object.assign(process.env, pagesSettings(), { ORVEL_BACKEND: backend })
  const { createServer: createPageServer, preview } = await import('vite')
  const config = {
    configFile: join(root, 'vite.config.ts'),
    // Each page that is closed in the middle of a call would be told as an error.
    logLevel: isDev ? 'info' : 'silent',
    clearScreen: false,
    // It listens where nobody asks: the port has been taken already.
    preview: { host: '127.0.0.1', port: 0, strictPort: true },
  }
  const server = isDev ? await (await createPageServer(config)).listen(0) : await preview(config)
  endings.push(() => server.close())
  port.handTo(server.httpServer)
}

/** Calls of the practice workspace stay on this machine, which may have no other network. */
function withLocalCalls(flags = '') {
  return `${flags} --allow-loopback-in-peer-connection`.trim()
}

/** Answers what has become of the window. Once it has opened, this script ends with the application. */
async function startHost({ program, script, env }, practice) {
  const child = spawn(program, [join(root, script)], {
    cwd: root,
    env: {
      ORVEL_UPDATE_FEED_URL: '', // Sources are updated by whoever keeps them.
      ...process.env,
      ...env,
      ...practice?.agentSettings,
      ...(practice && { ORVEL_CHROMIUM_FLAGS: withLocalCalls(process.env.ORVEL_CHROMIUM_FLAGS) }),
      ...(isDev ? { ORVEL_DEV: '1' } : {}),
      ORVEL_STARTER: process.pid,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
    // A group of its own: Ctrl+C reaches this script alone, which then ends the host in order.
    detached: process.platform !== 'win32',
  })
  // The application keeps a log of its own: the terminal hears of it only when it fails.
  let complaints = ''
  child.stderr.on('data', (text) => (complaints = `${complaints}${text}`.slice(-4000)))
  const started = new Promise((resolve) =>
    child.stdout.on('data', (text) => String(text).includes('[host] started') && resolve(true)),
  )
  const ended = new Promise((resolve) => child.once('close', resolve))
  endings.push(async () => {
    child.kill()
    const late = setTimeout(() => child.kill('SIGKILL'), 5000)
    await ended
    clearTimeout(late)
  })
  if (await Promise.race([started, ended.then(() => false)])) {
    void ended.then((code) => {
      if (code !== 0 && !isStopping)
        console.error(`${complaints}\nThe desktop application has ended unexpectedly.`)
      return stop(code ?? 1)
    })
    return isHeadless ? 'is kept out of sight' : 'opens on this display'
  }
  if (child.exitCode === 0) return 'was open already'
  if (!isStopping) console.error(`\n${complaints}`)
  return 'could not open, so the pages are in the browser only'
}

/**
 * npm hands Ctrl+C on, but ends alone when it is told to end in another way. Between it and this script there may be a
 * shell, which outlives it.
 */
function stopWithNpm() {
  const parent = process.ppid
  const [npm, name] = process.platform === 'win32' ? [] : describeProcess(parent)
  const isBehindShell = /^-?(.*\/)?(sh|dash|bash|zsh)$/.test(name ?? '')
  const isNpmGone = () => process.ppid !== parent || (isBehindShell && !isAlive(npm))
  setInterval(() => isNpmGone() && stop(0), 1000)
}

/** The parent of a process, and the process's own name. */
function describeProcess(pid) {
  const { stdout } = spawnSync('ps', ['-o', 'ppid=,comm=', '-p', String(pid)], { encoding: 'utf8' })
  const [parent, name] = (stdout ?? '').trim().split(/\s+/)
  return [Number(parent), name]
}

function isAlive(pid) {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return error.code === 'EPERM'
  }
}

async function stop(code) {
  if (isStopping) return
  await endAll()
  process.exit(code)
}

async function endAll() {
  isStopping = true
  for (const end of endings.toReversed()) await end()
}

function greet({ practice, window }) {
  const rows = [
    ['Window', window],
    ['Browser', pagesUrl],
    practice
      ? ['Sign in', practice.sampleAccounts.map((one) => one.email).join(' or ')]
      : ['Service', process.env.ORVEL_API_BASE],
    ...(practice ? [['Password', practice.sampleAccounts[0].password]] : []),
    ...(practice && isDev ? [['Levers', `${practice.url}/practice/`]] : []),
    ['End', 'Ctrl+C'],
  ]
  console.log(
    `\n  Orvel is running.\n\n${rows.map(([name, text]) => `  ${name.padEnd(10)}${text}`).join('\n')}\n`,
  )
}
