/** Builds what is older than its sources: the pages, the desktop host and what stands in for its surroundings. */
import { createHash } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, isAbsolute, join, relative } from 'node:path'

import { ensurePackages, root } from './packages.mjs'
import { run } from './stop.mjs'

const builds = join(root, 'build')

/**
 * Scripts in `build/` are one file each. What a bundler reads it tells by itself; `sources` names the rest. For the pages
 * that is their whole folder: their styles follow from every text in it.
 */
const parts = [
  {
    name: 'pages',
    sources: ['pages', 'public'],
    output: join(root, 'dist', 'index.html'),
    build: buildPages,
  },
  script('host.js', 'host/start-chromium.ts'),
  script('preload.js', 'host/preload.ts', { format: 'iife' }),
  script('electron.js', 'host/start-electron.ts'),
  script('preload-electron.cjs', 'host/preload-electron.ts', { format: 'cjs' }),
  script('practice.js', 'practice/workspace/server.ts'),
  script('surroundings.js', 'practice/workspace/surroundings.ts'),
  script('agent.js', 'practice/agent/main.ts'),
  script('chrome-host.js', 'practice/chrome-host/main.ts'),
  {
    name: 'resources',
    sources: ['public'],
    output: join(builds, 'resources', 'agent'),
    build: gatherResources,
  },
]

function script(name, entry, output = { format: 'esm' }) {
  const build = (noteSource) => buildScript(name, entry, output, noteSource)
  return { name, sources: [], output: join(builds, name), build }
}

/** Builds the parts of these names, or all. */
export async function buildStale(names) {
  const settings = JSON.stringify(pagesSettings())
  const stamps = existsSync(stampFile) ? JSON.parse(readFileSync(stampFile, 'utf8')) : {}
  for (const { name, sources, output, build } of parts) {
    if (names && !names.includes(name)) continue
    if (existsSync(output) && isCurrent(stamps[name], settings)) continue
    console.log(`Building ${name} …`)
    // As it is read: what changes while a part is built makes it stale.
    const states = {}
    const noteSource = (path) => {
      const source = relative(root, path)
      if (!sources.some((folder) => source.startsWith(join(folder, '/')))) states[source] ??= stateOf(path)
    }
    for (const source of [...sources, 'package-lock.json', 'tsconfig.json', 'scripts/build.mjs'])
      noteSource(join(root, source))
    await build(noteSource)
    stamps[name] = { settings, states }
    mkdirSync(builds, { recursive: true })
    writeFileSync(stampFile, JSON.stringify(stamps))
  }
}

const stampFile = join(builds, 'stamps.json')

function isCurrent(stamp, settings) {
  if (stamp?.settings !== settings) return false
  return Object.entries(stamp.states).every(([source, state]) => stateOf(join(root, source)) === state)
}

/** Changes whenever the file does, or any file of the folder. */
function stateOf(path) {
  return createHash('sha256').update(filesIn(path).join('')).digest('hex')
}

function filesIn(path) {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (!stats?.isDirectory()) return [`${path} ${stats?.mtimeMs} ${stats?.size}\n`]
  return readdirSync(path).flatMap((name) => filesIn(join(path, name)))
}

/** Tells of each file of this repository that goes into a bundle, before it is read. */
const tellSources = (noteSource) => ({
  name: 'tell-sources',
  enforce: 'pre',
  configResolved: ({ configFileDependencies }) => configFileDependencies.forEach(noteSource),
  load(id) {
    const [path] = id.split('?')
    const isOwn = isAbsolute(path) && !/^\.\.|node_modules/.test(relative(root, path))
    if (isOwn) noteSource(path)
  },
})

/**
 * What the pages read when they are built. Without settings they know the practice workspace: its identity
 * provider stands in for both providers of single sign-on.
 */
export function pagesSettings() {
  const given = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_ORVEL_'))
  const practice = process.env.ORVEL_API_BASE
    ? {}
    : {
        VITE_ORVEL_OIDC_AUTHORITY: 'http://localhost:3001/api/idp',
        VITE_ORVEL_OIDC_CLIENT_ID: 'orvel',
        VITE_ORVEL_GOOGLE_IDP_ID: 'practice-google',
        VITE_ORVEL_MICROSOFT_IDP_ID: 'practice-microsoft',
        VITE_ORVEL_INBOX_APP_ID: 'Qw7pLrz3NcYb',
        VITE_ORVEL_INBOX_API_URL: 'http://localhost:3001/api/inbox',
        VITE_ORVEL_INBOX_SOCKET_URL: 'http://localhost:3001',
      }
  const settings = { ...practice, ...Object.fromEntries(given) }
  // Whoever asks whether they have changed compares them as text.
  return Object.fromEntries(Object.entries(settings).toSorted(([a], [b]) => (a < b ? -1 : 1)))
}

async function buildPages(noteSource) {
  const { build } = await import('vite')
  Object.assign(process.env, pagesSettings())
  const plugins = [tellSources(noteSource)]
  await build({ configFile: join(root, 'vite.config.ts'), logLevel: 'warn', plugins })
}

async function buildScript(name, entry, output, noteSource) {
  const { build } = await import('rolldown')
  const isOwnSource = (id) => isAbsolute(id) || /^(\.|@\/|@host\/|@practice\/)/.test(id)
  await build({
    cwd: root,
    input: join(root, entry),
    external: (id) => !isOwnSource(id),
    platform: output.format === 'iife' ? 'browser' : 'node',
    tsconfig: join(root, 'tsconfig.json'),
    plugins: [tellSources(noteSource)],
    output: { ...output, file: join(builds, name), sourcemap: true },
  })
}

/** What an installed application finds beside itself: its icons, the local agent and the program for Chrome. */
function gatherResources() {
  const resources = join(builds, 'resources')
  mkdirSync(resources, { recursive: true })
  for (const icon of ['icon.icns', 'icon.ico', 'logo-sq-transparent-150.png'])
    copyFileSync(join(root, 'public', icon), join(resources, icon))
  // The update client behind Electron reads from it where to keep its downloads.
  writeFileSync(join(resources, 'app-update.yml'), 'updaterCacheDirName: orvel-updater\n')
  // A development run looks for the agent in a place of its own.
  const development = join(root, 'harness_dist', 'local', `${process.platform}-${process.arch}`)
  for (const folder of [resources, development]) writeLauncher(join(folder, 'agent'), 'agent.js')
  writeLauncher(join(resources, 'chrome-native', 'orvel-chrome-host'), 'chrome-host.js')
}

function writeLauncher(file, built) {
  mkdirSync(dirname(file), { recursive: true })
  const script = relative(dirname(file), join(builds, built))
  writeFileSync(file, `#!/bin/sh\nexec node "$(dirname "$0")/${script}"\n`, { mode: 0o755 })
}

if (process.argv[1] === import.meta.filename)
  await run(async () => {
    ensurePackages()
    await buildStale()
  })
