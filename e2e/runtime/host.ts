/** A small application on the desktop runtime, which tells what it hears. */
import { dirname, join } from 'node:path'

import { createChromiumRuntime } from '@host/runtime/chromium'
import type { Page, WindowOptions } from '@host/runtime/runtime'

const appRoot = dirname(dirname(import.meta.dirname))
const launch = { env: process.env, commandLine: process.argv }
const runtime = createChromiumRuntime({
  ...launch,
  appRoot,
  isPackaged: true,
})
const { app, ipc, scheme, session, system } = runtime

/**
 * Entries are added in the order of events and never removed, so a reader must allow for older
 * ones.
 */
const heard: unknown[] = []
/**
 * Tells a real quit from a closed window. Without it the close handler would go on refusing while
 * the application quits.
 */
let isQuitting = false
/**
 * The slash at the end matters: a longer host name that merely begins with 'localhost' does not
 * match.
 */
const isOwn = (url: string) => url.startsWith('sample://localhost/')
const options: WindowOptions = {
  width: 800,
  height: 600,
  webPreferences: { preload: join(import.meta.dirname, 'preload.js') },
}

/**
 * Children are watched by the same function, so windows opened from them report to the same list.
 */
function watch(page: Page) {
  page.on('will-navigate', (event, url) => {
    heard.push(`navigate ${url}`)
    if (!isOwn(url)) event.preventDefault()
  })
  page.on('will-redirect', (event, url) => {
    heard.push(`redirect ${url}`)
    if (!isOwn(url)) event.preventDefault()
  })
  page.on('did-fail-load', ({ code, url }) => heard.push(`failed ${code} ${url}`))
  page.on('did-finish-load', () => heard.push(`loaded ${page.getURL()}`))
  page.on('console-message', ({ level, message }) => heard.push(`${level} ${message}`))
  // The reload brings a crashed page back, and the reason is noted before it.
  page.on('render-process-gone', ({ reason }) => {
    heard.push(`gone ${reason}`)
    page.reload()
  })
  page.on('did-create-window', (child) => {
    heard.push('child')
    watch(child.page)
  })
  page.setWindowOpenHandler((url) => {
    heard.push(`open ${url}`)
    return url.includes('child') ? { action: 'allow', options } : { action: 'deny' }
  })
}

/**
 * Paths with an answer of their own. Others fall back to `page`, which puts the path in the title.
 */
const pages: Record<string, (request: Request) => Response> = {
  '/redirect': () => new Response(null, { status: 302, headers: { Location: 'http://localhost:9/away' } }),
  '/bytes': () => new Response('0123456789', { headers: { 'Content-Length': '10' } }),
}
const page = ({ url }: Request) =>
  new Response(`<title>${new URL(url).pathname}</title><h1>Sample</h1>`, {
    headers: { 'Content-Type': 'text/html' },
  })

// A second start ends here with 0, before it makes a window.
if (!app.requestSingleInstanceLock()) app.exit(0)
// The first two entries are the executable and the script, so only the arguments proper are noted.
app.on('second-instance', (commandLine) => heard.push(`started again ${commandLine.slice(2).join(' ')}`))
app.on('before-quit', () => (isQuitting = true))
app.on('will-quit', () => console.log('will quit'))
scheme.registerPrivileged('sample')

ipc.handle('echo', (_, ...args) => args)
ipc.handle('fail', () => {
  throw new Error('the very words')
})
ipc.handle('sender', ({ frame }) => frame?.url)
ipc.handle('heard', () => heard)
// The end is exclusive: 100 sends 0 to 99. The byte equals the count up to 255 and wraps around
// from 256.
ipc.on('count', ({ frame }, last) => {
  for (let count = 0; count < Number(last); count++) frame?.send('counted', count, Uint8Array.of(count))
})

await app.whenReady()
scheme.handle('sample', async (request) => (pages[new URL(request.url).pathname] ?? page)(request))
// Both conditions must hold, so even the host's own pages are refused their location.
session.setPermissionHandler((kind, url) => isOwn(url) && kind !== 'geolocation')
session.setDisplayMediaRequestHandler(
  async (frame, answer) => {
    const sources = await system.captureSources({ width: 320, height: 180 })
    // The listener is set before the sources are sent, so that a quick answer is not missed. An id
    // that matches no source gives null, which refuses the request.
    frame?.once('chosen', (id) => answer(sources.find((source) => source.id === id) ?? null))
    frame?.send(
      'sources',
      sources.map(({ id }) => id),
    )
  },
  { useSystemPicker: false },
)
app.setApplicationMenu([
  { label: 'File', submenu: [{ label: 'New', accelerator: 'CmdOrCtrl+N', click: () => heard.push('new') }] },
])

/**
 * Created hidden and shown on 'ready-to-show', so that no empty window appears first.
 */
const window = runtime.createWindow({ ...options, show: false })
watch(window.page)
window.on('ready-to-show', () => window.show())
// Hiding instead of closing keeps the page and its state for the next time the window is shown.
window.on('close', (event) => {
  if (isQuitting) return
  event.preventDefault()
  window.hide()
})
window.on('focus', () => heard.push('focus'))
window.on('blur', () => heard.push('blur'))
// Comes after the listeners and handlers, so the first load is heard and the page can call at
// once.
await window.page.loadURL('sample://localhost/start')
