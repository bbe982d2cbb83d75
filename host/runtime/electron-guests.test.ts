/*
 * Runs the guest views against a made-up Electron and compares the calls that reach it. The fakes
 * write each call they record into one shared list, in order, and keep the registered listeners by
 * event name, so that a test can raise an Electron event by hand. Page scripts run in the test's
 * own global context, where stubbed globals take the place of a page's document and location. List
 * and listeners are shared by all tests, and the list is emptied before each.
 */
import { setImmediate } from 'node:timers/promises'
import { runInThisContext } from 'node:vm'

import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'

import { contentViewOf, electronGuests } from './electron-guests'

/**
 * Hoisted, because vitest moves the mock's factory above the imports, where ordinary constants
 * would not exist yet.
 */
const sent = vi.hoisted((): unknown[] => [])
/**
 * The app and every view register here under the bare event name, so the latest registration
 * replaces an earlier one.
 */
const listeners = vi.hoisted(() => new Map<string, (...args: unknown[]) => void>())
const yarasSession = vi.hoisted(() => ({
  clearStorageData: async () => sent.push('storage'),
  clearAuthCache: async () => sent.push('logins'),
  clearCache: async () => sent.push('cache'),
}))
const windows = vi.hoisted((): { webContents: { session: object } }[] => [])
vi.mock('electron', () => ({
  app: { on: (name: string, listener: () => void) => listeners.set(name, listener) },
  BrowserWindow: { getAllWindows: () => windows },
  session: {
    fromPartition: () => yarasSession,
  },
  WebContentsView: class {
    setBounds = (bounds: object) => sent.push(bounds)
    webContents = {
      on: (name: string, listener: () => void) => listeners.set(name, listener),
      setWindowOpenHandler() {},
      getZoomFactor: () => 1,
      sendInputEvent: (event: object) => sent.push(event),
      selectAll: () => sent.push('selectAll'),
      findInPage: (text: string, { findNext }: { findNext: boolean }) => sent.push([text, findNext]),
      stopFindInPage() {},
      // Waits until the page has loaded.
      executeJavaScript: () => new Promise(() => {}),
      mainFrame: {
        async executeJavaScript(script: string) {
          try {
            return await runInThisContext(script)
          } catch {
            throw {} // no more than Electron promises
          }
        },
      },
    }
  },
}))

// Emptied in place, since the fakes hold on to this very array.
beforeEach(() => void (sent.length = 0))

const createView = () => {
  const view = electronGuests.createView({ partition: 'persist:test' })
  // Creating a view already sets its bounds. Splicing that entry out leaves each test with just
  // the calls it causes itself.
  expect(sent.splice(0), 'the size of a tab that nobody has looked at').toEqual([
    { x: 0, y: 0, width: 1280, height: 800 },
  ])
  return view
}

const press = (keyCode: string, modifiers: string[]) => {
  createView().page.sendInputEvent({ type: 'keyDown', keyCode, modifiers })
  return sent
}

it('presses Enter with the keys that are held with it: alone it would send what only breaks a line', () => {
  const modifiers = ['shift']
  // The unknown modifier Hyper is dropped, and shift goes with both the key and the character.
  expect(press('Enter', ['shift', 'Hyper'])).toEqual([
    { type: 'keyDown', keyCode: 'Enter', modifiers },
    { type: 'char', keyCode: '\r', modifiers },
  ])
})

it('selects a text on macOS as the system would, so that what is typed next takes its place', () => {
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'darwin' } }))
  onTestFinished(() => void vi.unstubAllGlobals())
  expect(press('A', ['meta'])).toEqual([{ type: 'keyDown', keyCode: 'A', modifiers: ['meta'] }, 'selectAll'])
})

it('begins a new search for each new text, and goes on from match to match in it', () => {
  const { page } = createView()
  const find = (text: string, findNext: boolean) =>
    page.findInPage(text, { findNext, forward: true, matchCase: false })
  find('o', false)
  find('or', false)
  find('or', true)
  page.stopFindInPage()
  find('or', true) // in a tab that was not searched yet
  // Electron's findNext means the opposite of what its name suggests: true begins a new search,
  // false goes on in the current one.
  const [begins, goesOn] = [true, false]
  expect(sent).toEqual([
    ['o', begins],
    ['or', begins],
    ['or', goesOn],
    ['or', begins],
  ])
})

it('covers the place that the page keeps for it, also where the user has made the page larger', () => {
  const view = createView()
  const window = { contentView: { addChildView() {} }, webContents: { getZoomFactor: () => 1.5 } }
  contentViewOf(window as never).addChildView(view)
  view.setBounds({ x: 10, y: 21, width: 100, height: 50 })
  // The window's zoom of 1.5 scales place and size: 10 becomes 15, and 21 becomes 31.5, rounded to
  // 32.
  expect(sent).toEqual([{ x: 15, y: 32, width: 150, height: 75 }])
})

it('runs scripts also in a page that never stops loading, and tells what went wrong in them', async () => {
  const { page } = createView()
  // The view's own executeJavaScript never settles here, so the answer must come through the main
  // frame before setImmediate does. The script ends in a line comment, which must not swallow code
  // put after it.
  expect(await Promise.race([page.executeJavaScript('6 * 7 // at once'), setImmediate('waiting')])).toBe(42)
  // The fake frame rejects with an empty object, so the message can't travel in the rejection: it
  // has to come back as part of the script's result.
  await expect(page.executeJavaScript('missing.selector')).rejects.toThrow('missing is not defined')
})

it("says so in the page of a site that can't be reached, which would stay white", () => {
  const document = { title: '', readyState: 'complete', documentElement: {}, body: { textContent: '' } }
  const fail = () =>
    listeners.get('did-fail-load')!({}, -105, 'ERR_NAME_NOT_RESOLVED', 'https://typo.example/a', true)
  vi.stubGlobal('document', document)
  vi.stubGlobal('location', { protocol: 'https:' })
  onTestFinished(() => void vi.unstubAllGlobals())
  createView()
  fail()
  expect(document.title, 'a page that was only stopped').toBe('')
  // The same failure counts once the page's address is the engine's error page; under https: the
  // document was left alone.
  location.protocol = 'chrome-error:'
  fail()
  expect(document.title).toBe('typo.example')
  expect(document.body.textContent).toBe("typo.example can't be reached (ERR_NAME_NOT_RESOLVED).")
})

it('keeps the button down on the way of a drag, which would look like a mere move otherwise', () => {
  const { page } = createView()
  const events = ['mouseMove', 'mouseDown', 'mouseMove', 'mouseUp', 'mouseMove'] as const
  for (const type of events) page.sendInputEvent({ type, x: 1, y: 1 })
  // The button counts as held from mouseDown up to, but not including, mouseUp: of the three moves
  // just the middle one carries the modifier.
  const held = { modifiers: ['leftbuttondown'] }
  expect(sent).toEqual(
    [{}, held, held, {}, {}].map((more, index) => ({ type: events[index], x: 1, y: 1, ...more })),
  )
})

it('hides the windows of one partition, and closes them before its sites forget', async () => {
  const partition = electronGuests.partition('persist:yara')
  const windowOf = (session: object) => ({
    webContents: { session },
    hide: () => sent.push('hidden'),
    showInactive: () => sent.push('shown'),
    destroy: () => sent.push('closed'),
  })
  // The second window has another session, so nothing of it may turn up in the list.
  windows.push(windowOf(yarasSession), windowOf({}))
  partition.showWindows(false)
  const later = windowOf(yarasSession)
  listeners.get('browser-window-created')!({}, later)
  partition.showWindows(true)
  listeners.get('browser-window-created')!({}, later)
  await partition.clearStorageData()
  // The first hidden is the open window's, the second that of the window created while hiding was
  // on. Created again after showing, it adds nothing. The window is closed before any data is
  // cleared.
  expect(sent).toEqual(['hidden', 'hidden', 'shown', 'closed', 'storage', 'logins', 'cache'])
})
