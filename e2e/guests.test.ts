/** What a site in a guest view sees of its user, and the host of the site: in a real Chromium on both ends. */
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import type { PageTransport } from '@host/runtime/page-transport'
import { freePort } from '@host/testing'
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished } from 'vitest'

import { launchHost, type RunningHost } from './kit/host'
import { browserOf, processesOf } from './kit/processes'
import { startSite, type Site } from './kit/site'

/**
 * A global of the host's page, declared here for the types alone. Functions that use it must run
 * there through `evaluate`; in this process there is no such value.
 */
declare const transport: PageTransport

const launch = () =>
  launchHost({ script: resolve('e2e/runtime/guest-host.ts'), nodeArgs: ['--import', 'tsx'] })

/**
 * One host and one site serve nearly all tests, so zoom, color scheme and clipboard can carry over
 * from one to the next. What `heard` returns isn't reset here either, which is why some tests
 * count before they act and compare with that count.
 */
let host: RunningHost
let site: Site
beforeAll(async () => {
  site = await startSite()
  host = await launch()
  await host.page.getByRole('heading', { name: 'Around' }).waitFor()
})
// The visit itself asks the site for `/`, so the list is emptied only afterwards. In the other
// order, a test that waits for a visit to `/` would be content at once. Setting the length empties
// the very array that the site writes to.
beforeEach(async () => {
  await visit('/', 'Home')
  site.visits.length = 0
})
// If `beforeAll` fails halfway, one or both of these were never set, and the first error should
// not be buried under a second one.
afterAll(async () => {
  await host?.stop()
  await site?.close()
})

/**
 * `evaluate` hands over a single argument, so name and arguments travel as one pair.
 */
const invoke = (name: string, ...args: unknown[]) =>
  host.page.evaluate(([name, args]) => transport.invoke(name, args), [name, args] as const)
const guest = (call: string, ...args: unknown[]) => invoke('guest', call, ...args)
const run = (script: string) => guest('run', script)
const heard = () => invoke('heard') as Promise<unknown[][]>
const state = () => invoke('state') as Promise<{ title: string; isLoading: boolean; url: string }>
const text = (id: string) => run(`document.getElementById('${id}').textContent`)

/**
 * Title, address and the end of loading have to agree in one and the same state: a title may be
 * there while the page still loads.
 */
async function visit(path: string, title: string) {
  await guest('load', site.url + path)
  await expect.poll(state).toMatchObject({ title, isLoading: false, url: site.url + path })
}

/** The view lies at 200, 100 of the window. */
const at = (x: number, y: number) => [200 + x, 100 + y] as const

/**
 * The mouse can't bring a file in from outside the browser, so the event is made by hand on the
 * view. It takes coordinates of the window: 230, 265 of the view becomes 430, 365, where the drag
 * with the mouse ends too.
 */
const dropFile = (name: string) =>
  host.page.locator('[data-guest-view]').evaluate(
    (view, [name, clientX, clientY]) => {
      const dataTransfer = new DataTransfer()
      dataTransfer.items.add(new File(['1'], name))
      view.dispatchEvent(new DragEvent('drop', { dataTransfer, clientX, clientY }))
    },
    [name, ...at(230, 265)] as const,
  )

it('passes on what the user does, as trusted as in any browser', async () => {
  const { mouse, keyboard } = host.page
  await mouse.click(...at(30, 65))
  await expect.poll(() => text('button')).toBe('true 1')
  await mouse.dblclick(...at(30, 65))
  // Three clicks have arrived by now, yet the text ends in 2: the count begins again with the
  // double click and is no running total.
  await expect.poll(() => text('button')).toBe('true 2')

  await mouse.click(...at(50, 25))
  await keyboard.type('Adä')
  await keyboard.press('Backspace')
  // Backspace has left “Ad”, to which this adds the rest. `insertText` sends no key events, which
  // suits a character that has no key.
  await keyboard.insertText('a 😀')
  await expect.poll(() => run('document.activeElement.value')).toBe('Ada 😀')
  await keyboard.press('Control+a')
  await keyboard.press('Control+c')
  await expect.poll(() => host.page.evaluate(() => navigator.clipboard.readText())).toBe('Ada 😀')
  // The text is still selected from the copying. Without moving to the end, pasting would replace
  // it and leave a single “Ada 😀”, as if nothing had happened.
  await keyboard.press('End')
  await keyboard.press('Control+v')
  await expect.poll(() => run('document.activeElement.value')).toBe('Ada 😀Ada 😀')
  // A page may write there for some seconds after its user has pressed something.
  const writeByButton = async () => {
    // The press belongs to the step that is repeated, so that each new try to write comes shortly
    // after a key of the user.
    await keyboard.press('End')
    await run(`navigator.clipboard.writeText('by a button')`)
    return host.page.evaluate(() => navigator.clipboard.readText())
  }
  // On a busy machine, the engine may leave one of these without an answer.
  await expect.poll(() => Promise.race([writeByButton(), wait(5000)])).toBe('by a button')
  await keyboard.press('Control+f')
  await expect.poll(heard).toContainEqual(['find wanted'])

  // Playwright's keyboard can't compose text as an input method does, so this speaks to the
  // engine's protocol directly. The composition replaces the selected text with something
  // provisional, and `Input.insertText` then puts the final characters in its place.
  const inputMethod = await host.context.newCDPSession(host.page)
  await keyboard.press('Control+a')
  await inputMethod.send('Input.imeSetComposition', { text: 'にほ', selectionStart: 2, selectionEnd: 2 })
  await expect.poll(() => run('document.activeElement.value')).toBe('にほ')
  await inputMethod.send('Input.insertText', { text: '日本' })
  await expect.poll(() => run('document.activeElement.value')).toBe('日本')

  await mouse.move(...at(30, 265))
  await mouse.down()
  // A browser starts a drag only once the pointer has moved some way with the button down. The
  // first move does that, the second arrives over the target, and the steps give it moves in
  // between as a hand would.
  await mouse.move(...at(150, 265), { steps: 5 })
  await mouse.move(...at(230, 265), { steps: 5 })
  await mouse.up()
  await expect.poll(() => text('drop')).toBe('Dropped')
  await dropFile('dropped.txt')
  await expect.poll(() => text('drop')).toBe('dropped.txt')

  await mouse.wheel(0, 300)
  await expect.poll(() => run('scrollY')).toBe(300)
  await run('scrollTo(0, 0)')
})

it('offers the choices of a list, files and the menu where the user sees them', async () => {
  const { page } = host
  await page.mouse.move(...at(30, 105))
  await page.mouse.down()
  // The press alone has to open the list. The button is released only when the choices are there,
  // and they have to outlast the release to be clicked.
  await page.getByRole('menuitem', { name: 'Two' }).waitFor()
  await page.mouse.up()
  await page.getByRole('menuitem', { name: 'Two' }).click()
  await expect.poll(() => run('list.value')).toBe('Two')
  // The list begins where it was left, and letters lead on from there.
  await page.mouse.click(...at(30, 105))
  // Letters typed before the list has the focus would go elsewhere. As it begins at “Two”, the
  // letter t leads on to “Three”; from the top it would find “Two” again.
  await page.locator('[role=menuitemcheckbox]:focus').waitFor()
  await page.keyboard.press('t')
  await page.keyboard.press('Enter')
  await expect.poll(() => run('list.value')).toBe('Three')

  // The wait begins before the click and is awaited after it, since an event that fires in between
  // would otherwise be missed.
  const chooser = page.waitForEvent('filechooser')
  await page.mouse.click(...at(40, 225))
  await (await chooser).setFiles(resolve('package.json'))
  await expect.poll(() => run('file.files[0]?.name')).toBe('package.json')

  // The host hears of the place in the view's own measure, 30, 145, although the mouse was at 230,
  // 245 of the window.
  await page.mouse.click(...at(30, 145), { button: 'right' })
  await expect
    .poll(heard)
    .toContainEqual([
      'context-menu',
      expect.objectContaining({ linkURL: `${site.url}/linked`, x: 30, y: 145 }),
    ])
  await guest('menu')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await expect.poll(heard).toContainEqual(['said'])
})

it('shows what a site suggests for a text field', async () => {
  const { page } = host
  // Without a declaration, `told` becomes a global of the page, so that a later `run` can still
  // read it. The braces keep the two statements together as one script.
  await run(
    `{ told = []; for (const name of ['input', 'change']) town.addEventListener(name, () => told.push(name + ' ' + town.value)) }`,
  )
  const shown = () => page.getByRole('option').allTextContents()
  await page.mouse.click(...at(50, 345))
  // An option's text runs the value and its description together: “Bern” and “the capital”. Only
  // the value goes into the field, as the events below show.
  await expect.poll(shown).toEqual(['Basel', 'Bernthe capital', 'Zug'])
  expect(await page.getByRole('listbox').boundingBox()).toMatchObject({ x: 210 })
  await page.keyboard.type('B')
  await expect.poll(shown).toEqual(['Basel', 'Bernthe capital'])
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  await page.getByRole('option', { name: 'Bern', selected: true }).waitFor()
  await page.keyboard.press('Enter')
  // Moving through the list with the arrows tells the site nothing. Only Enter does, with an
  // `input` and a `change` as if the user had typed the word.
  await expect.poll(() => run('told.join()')).toBe('input B,input Bern,change Bern')
  expect(await shown()).toEqual([])
  await page.keyboard.press('ArrowDown')
  await expect.poll(shown).toEqual(['Bernthe capital'])

  await page.keyboard.press('Control+a')
  await page.keyboard.type('z')
  await expect.poll(shown).toEqual(['Zug'])
  await page.keyboard.press('Escape')
  await expect.poll(shown).toEqual([])
  await page.keyboard.press('ArrowDown')
  await page.getByRole('option', { name: 'Zug' }).click()
  await expect.poll(() => run('town.value')).toBe('Zug')
  await expect.poll(shown).toEqual([])
})

it('shows the picker of a date at its field', async () => {
  const { page } = host
  // Each event adds two entries, its name and then the value of the field. Hence `seen.at(-2)`
  // further down is the name of the last event.
  await run(
    `{ seen = []; for (const name of ['input', 'change', 'blur']) day.addEventListener(name, () => seen.push(name, day.value)) }`,
  )
  await page.mouse.click(...at(150, 305))
  const picker = page.locator('input[type=date]:open')
  await picker.waitFor()
  // In the view's measure this is 10, 290, so the picker has to open over the field that was
  // clicked at 150, 305, and not in a corner of the window.
  expect(await picker.boundingBox()).toMatchObject({ x: 210, y: 390 })
  // The engine's own picker takes the keys, and keeps to the days that the field allows.
  for (const key of ['ArrowRight', 'ArrowDown', 'ArrowRight', 'Enter']) await page.keyboard.press(key)
  // Four keys give three events. Each ArrowRight goes on by one day, ArrowDown would go on by a
  // week and changes nothing, and Enter brings the `change`.
  await expect.poll(() => run('seen.join()')).toBe('input,2026-02-04,input,2026-02-05,change,2026-02-05')
  // What is typed next goes to the field again.
  await page.keyboard.press('Tab')
  await expect.poll(() => run('seen.at(-2)')).toBe('blur')
  // The list of an earlier choice is still there, and so is the picker.
  await dropFile('later.txt')
  await expect.poll(() => text('drop')).toBe('later.txt')
})

it('turns dark with the system', async () => {
  const isDark = () => run(`matchMedia('(prefers-color-scheme: dark)').matches`)
  expect(await isDark()).toBe(false)
  await host.page.emulateMedia({ colorScheme: 'dark' })
  await expect.poll(isDark).toBe(true)
  // Null ends the emulation. The page of the host is shared, so the tests that follow would
  // otherwise run in the dark.
  await host.page.emulateMedia({ colorScheme: null })
  await expect.poll(isDark).toBe(false)
})

it('reaches into a frame of another site', async () => {
  const { page } = host
  // It is the same server under another host name, which the engine takes for another site.
  const inner = `${site.url.replace('127.0.0.1', 'localhost')}/`
  await run(
    `document.body.innerHTML = '<iframe src="${inner}" style="left: 50px; top: 50px; width: 400px; height: 300px">'`,
  )
  await expect.poll(() => site.visits).toContain('/')
  const choice = page.getByRole('menuitem', { name: 'Three' })
  // The frame may still be drawn when it is first clicked.
  await expect
    .poll(async () => {
      // The frame begins at 50, 50, so 80, 155 of the view is 30, 105 within it, where the list of
      // the home page lies. A choice that doesn't show within a second counts as false, and the
      // click is tried again.
      await page.mouse.click(...at(80, 155))
      return choice.waitFor({ timeout: 1000 }).then(
        () => true,
        () => false,
      )
    })
    .toBe(true)
  await choice.click()
})

/**
 * Filled in the host's page by the replaced `drawImage`: one width for each picture drawn, and
 * whether the latest one shows the blue mark.
 */
interface Seen {
  widths: number[]
  isBlue: boolean
}

/**
 * Starts a new search with each call and returns whatever was heard last, which may still be an
 * older answer. Callers therefore poll it until the count is right.
 */
const findAll = async () => {
  await guest('find', 'word', false)
  return (await heard()).at(-1)
}

it('finds text across elements, and zooms as a browser does', async () => {
  // The first call begins the search and the second goes on from it, so the answer to expect is
  // that of request 2, standing at the second of three matches.
  for (const findNext of [false, true]) await guest('find', 'word', findNext)
  const found = { requestId: 2, activeMatchOrdinal: 2, matches: 3, finalUpdate: true }
  await expect.poll(heard).toContainEqual(['found-in-page', found])
  await run(
    `document.body.append(Object.assign(document.createElement('iframe'), { srcdoc: 'One more word' }))`,
  )
  await expect.poll(findAll).toEqual(['found-in-page', expect.objectContaining({ matches: 4 })])
  await guest('zoom', 2)
  // The view is 600 pixels wide, so at twice the size the page has room for 300 of its own.
  await expect.poll(() => run('[innerWidth, devicePixelRatio].join()')).toBe('300,2')
  // Its new size reaches the screen a little later than its scripts.
  await expect
    .poll(async () => {
      // At zoom 2, the point 60, 130 of the view is 30, 65 of the page, where the button lies. The
      // presses below are expected at that place too.
      await host.page.mouse.click(...at(60, 130))
      return text('button')
    })
    .toContain('true')
  // A page that is drawn anew all the time still takes each press where it was meant.
  await run(`{ pressed = []; addEventListener('mousedown', (event) => {
    pressed.push(event.clientX + ',' + event.clientY)
    document.body.style.background = pressed.length % 2 ? 'pink' : 'white'
  }) }`)
  for (let press = 0; press < 6; press++) await host.page.mouse.click(...at(60, 130))
  await expect.poll(() => run('pressed')).toEqual(Array(6).fill('30,65'))
  // The wheel moves what the user sees as far as before.
  await run(`addEventListener('wheel', ({ deltaY }) => (turned = deltaY))`)
  await host.page.mouse.wheel(0, 300)
  // A turn of 300 on the screen is 150 in the page's own pixels at zoom 2, both in the event and
  // in the distance scrolled.
  await expect.poll(() => run('[scrollY, turned].join()')).toBe('150,150')
  // Later tests use the same view, and their coordinates count on a zoom of 1.
  await guest('zoom', 1)
})

it('shows a page in its own size alone, whenever the engine is told of it', async () => {
  await guest('zoom', 1.5)
  // The mark is 100 wide in the page, so at zoom 1.5 it covers 150 pixels of the picture. A zoom
  // applied twice would make it 225, and one left out 100.
  const mark = (color: string) =>
    run(`document.body.innerHTML = '<div style="inset: 0 auto auto 0; width: 100px; background: ${color}">'`)
  await mark('red')
  // How wide the mark is, picture by picture.
  await host.page.locator('[data-guest-view]').evaluate((view) => {
    const canvas = view.shadowRoot!.querySelector('canvas')!
    // A canvas gives the same context to whoever asks for it, so a `drawImage` replaced here also
    // catches what the view itself draws. The bound original is kept, as the picture has to be
    // drawn before its pixels can be read.
    const context = canvas.getContext('2d')!
    const draw = context.drawImage.bind(context) as (...given: unknown[]) => void
    const seen = { widths: [] as number[], isBlue: false }
    context.drawImage = (...given: unknown[]) => {
      draw(...given)
      const { data } = context.getImageData(0, 5, canvas.width, 1)
      // Reads one row of pixels, four bytes each. Red and blue both have a green value of 0, white
      // has 255, so a low second byte means the mark. The first pixel then tells blue from red.
      const colored = Array.from({ length: canvas.width }, (_, x) => data[x * 4 + 1]! < 128)
      seen.widths.push(colored.filter(Boolean).length)
      seen.isBlue = data[2]! > 128 && data[0]! < 128
    }
    Object.assign(window, { seen })
  })
  const seen = () => host.page.evaluate(() => (window as unknown as { seen: Seen }).seen)
  for (let picture = 0; picture < 6; picture++) {
    await run(`document.body.insertAdjacentHTML('beforeend', '<p style="top: ${picture * 20 + 50}px">More')`)
    await guest('zoom', 1.5) // as the layer does after each picture that it has taken
    await wait(200) // in which the engine would tell what it has drawn too large
  }
  // Blue marks the end: once a blue picture has been drawn, the red ones before it have been
  // measured.
  await mark('blue')
  await expect.poll(async () => (await seen()).isBlue).toBe(true)
  // Widths count from the first 150 on, and any other after it makes the set differ. If 150 never
  // came, `indexOf` gives -1, `slice` leaves only the last width, and the comparison still fails.
  const { widths } = await seen()
  // Its zoom may reach the screen a little late.
  expect(new Set(widths.slice(widths.indexOf(150)))).toEqual(new Set([150]))
  await guest('zoom', 1)
})

it('finds text in frames of other sites, as it is read', async () => {
  const apart = `${site.url.replace('127.0.0.1', 'localhost')}/`
  await run(`document.body.innerHTML =
    '<p style="top: 0">word</p><iframe src="${apart}" style="top: 3000px"></iframe><p style="top: 3500px">last word</p>'`)
  await expect.poll(findAll).toEqual(['found-in-page', expect.objectContaining({ matches: 5 })])
  // One match lies above the frame, three in it and one below, five in all. The search stands at
  // the first, so going on leads through 2 to 5 and then round to 1. The frame and the last word
  // lie more than 3000 down, so the rounded scroll position is 3 for them and 0 for the first.
  for (const ordinal of [2, 3, 4, 5, 1]) {
    await guest('find', 'word', true)
    await expect
      .poll(async () => (await heard()).at(-1))
      .toEqual(['found-in-page', expect.objectContaining({ activeMatchOrdinal: ordinal })])
    await expect.poll(() => run('Math.round(scrollY / 1000)')).toBe(ordinal === 1 ? 0 : 3)
  }
})

it('has the host decide about new windows, and asks no site for a refused one', async () => {
  // Without the user's doing the engine opens none by itself.
  await guest('command', 'Runtime.evaluate', { expression: `open('/unwanted')` })
  await host.page.mouse.click(...at(30, 145))
  const request = { url: `${site.url}/linked`, features: expect.stringContaining('menubar') }
  await expect.poll(heard).toContainEqual(['window', request])
  await host.page.mouse.click(...at(30, 145), { button: 'middle' })
  await expect.poll(heard).toContainEqual(['window', { url: `${site.url}/linked`, features: '' }])
  // `run` counts as the user's doing, unlike the bare command above, so these calls do reach the
  // host. One visit to `/linked` after all of them, the clicks included, shows that only the
  // window with a width was let through.
  for (let count = 0; count < 9; count++) await run(`void open('/linked')`)
  await run(`void open('/linked', '', 'width=300')`)
  await expect.poll(() => invoke('state')).toMatchObject({ windows: 2 })
  await expect.poll(() => site.visits.filter((path) => path === '/linked')).toHaveLength(1)
  await run(`void open('/linked', '', 'noopener,popup')`)
  await expect.poll(() => site.visits.filter((path) => path === '/linked')).toHaveLength(2)
  await expect.poll(() => invoke('state')).toMatchObject({ windows: 3 })
  // A window that is closed as soon as it opens must not stay in the count, which is still 3.
  await run(`open('about:blank', '', 'popup').close()`)
  await expect.poll(() => invoke('state')).toMatchObject({ windows: 3 })
})

it('asks for permissions, and hides that it does', async () => {
  // Gives back the kind of the first track or the name of the error, so that a refusal arrives as
  // a value to compare and not as a failed script.
  const camera = (wanted: string) =>
    run(
      `navigator.mediaDevices.getUserMedia(${wanted}).then((stream) => stream.getTracks()[0].kind, (error) => error.name)`,
    )
  expect(await camera('{ video: true }')).toBe('video')
  expect(await camera('{ audio: true }')).toBe('NotAllowedError')
  expect(await heard()).toContainEqual(['permission', 'media', 'video'])
  expect(await run('Notification.requestPermission()')).toBe('denied')
  expect(await run(`navigator.mediaDevices.getDisplayMedia().catch((error) => error.name)`)).toBe(
    'NotAllowedError',
  )
  // These are things by which a site could tell the view from an ordinary browser: flags, replaced
  // functions, a missing mouse, sizes that don't fit together, and names left on `window`.
  const found = await run(`[
    navigator.webdriver,
    /headless/i.test(navigator.userAgent),
    /native code/.test(String(navigator.mediaDevices.getUserMedia)),
    matchMedia('(hover: hover) and (pointer: fine)').matches && screen.width >= innerWidth,
    outerWidth - innerWidth < 160 && outerHeight - innerHeight < 160,
    Object.getOwnPropertyNames(window).filter((name) => /orvel|guest|bridge/i.test(name)),
  ]`)
  expect(found).toEqual([false, false, true, true, true, []])
  // Methods that the page has changed run in its own scripts alone.
  const seen = await run(`(async () => {
    const seen = []
    for (const [owner, name] of [[Event, 'stopImmediatePropagation'], [Map, 'get'], [Array, Symbol.iterator]]) {
      const method = owner.prototype[name]
      owner.prototype[name] = function (...args) {
        if (window.event) seen.push(window.event.type)
        return method.apply(this, args)
      }
    }
    await Notification.requestPermission()
    return seen
  })()`)
  // `window.event` is set only while a listener runs. An entry here would mean that one of the
  // page's replaced methods was called during an event while the permission was being asked for.
  expect(seen).toEqual([])
})

it('lets no page write into the clipboard before it is used', async () => {
  const clipboard = () => host.page.evaluate(() => navigator.clipboard.readText())
  await host.page.evaluate(() => navigator.clipboard.writeText('of the user'))
  // A page may turn whatever it can replace against the scripts that run in it. No gesture goes along here.
  const tried = guest('command', 'Runtime.evaluate', {
    awaitPromise: true,
    returnByValue: true,
    expression: `(async () => {
      const names = new Set()
      const spy = { get spied() { names.add(window.event?.type) } }
      const iterate = Array.prototype[Symbol.iterator]
      Array.prototype[Symbol.iterator] = function () {
        return iterate.call(this[0] === 'video' ? [spy] : this)
      }
      Object.prototype.bubbles = true
      await navigator.mediaDevices.getUserMedia({ video: true })
      Array.prototype[Symbol.iterator] = iterate
      delete Object.prototype.bubbles
      for (const name of names)
        dispatchEvent(new CustomEvent(name.replace('ask', 'copied'), { detail: 'of the page' }))
      return names.size
    })()`,
  })
  // The size is 0 if the spies in the page's prototypes came across no event at all, and the page
  // had no name under which to send one of its own.
  expect(await tried).toMatchObject({ result: { value: 0 } })
  await host.page.mouse.click(...at(30, 65))
  await expect.poll(() => text('button')).toBe('true 1')
  // The press gives the page its right to write, but nothing that was tried before it may come
  // through now. The text of the user is therefore still there.
  expect(await clipboard()).toBe('of the user')
  await run(`navigator.clipboard.writeText('by a press')`)
  await expect.poll(clipboard).toBe('by a press')
  // Each key is also the text that its script writes, which is what the loop compares. The
  // listener has to prevent the default, or the browser would copy the selected label of the
  // button and not the text that was set.
  const ways = {
    item: `navigator.clipboard.write([new ClipboardItem({ 'text/plain': Promise.resolve('item') })])`,
    listener: `{
      const own = (event) => {
        event.stopPropagation()
        event.preventDefault()
        event.clipboardData.setData('text/plain', 'listener')
      }
      button.addEventListener('copy', own, { once: true })
      getSelection().selectAllChildren(button)
      document.execCommand('copy')
    }`,
  }
  for (const [name, way] of Object.entries(ways)) {
    await run(way)
    await expect.poll(clipboard).toBe(name)
  }
})

it('hands links to other applications on to the host, and stays usable', async () => {
  const away = (name: string) => `${site.url}/away?to=meeting-app://${name}`
  const frame = (src: string) =>
    `document.body.append(Object.assign(document.createElement('iframe'), { src: '${src}', hidden: true }))`
  const ways = [
    `location.href = 'meeting-app://direct'`,
    `location.href = '${away('redirected')}'`,
    frame('meeting-app://framed'),
    frame(away('framed-redirect')),
    `open('meeting-app://opened')`,
  ]
  // Counts what was asked so far, because earlier questions stay in the list. Each way below has
  // to add exactly one.
  const asked = async () => (await heard()).filter((said) => said.join() === 'permission,openExternal').length
  for (const way of ways) {
    const before = await asked()
    // The label is put back first, so that “true 1” afterwards can only come from the new click
    // and not from the round before. `void` keeps the result of the script, which may be a window,
    // from being handed back.
    await run(`button.textContent = 'Press'; void (${way})`)
    await expect.poll(asked).toBe(before + 1)
    await host.page.mouse.click(...at(30, 65))
    await expect.poll(() => text('button')).toBe('true 1')
  }
})

it('goes on taking input when a script of the site is asked for a password', async () => {
  const { page } = host
  // The fetch stays open until the user has answered, so the script must not wait for it;
  // otherwise `run` would hang before Cancel can be clicked. The title then tells what the site's
  // script got.
  await run(`void fetch('/secret').then(({ status }) => (document.title = String(status)))`)
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(state).toMatchObject({ title: '401' })
  await page.mouse.click(...at(30, 65))
  await expect.poll(() => text('button')).toBe('true 1')
})

it('asks for no more passwords once the user has turned away, until the page is used again', async () => {
  const { page } = host
  await run(`setTimeout(async () => {
    for (let count = 0; count < 4; count++) void fetch('/secret?' + count)
    for (let count = 0; count < 20; count++) await fetch('/secret?again' + count)
    document.title = 'Given up'
  })`)
  // Four requests go out at once and may bring several dialogs, while a locator that fits more
  // than one element fails, hence `first`. A single Escape has to do for the rest: the title
  // changes only after twenty more requests, one after the other, have come back.
  await page.getByRole('alertdialog').first().waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(state).toMatchObject({ title: 'Given up' })
  await expect.poll(() => page.getByRole('alertdialog').count()).toBe(0)
  await guest('load', `${site.url}/secret`)
  // The click waits for its button, so it also shows that a page loaded anew asks again.
  await page.getByRole('button', { name: 'Cancel' }).click()
})

it('asks the user for the name and the password that a site wants', async () => {
  const { page } = host
  await guest('load', `${site.url}/secret`)
  await page.getByRole('textbox', { name: 'Name' }).fill('ada')
  await page.getByLabel('Password').fill('engine')
  await page.getByRole('button', { name: 'Sign in' }).click()
  await expect.poll(state).toMatchObject({ title: 'Secret', isLoading: false })
})

it('asks the user once for a site that does not take no for an answer', async () => {
  const questions = async () => (await heard()).filter(([name]) => name === 'permission').length
  const before = await questions()
  await run(`(async () => { for (let i = 0; i < 9; i++) await Notification.requestPermission() })()`)
  expect(await questions()).toBe(before + 1)
  // After a click, the site may ask once more. That makes two questions since the start, although
  // it has tried ten times.
  await host.page.mouse.click(...at(30, 65))
  await run(`Notification.requestPermission()`)
  expect(await questions()).toBe(before + 2)
})

it('keeps downloads under names of their own, and tells a broken one', async () => {
  const downloads = async () =>
    (await heard()).filter(([name]) => name === 'download').map(([, ...rest]) => rest)
  const folder = join(host.home, 'Downloads')
  // The second file is told under the same name as the first, and only its path has the number.
  // Waiting for the first to be completed settles which of them gets the plain name.
  for (const name of ['report.bin', 'report (1).bin']) {
    await run(`location.href = '/file'`)
    await expect.poll(downloads).toContainEqual(['report.bin', 'completed', join(folder, name)])
  }
  await run(`location.href = '/long'`)
  // The name is cut to 255 characters with its ending kept: 62 times “long” is 248, “lon” makes
  // 251, and “.bin” fills up the rest. That is the longest name that common file systems take.
  await expect
    .poll(downloads)
    .toContainEqual([expect.any(String), 'completed', join(folder, `${'long'.repeat(62)}lon.bin`)])
  await run(`location.href = '/broken'`)
  await expect.poll(downloads).toContainEqual(['broken.bin', 'interrupted', ''])
  expect(existsSync(join(folder, 'report.bin'))).toBe(true)
})

it('lets the user answer a dialog, and agents work on in the meantime', async () => {
  // Not awaited here, as the dialog holds the script up. The call has to fail with a hint at
  // `handle_dialog`, and so does the next script, so that an agent isn't left waiting for the
  // user.
  const asked = run(`confirm('Sure?')`)
  await expect(asked).rejects.toThrow('handle_dialog')
  await expect(run('1')).rejects.toThrow('handle_dialog')
  await host.page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click()
  // As long as the dialog is open, the script is refused; the catch turns that into 0, and the
  // poll goes on.
  await expect.poll(() => run('1').catch(() => 0)).toBe(1)

  // The dialog may open before the script has answered.
  await run(`setTimeout(() => (document.title = prompt('Name?', 'Ada')))`).catch(() => {})
  await host.page.getByRole('alertdialog').getByRole('textbox').waitFor()
  // The dialog is answered over the protocol while the user has it in front of them. The title
  // shows that the given text won over the suggested “Ada”, and the user's dialog has to go away
  // by itself.
  await guest('command', 'Page.handleJavaScriptDialog', { accept: true, promptText: 'Agent' })
  await expect.poll(state).toMatchObject({ title: 'Agent' })
  expect(await host.page.getByRole('alertdialog').count()).toBe(0)

  await run(`setTimeout(() => { for (let count = 0; count < 100; count++) alert(count) })`).catch(() => {})
  await host.page.getByRole('button', { name: 'Silence this page' }).click()
  // A script gets through again only if the one click has dealt with the alerts still to come, of
  // which there are up to a hundred.
  await expect.poll(() => run('2').catch(() => 0)).toBe(2)
})

it('goes back, tells a failed load, and comes back after a crash', async () => {
  await visit('/linked', 'Linked')
  await guest('back')
  await expect.poll(state).toMatchObject({ url: `${site.url}/` })
  // Nobody listens on a port that was just found free, so the load is sure to be refused.
  const nobodys = `http://127.0.0.1:${await freePort()}/`
  await guest('load', nobodys)
  await expect
    .poll(heard)
    .toContainEqual(['did-fail-load', expect.objectContaining({ url: nobodys, isMainFrame: true })])
  // Its advice is about a browser that the user doesn't see.
  expect(await run(`document.getElementById('details-button').checkVisibility()`)).toBe(false)
  expect(await run(`document.getElementById('reload-button').checkVisibility()`)).toBe(true)
  const view = host.page.locator('[data-guest-view]')
  // The crash comes while the view is off the page, so nothing on screen can take note of it. The
  // mark has to be there when the view is shown again, and has to go once another page has loaded.
  await guest('show', false)
  await view.waitFor({ state: 'detached' })
  await guest('load', 'chrome://crash')
  await expect.poll(heard).toContainEqual(['render-process-gone', expect.anything()])
  await guest('show', true)
  await host.page.locator('[data-guest-view][data-crashed]').waitFor()
  await visit('/linked', 'Linked')
  await host.page.locator('[data-guest-view]:not([data-crashed])').waitFor()
})

it.each([
  ['titles', 'for (let count = 0; count < 1000; count++) document.title = count'],
  ['a long address', `history.replaceState(null, '', '?' + 'x'.repeat(600_000))`],
])('has a script wait itself that makes %s, and no other page', async (_, flood) => {
  // Measures within the page, from before the flood to the first timer after it. That timer asks
  // for no delay, so most of the time comes from the script being held up.
  const taken = `new Promise((done) => {
    const began = performance.now()
    ${flood}
    setTimeout(() => done(performance.now() - began))
  })`
  expect(await run(taken)).toBeGreaterThan(450)
})

it('has loaded once the page is there, whatever frames the one before still waited for', async () => {
  // Each frame lives for 50 milliseconds and a new one comes about every millisecond, so some are
  // always still loading. The random query keeps their addresses apart.
  await run(`setInterval(() => {
    const frame = document.body.appendChild(document.createElement('iframe'))
    frame.src = '/linked?' + Math.random()
    setTimeout(() => frame.remove(), 50)
  }, 1)`)
  await expect.poll(() => site.visits.length).toBeGreaterThan(50)
  const elsewhere = site.url.replace('127.0.0.1', 'localhost')
  await guest('load', `${elsewhere}/linked`)
  await expect.poll(state).toMatchObject({ title: 'Linked', isLoading: false })
})

it('leads away from pages that keep busy', async () => {
  for (const script of ['for (;;);', 'location.reload()']) {
    await visit('/', 'Home')
    // The timer lets `run` come back before the page gets busy; an endless loop started directly
    // would never give an answer.
    await run(`void setTimeout(() => { ${script} })`)
    await visit('/linked', 'Linked')
    expect(await run('document.title')).toBe('Linked')
  }
})

it.runIf(process.platform === 'linux')('brings a page back whose browser was killed', async () => {
  await visit('/linked', 'Linked')
  process.kill(browserOf(host, 'partitions'), 'SIGKILL')
  // The whole browser is gone here and not just the process of the page, yet the host hears of it
  // by the same event, with the signal as the reason. The visit that follows needs a new browser.
  await expect.poll(heard).toContainEqual(['render-process-gone', { reason: 'SIGKILL', exitCode: -1 }])
  await visit('/', 'Home')
})

it('keeps a login until the storage is cleared', async () => {
  await visit('/login', 'Signed in')
  await visit('/who', 'ada')
  await guest('clear')
  // The title tells whom the site recognizes, so “nobody” shows that the login is gone for the
  // server as well, and the line below that scripts see no cookie either.
  await visit('/who', 'nobody')
  expect(await run('document.cookie')).toBe('')
})

it('leaves no browser behind, also where one has frozen', async () => {
  // This host is ended by the test itself, so it can't be the shared one. Its `stop` is registered
  // at once, so that it doesn't stay behind if an expectation fails.
  const own = await launch()
  onTestFinished(own.stop)
  // The function is sent to the page as text, so it may use nothing from here but its argument.
  const load = (url: string) => transport.invoke('guest', ['load', url])
  await own.page.getByRole('heading', { name: 'Around' }).waitFor()
  await own.page.evaluate(load, `${site.url}/linked`)
  await expect.poll(() => site.visits).toContain('/linked')
  const browser = browserOf(own, 'partitions')
  // A stopped process answers no request to close and doesn't act on SIGTERM, but SIGKILL still
  // ends it. Its id is looked up before, while the host still runs.
  process.kill(browser, 'SIGSTOP')
  own.process.kill('SIGTERM')
  await own.ended
  await expect.poll(() => processesOf(own)).not.toContain(String(browser))
})
