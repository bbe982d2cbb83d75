/** A small application that shows guest pages, and tells what it hears of them. */
import { dirname, join } from 'node:path'

import { createChromiumRuntime } from '@host/runtime/chromium'
import type { GuestPage, GuestPageEvents } from '@host/runtime/guests'

/**
 * Two folders up from `e2e/runtime` is the root of the application.
 */
const runtime = createChromiumRuntime({
  env: process.env,
  commandLine: process.argv,
  appRoot: dirname(dirname(import.meta.dirname)),
  isPackaged: true,
})
const { app, ipc, scheme, session, guests, system } = runtime
const PARTITION = 'persist:sites'

/**
 * Each entry is an array of a name and its values. The page fetches the whole list through
 * 'heard'.
 */
const heard: unknown[] = []
/**
 * `as const` keeps the literal names for `page.on`, and `satisfies` checks that each is an event
 * of a guest page.
 */
const watched = [
  'page-title-updated',
  'page-favicon-updated',
  'did-navigate',
  'did-navigate-in-page',
  'did-fail-load',
  'found-in-page',
  'context-menu',
  'destroyed',
] as const satisfies (keyof GuestPageEvents)[]

function watch(page: GuestPage) {
  for (const name of watched) page.on(name, (...values: unknown[]) => heard.push([name, ...values]))
  // Control+F is taken from the page as the key goes down. Other keys, and the release of this
  // one, pass through unrecorded.
  page.on('before-input-event', (event, { type, key, control }) => {
    if (type !== 'keyDown' || key !== 'f' || !control) return
    event.preventDefault()
    heard.push(['find wanted'])
  })
  // Every wish for a window is recorded, granted or not. Features such as 'width=300' get one in
  // the same partition, while empty features get null.
  page.setWindowOpenHandler(({ url, features }) => {
    heard.push(['window', { url, features }])
    return /popup|width/.test(features)
      ? {
          partition: PARTITION,
          width: 520,
          height: 600,
          minWidth: 300,
          minHeight: 300,
          backgroundColor: '#000',
        }
      : null
  })
}

// Set before the window and the view are made, so that their pages are covered too.
app.on('web-contents-created', (created) =>
  created.on('render-process-gone', (details) => heard.push(['render-process-gone', details])),
)
scheme.registerPrivileged('sample')
await app.whenReady()
scheme.handle(
  'sample',
  async () =>
    new Response('<title>Around</title><body><h1>Around</h1><input aria-label="Own">', {
      headers: { 'Content-Type': 'text/html' },
    }),
)
session.setPermissionHandler(() => true)

const partition = guests.partition(PARTITION)
partition.setPermissionCheckHandler((permission) => permission === 'media')
// Unlike the check above, a request is judged by its media: ['video'] is granted, while ['video',
// 'audio'] is refused as a whole.
partition.setPermissionRequestHandler(async ({ permission, mediaTypes }) => {
  heard.push(['permission', permission, ...mediaTypes])
  return permission === 'media' && !mediaTypes.includes('audio')
})
// The path is read once the download is done, together with its final state.
partition.on('will-download', (item) =>
  item.on('done', (state) => heard.push(['download', item.getFilename(), state, item.getSavePath()])),
)

const window = runtime.createWindow({
  width: 900,
  height: 700,
  webPreferences: { preload: join(import.meta.dirname, 'preload.js') },
})
const view = guests.createView({ partition: PARTITION })
const { page } = view
// Watched before anything is loaded, so the first navigation is heard as well.
watch(page)
window.contentView.addChildView(view)
// In a window of 900 by 700 the view ends at 800 and 600, which leaves part of the surrounding
// page uncovered on each side.
view.setBounds({ x: 200, y: 100, width: 600, height: 500 })

/**
 * The `never[]` parameters let functions with different arguments share one table. The price is
 * the cast where they are called.
 */
const pageCalls: Record<string, (...args: never[]) => unknown> = {
  load: (url: string) => page.loadURL(url),
  run: (script: string) => page.executeJavaScript(script, true),
  command: (method: string, params: object) => page.debugger.sendCommand(method, params),
  find: (text: string, findNext: boolean) =>
    page.findInPage(text, { forward: true, findNext, matchCase: false }),
  zoom: (factor: number) => page.setZoomFactor(factor),
  show: (isVisible: boolean) => view.setVisible(isVisible),
  back: () => page.goBack(),
  menu: () =>
    system.popupMenu([{ role: 'copy' }, { label: 'Say it', click: () => heard.push(['said']) }], { window }),
  clear: () => partition.clearStorageData(),
}
// The first argument picks the entry and the rest are handed on unchecked, so callers must match
// its parameters.
ipc.handle('guest', (_, name, ...args) => pageCalls[String(name)]!(...(args as never[])))
ipc.handle('heard', () => heard)
ipc.handle('state', () => ({
  url: page.getURL(),
  title: page.getTitle(),
  isLoading: page.isLoading(),
  canGoBack: page.canGoBack(),
  windows: runtime.windows().length,
}))

// Loaded last, when the handlers that the page may call are in place.
await window.page.loadURL('sample://localhost/around')
