/**
 * Walks the application as somebody without a plan would: presses whatever shows, follows wherever it leads, and notes
 * what leads nowhere. Things of one kind are alike, so the first of them stands for all.
 */
import type { Page, Request } from 'playwright-core'
import { type Control, controlsOf, kindOf, layersOf, nameOf, nodesOf, outlineOf } from './page-outline'
import type { OutlineNode } from './page-outline'
import { PATIENCE_MS } from './patience'

interface Walk {
  /** Pages to begin with. The others are found by what is pressed. */
  from: string[]
  /** What stays unpressed, by name. */
  spare?: RegExp
  /** Pages that are left again at once, by path. */
  avoid?: RegExp
  /** The only part of the page that counts, by name. */
  part?: string
  /** Also presses what menus and dialogs offer, and opens them again until all of it was pressed. */
  withinLayers?: boolean
  /** What a press may change outside of the page. */
  elsewhere?: () => Promise<unknown>
}

export interface Journey {
  pages: string[]
  pressed: number
  faults: string[]
}

const UNFINISHED =
  /still to come|coming soon|not implemented|\bundefined\b|\bNaN\b|\[object Object\]|Invalid Date/i
const WRITTEN = /^(textbox|searchbox|spinbutton)$/
const PAUSE_MS = 30

export async function pressEverything(page: Page, walk: Walk): Promise<Journey> {
  const { from, spare, avoid, part, withinLayers, elsewhere } = walk
  const pages = new Map(from.map((path) => [kindOf(path), path]))
  const pressed = new Set<string>()
  const faults = new Set<string>()
  let path = ''
  /** What opened the menu or dialog that shows. */
  let way: string[] = []
  const note = (fault: string) => faults.add(`${path}: ${fault}`)
  const effects = watch(page, note)

  /** Whether it came to be in good time. */
  async function comes(isThere: () => Promise<boolean>): Promise<boolean> {
    const end = Date.now() + PATIENCE_MS
    while (!(await isThere())) {
      if (Date.now() > end) return false
      await page.waitForTimeout(PAUSE_MS)
    }
    return true
  }

  /** The page once it has come to rest. A request that never ends must not hold it up. */
  async function rest(): Promise<OutlineNode[]> {
    let outline: OutlineNode[] = []
    let before = ''
    let timesSame = 0
    await comes(async () => {
      outline = await outlineOf(page)
      const print = JSON.stringify(outline)
      timesSame = print === before ? timesSame + 1 : 0
      before = print
      return outline.some(nameOf) && timesSame >= (effects.underway.size > 0 ? 10 : 1)
    })
    return outline
  }

  /** False when the application leads on to another page. */
  async function open(to: string): Promise<boolean> {
    await rest()
    path = to
    await goTo(page, to)
    await rest()
    return kindOf(pathOf(page)) === kindOf(to)
  }

  async function press(control: Control) {
    const element = await page.$(`aria-ref=${control.ref}`)
    if (!element) return
    // The outline also holds closed panels, and what a row offers only to a pointer that rests on it.
    if (await element.evaluate((node) => node.closest('[inert], button[tabindex="-1"]') !== null)) return
    if (WRITTEN.test(control.role)) {
      if (await element.isEditable()) await element.fill('7')
      return
    }
    // That it takes the focus is no effect.
    await element.focus()
    const state = async () => JSON.stringify([await printOf(page), await elsewhere?.()])
    const before = await state()
    const count = effects.count
    const isEffectless = isChosen(control, page.url())
    await element.click()
    if (isEffectless) return
    const hasEffect = async () => effects.count > count || (await state()) !== before
    if (!(await comes(hasEffect))) note(`nothing happens after ${control.kind}`)
  }

  async function leave(layers: OutlineNode[]) {
    const top = `${layers.at(-1)?.role} “${layers.at(-1)?.name}”`
    await page.keyboard.press('Escape')
    if (!(await comes(async () => layersOf(await outlineOf(page)).length < layers.length)))
      throw new Error(`${path}: Escape doesn't close ${top}`)
    await rest()
    if (await page.evaluate(() => document.activeElement === document.body))
      note(`the focus is lost after ${top}`)
  }

  /** Closes what lies over the page, or presses what was never pressed; false when all is done. */
  async function step(): Promise<boolean> {
    const outline = await rest()
    for (const fault of faultsOf(outline)) note(fault)
    const here = pathOf(page)
    if (kindOf(here) !== kindOf(path)) {
      if (!avoid?.test(here) && !pages.has(kindOf(here))) pages.set(kindOf(here), here)
      // What was pressed a while ago may lead away only now.
      return comes(() => open(path))
    }
    const layers = layersOf(outline)
    if (layers.length === 0) way = []
    const [control, ...others] = controlsOf(outline, path, part).filter(
      (one) => !one.disabled && !pressed.has(one.kind) && !spare?.test(nameOf(one)),
    )
    if (layers.length > 0 && !(withinLayers && control)) {
      await leave(layers)
      return true
    }
    if (!control) return false
    pressed.add(control.kind)
    // A colleague or the clock may have taken it away meanwhile.
    await press(control).catch((error: Error) => {
      if (!error.message.includes('not attached')) throw error
    })
    if (!withinLayers) return true
    const [before, after] = [layers, layersOf(await rest())].map(namesOf) as [string, string]
    if (after !== before && after.startsWith(before)) way.push(control.kind)
    else if (after !== before && others.length > 0) for (const kind of way) pressed.delete(kind)
    return true
  }

  for (const next of pages.values()) {
    if (await open(next)) while (await step());
  }
  return { pages: [...pages.values()], pressed: pressed.size, faults: [...faults] }
}

/** Counts what a press can do that the page doesn't show, and hears what goes wrong. */
function watch(page: Page, note: (fault: string) => void) {
  const effects = { count: 0, underway: new Set<Request>() }
  const countOne = () => {
    effects.count++
  }
  page.on('request', (request) => {
    effects.count++
    effects.underway.add(request)
  })
  const end = (request: Request) => void effects.underway.delete(request)
  page.on('requestfinished', end)
  page.on('requestfailed', end)
  page.on('download', countOne)
  page.on('filechooser', countOne)
  page.on('popup', (popup) => {
    effects.count++
    void popup.close()
  })
  page.on('pageerror', ({ message }) => note(`uncaught: ${message}`))
  page.on('console', (message) => {
    if (message.type() === 'error') note(`the console says: ${message.text()}`)
  })
  return effects
}

function* faultsOf(outline: OutlineNode[]): Generator<string> {
  const nodes = [...nodesOf(outline)]
  if (!nodes.some((node) => nameOf(node))) yield 'the page is empty'
  for (const node of nodes) {
    if (/^(button|link|textbox|combobox|switch|checkbox)$/.test(node.role) && !nameOf(node))
      yield `a ${node.role} has no name`
    const said = [node.name, node.text].find((text) => text && UNFINISHED.test(text))
    if (said) yield `it says “${said}”`
  }
}

const namesOf = (layers: OutlineNode[]) => layers.map(({ role, name }) => `${role} “${name}”`).join()

/** To choose once more what is chosen already changes nothing. */
const isChosen = ({ selected, checked, pressed, url }: Control, here: string): boolean =>
  Boolean(selected || checked || pressed) || (url !== undefined && new URL(url, here).href === here)

/** All that a press may change: the outline leaves out what fields hold. */
const printOf = async (page: Page) =>
  JSON.stringify([
    await outlineOf(page),
    await page.evaluate(() =>
      [...document.querySelectorAll<HTMLInputElement>('input, textarea, [contenteditable]')].map(
        ({ value, textContent }) => value ?? textContent,
      ),
    ),
  ])

/** Without the workspace. The desktop keeps the path in the fragment. */
function pathOf(page: Page): string {
  const { pathname, search, hash } = new URL(page.url().replace(/[?&]company=[^&#]*/, ''))
  return hash.startsWith('#/') ? hash.slice(1) : pathname + search
}

/** Resolves when the page before is gone: it shows until the next one has loaded. */
const goTo = (page: Page, path: string) =>
  page.evaluate(
    async ([path, patience]) => {
      const last = [...document.querySelectorAll('main *')].at(-1) ?? null
      if (location.hash.startsWith('#/')) location.hash = path
      else {
        history.pushState({}, '', path)
        dispatchEvent(new PopStateEvent('popstate', { state: {} }))
      }
      const end = Date.now() + patience
      while (document.contains(last) && Date.now() < end) await new Promise((next) => setTimeout(next, 20))
    },
    [path, 2000] as const,
  )
