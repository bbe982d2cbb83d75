/**
 * People aim at what they see: whatever a page shows stays where it is, in whatever order the rest arrives, and a list
 * under the pointer also while others work.
 */
import { createHash } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { flowIdOf } from '@practice/workspace/seed/flows'
import { talkTo } from '@practice/workspace/testing'
import { stableId } from '@practice/workspace/world'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/** Any has to pass: it says in which order answers come that were asked for together. */
const SEED = process.env.STEADY_SEED ?? 'a'
/** What the practice workspace needs for an answer. On a busy machine some come together. */
const ANSWER_MS = 30
/** So many pictures after the last answer a page has nothing more to ask, however long a busy machine takes for each. */
const QUIET_PICTURES = 25
/** Less than a pointer is wide. */
const TOLERATED_PX = 8
const WINDOWS = 5
/** A warning above the log of events. */
const LOSSES = { opensearch_configured: true, healthy: false }

const thread = (title: string) =>
  `/p/${stableId('project storefront')}/${stableId(`thread storefront ${title}`)}`
const settings =
  'account appearance security mcp notifications help workspace-details team-members groups secrets memory-groups usage audit-logs'

type Visit = [path: string, act?: (page: Page) => Promise<void>]

const PAGES: Record<string, Visit[]> = {
  'a page to write on': [
    ['/'],
    ['/', (page) => search(page, 'launch')],
    [`/topics/${stableId('channel northwind launch')}`],
    [`/dms/${stableId('dm northwind yara mina')}`],
    [thread('Faster checkout page')],
    [thread('Tax rates for 2027')],
    [`/p/${stableId('project storefront')}/new`],
    // The last one, as its window shows the files from then on.
    [thread('Tax rates for 2027'), showFiles],
  ],
  'a list or what it leads to': [
    ['/notifications'],
    ['/flows'],
    [`/flows/${flowIdOf('Answer returns')}`],
    ['/skills'],
    ['/skills/custom/product-texts'],
    ['/canvas'],
    [`/canvas/${stableId('canvas Returns board')}`],
    ['/schedules'],
    ['/app/integrations'],
    ['/approvals'],
    ['/company-memory'],
    ['/getting-started'],
    ['/logs'],
  ],
  'a section of the settings': settings.split(' ').map((section) => [`/settings/${section}`]),
}

async function search(page: Page, text: string) {
  await page.keyboard.press('Control+k')
  await page.getByRole('dialog').getByRole('combobox').fill(text)
}

/** The panel of a project comes back as it was left. */
async function showFiles(page: Page) {
  await page.getByRole('tab', { name: 'Files' }).click()
  await page.reload({ waitUntil: 'commit' })
}

/** In the page: keeps what moves by itself, as the browser tells of it. */
function watchMoves(tolerated: number) {
  const moves: string[] = []
  Object.assign(window, { moves })
  const told = new PerformanceObserver((list) => {
    for (const { hadRecentInput, sources } of list.getEntries() as LayoutShift[]) {
      for (const { node, previousRect: from, currentRect: to } of hadRecentInput ? [] : sources) {
        const [right, down] = [to.x - from.x, to.y - from.y].map(Math.round)
        // What leaves the window or enters it has no place on one of both sides.
        const isSeen = from.width * from.height * to.width * to.height > 0
        if (isSeen && Math.max(Math.abs(right!), Math.abs(down!)) > tolerated)
          moves.push(`${right}, ${down}: ${node?.nodeName} ${node?.textContent?.slice(0, 80)}`)
      }
    }
  })
  told.observe({ type: 'layout-shift', buffered: true })
}

/** In the page: nothing that waits for long gives up on a busy machine. */
function waitLonger() {
  const begin = window.setTimeout.bind(window)
  const patient = (run: TimerHandler, delay = 0, ...given: unknown[]) =>
    begin(run, delay < 5000 ? delay : 100 * delay, ...given)
  Object.assign(window, { setTimeout: patient })
}

interface LayoutShift extends PerformanceEntry {
  hadRecentInput: boolean
  sources: { node: Node | null; previousRect: DOMRect; currentRect: DOMRect }[]
}

/** A window that learns one thing after the other, and draws each before the next comes. */
async function openWindow() {
  const page = await app.enter()
  const held: { place: string; isAccount: boolean; answer: () => Promise<unknown> }[] = []
  await page.addInitScript(watchMoves, TOLERATED_PX)
  await page.addInitScript(waitLonger)
  await page.route(/\/api\//, (route) => {
    const request = route.request()
    const place = createHash('md5').update(`${SEED} ${request.method()} ${request.url()}`).digest('hex')
    const isAskedForLosses = request.url().endsWith('/logs/_status')
    const answer = () => (isAskedForLosses ? route.fulfill({ json: LOSSES }) : route.continue())
    const isAccount = request.url().includes('/api/auth/')
    held.push({ place, isAccount, answer: () => answer().catch(() => {}) })
  })
  const draw = () =>
    page
      .evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn))))
      .catch(() => 'another page has come')
  const hasCome = () => page.evaluate(() => document.querySelector('main') !== null).catch(() => false)
  /** Whoever acts meanwhile may wait for an answer that is asked for late. */
  const answerAll = async (acting?: Promise<void>) => {
    let isActing = acting !== undefined
    const acted = acting?.finally(() => (isActing = false))
    for (let quiet = 0; quiet < QUIET_PICTURES; quiet++) {
      // What has come before anything shows moves nothing: until then only the account is told.
      const isThere = await hasCome()
      const next = held
        .filter(({ isAccount }) => isThere || isAccount)
        .toSorted((a, b) => a.place.localeCompare(b.place))[0]
      if (next) {
        held.splice(held.indexOf(next), 1)
        await next.answer()
        await wait(ANSWER_MS)
      }
      if (next || isActing || !isThere) quiet = 0
      await draw()
    }
    await acted
  }
  return async ([path, act]: Visit): Promise<string[]> => {
    held.length = 0
    await page.goto(path, { waitUntil: 'domcontentloaded' })
    await answerAll()
    if (act) await answerAll(act(page))
    return page.evaluate(() => (window as unknown as { moves: string[] }).moves)
  }
}

test.each(Object.entries(PAGES))('nothing that shows moves by itself while %s loads', async (_, pages) => {
  await app.enter()
  const left = [...pages]
  const moved: Record<string, string[]> = {}
  const work = async () => {
    const look = await openWindow()
    for (let one = left.shift(); one; one = left.shift()) {
      const moves = await look(one)
      if (moves.length > 0) moved[`${one[0]}${one[1] ? ' …' : ''}`] = moves
    }
  }
  await Promise.all(Array.from({ length: WINDOWS }, work))
  expect(moved).toEqual({})
})

const numbers = (title: string) => stableId(`thread numbers ${title}`)

/** Lists that change when a colleague says something; the sign of it is no new row. */
const LISTS = [
  {
    path: '/getting-started',
    rows: 'section[aria-label=Channels] button[title]',
    talk: stableId('channel northwind finance'),
    words: 'Who is in?',
    sign: '[title=finance] [aria-label="1 unread"]',
  },
  {
    path: `/p/${stableId('project numbers')}/new`,
    rows: '[aria-label="All threads"] button[title]',
    talk: numbers('Chart of returning customers'),
    words: 'Publish the preview',
    sign: '[aria-label="All threads"] >> text=Needs review',
  },
  {
    path: thread('Faster checkout page'),
    rows: '[aria-label="All worktrees"] button[title]',
    talk: stableId('thread storefront Tax rates for 2027'),
    words: 'Thank you',
    sign: '[aria-label="All worktrees"] [title="Tax rates for 2027"] [aria-label$=unread]',
  },
  {
    path: '/',
    rows: 'section[aria-label="Needs you"] button',
    talk: numbers('Numbers for week 14'),
    words: 'Publish the preview',
    sign: 'nav[aria-label=Home] >> text=Numbers for week 14 needs review',
  },
  {
    path: '/notifications',
    rows: '[data-notification]',
    talk: stableId('channel northwind launch'),
    words: `<<user:${stableId('user yara')}>> Is it on its way?`,
    sign: 'text=Is it on its way?',
  },
]

test.each(LISTS)('nothing moves under the pointer while others work: $rows', async (list) => {
  const { signIn, listen } = talkTo(app.practice)
  const phone = await listen(await signIn('mina@northwind.example'))
  const { session_id } = app.practice.world.conversations.get(list.talk)!
  phone.send({ type: 'subscribe', channel: 'chat', session_id })
  await phone.next('subscribed')

  const page = await app.enter()
  await page.addInitScript(waitLonger)
  await page.goto(list.path)
  const rows = page.locator(list.rows)
  await rows.last().hover()
  const farthest = await page.evaluateHandle((selector) => {
    const topOf = (row: Element) => (row.isConnected ? row.getBoundingClientRect().top : Infinity)
    const places = Array.from(document.querySelectorAll(selector), (row) => [row, topOf(row)] as const)
    return () => Math.max(...places.map(([row, top]) => Math.abs(topOf(row) - top)))
  }, list.rows)
  const move = () => farthest.evaluate((measure) => measure())
  phone.send({ type: 'message', session_id, content: list.words })
  await page.locator(list.sign).first().waitFor()
  expect(await move()).toBeLessThanOrEqual(TOLERATED_PX)
  await page.mouse.move(0, 0)
  await expect.poll(move).toBeGreaterThan(TOLERATED_PX)
})

test('a thread that is taken back shows at once, also in a list under the pointer', async () => {
  const page = await app.enter()
  await page.addInitScript(waitLonger)
  await page.goto(thread('Faster checkout page'))
  const list = page.locator('[aria-label="All worktrees"]')
  const archived = list.getByTitle('Why do pictures load twice?')
  await archived.hover()
  await list.getByRole('button', { name: 'Archive thread' }).last().click()
  await archived.waitFor({ state: 'hidden' })
  await page.route(/\/unarchive$/, async (route) => {
    await list.getByTitle('Faster checkout page').hover()
    await route.continue()
  })
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => archived.isVisible()).toBe(true)
})

test('what has been decided leaves the next one under the pointer', async () => {
  const page = await app.enter()
  await page.addInitScript(waitLonger)
  await page.goto('/notifications')
  const needs = page.getByRole('region', { name: 'Needs you' })
  const row = (name: string) => needs.getByRole('listitem').filter({ hasText: name })
  const next = row('Jonas Oduya').getByRole('button', { name: 'Approve' })
  await next.hover()
  const before = await next.boundingBox()
  await page.route(/\/approve$/, async (route) => {
    await next.hover()
    await route.continue()
  })
  await row('Faster checkout page').getByRole('button', { name: 'Approve' }).click()
  await row('Faster checkout page').getByText('Approved ·').waitFor()
  expect(await next.boundingBox()).toEqual(before)
})
