/*
 * Plays random steps of two people who share one browser, and holds each window against a small
 * model of who works in it and where. A deed changes the page and the model together, and `hold`
 * then waits until the windows show what the model says. Two maps follow the written texts:
 * `unsent` for drafts, and `sent` for messages with their place. At the end, a sent message must
 * be stored once under its writer and workspace unless the browser still holds it, and drafts must
 * still lie in the browser's storage.
 */
import { messagesOf } from '@practice/workspace/talks/conversations'
import { stableId } from '@practice/workspace/world'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { signIn } from '../e2e/kit/sign-in'
import { startWebApp } from '../e2e/kit/web-app'
import { playRuns } from './play-runs'

const app = await startWebApp()
afterAll(() => app.stop())
const { practice } = app

const PEOPLE = {
  yara: { initials: 'YO', workspaces: ['Northwind', 'Lumen Labs'] },
  mina: { initials: 'MK', workspaces: ['Harbor Supply', 'Northwind'] },
} as const
type Person = keyof typeof PEOPLE
const NAMES = Object.keys(PEOPLE) as Person[]
const accountOf = (who: Person) => practice.sampleAccounts.find(({ email }) => email.startsWith(who))!

interface Window {
  page: Page
  /** Who works in it, and where: for good, unless they say otherwise. */
  who: Person
  where: string
  /** It asks for their sign-in, or for anybody's. */
  isAsking: boolean
  /**
   * Set where somebody has signed out: this window goes on asking when they sign in again
   * elsewhere.
   */
  isNobodys?: boolean
}

/**
 * Gives the form that `look` reads from the page, such as "YO in Northwind". The sign-out also
 * relies on the initials coming first.
 */
const textOf = ({ who, where }: Pick<Window, 'who' | 'where'>) => `${PEOPLE[who].initials} in ${where}`
const composerOf = (page: Page) => page.getByRole('textbox', { name: /^Describe a task/ })

/** What the window shows of that. */
const look = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const account = document.querySelector('[aria-label="Open account settings"]')?.textContent?.slice(0, 2)
    const search = [...document.querySelectorAll('button')].find((one) => /^Search ./.test(one.textContent))
    // A button text of "Search NorthwindCtrl K" leaves "Northwind". While neither this nor the
    // sign-in shows, the answer is empty, matches nothing expected, and the polls go on.
    if (account && search) return `${account} in ${search.textContent.replace(/^Search |Ctrl.*$/g, '')}`
    return document.querySelector('input[type=email]') ? 'asks' : ''
  })

/**
 * Local storage is shared by the windows, session storage belongs to one tab.
 */
const storedIn = (page: Page) => page.evaluate(() => JSON.stringify([localStorage, sessionStorage]))

/** Who has said it in which workspace, as the service knows it. */
function saidBy(text: string): string[] {
  const { world } = practice
  // One entry for each message with the text, so a text sent twice gives two and fails the
  // comparison at the end.
  return [...world.conversations.values()].flatMap((talk) =>
    messagesOf(world, talk)
      .filter(({ role, content }) => role === 'user' && content.includes(text))
      .map(({ sender_user_id }) => {
        const who = NAMES.find((name) => stableId(`user ${name}`) === sender_user_id)
        return who ? textOf({ who, where: world.companies.get(talk.company_id)!.name }) : 'somebody else'
      }),
  )
}

it(
  'leaves each window to its person, and has what they write go out from them, where they are',
  playRuns([1, 2], async (run) => {
    await app.closePages()
    await app.reset()
    const windows: Window[] = []
    const signedIn = new Set<Person>()
    /** What has been written and not sent, of everybody who is still here. */
    const unsent = new Map<string, Person>()
    const sent = new Map<string, string>()
    let texts = 0

    const enter = async ({ page }: Pick<Window, 'page'>, who: Person) => {
      await signIn(page, accountOf(who))
      signedIn.add(who)
    }
    const begin = async (page: Page, who: Person) => {
      const where = PEOPLE[who].workspaces[0]
      await page.goto('/login?mode=add-account')
      await enter({ page }, who)
      await page.getByRole('button', { name: where }).click()
      windows.push({ page, who, where, isAsking: false })
    }
    const first = await app.newPage()
    await begin(first, 'yara')
    // From the same context, so that both accounts live beside each other in one browser.
    await begin(await first.context().newPage(), 'mina')

    // A page in the middle of a navigation can throw when it is asked; that counts as showing
    // nothing yet.
    const hold = async () => {
      for (const window of windows)
        await expect
          .poll(() => look(window.page).catch(() => ''))
          .toBe(window.isAsking ? 'asks' : textOf(window))
    }
    /** Takes what the window shows now, which must be that person's. */
    const takeOver = async (window: Window, who: Person) => {
      const start = `${PEOPLE[who].initials} in `
      await expect.poll(() => look(window.page).catch(() => '')).toMatch(new RegExp(`^${start}`))
      // The workspace is read, not foretold: what follows "YO in " is its name.
      const where = (await look(window.page)).slice(start.length)
      Object.assign(window, { who, where, isAsking: false, isNobodys: false })
    }
    const ask = (who: Person) => {
      signedIn.delete(who)
      for (const window of windows) if (window.who === who) window.isAsking = true
    }
    const open = async (window: Window, press: () => Promise<unknown>) => {
      // Waits before the press, or a page that opens quickly would be missed.
      const opening = window.page.context().waitForEvent('page')
      await press()
      windows.push({ ...window, page: await opening })
    }

    const deeds = {
      writes: async (window: Window) => {
        const { page, who } = window
        // The number makes each text unique, and the full stop keeps number 1 from being found in
        // number 11.
        const text = `${textOf(window)}, ${(texts += 1)}.`
        await page
          .getByRole('navigation', { name: 'Workspace', exact: true })
          .getByRole('link')
          .first()
          .click()
        await composerOf(page).click()
        await page.keyboard.press('ControlOrMeta+End')
        await page.keyboard.type(` ${text}`)
        unsent.set(text, who)
        if (run.happens(0.5)) return
        // Read before Enter, because one message takes along whatever drafts stand there. Each of
        // them counts as sent from where the window is now, even if its words name another
        // workspace.
        const written = await composerOf(page).innerText()
        await page.keyboard.press('Enter')
        await page.waitForURL(/\/p\//)
        for (const one of unsent.keys())
          if (written.includes(one) && unsent.delete(one)) sent.set(one, textOf(window))
      },
      reloads: ({ page }: Window) => page.reload(),
      'opens a link in a new tab': (window: Window) =>
        open(window, () =>
          window.page
            .getByRole('link', { name: /Settings$/ })
            .first()
            .click({ modifiers: ['ControlOrMeta'] }),
        ),
      'copies the tab': (window: Window) =>
        open(window, () => window.page.evaluate(() => void globalThis.open(location.href))),
      'follows a link to a workspace': async (window: Window) => {
        window.where = run.oneOf(PEOPLE[window.who].workspaces)
        const { id } = [...practice.world.companies.values()].find(({ name }) => name === window.where)!
        await window.page.goto(`/settings/appearance?company=${id}`)
      },
      'signs out': async (window: Window) => {
        const { page, who } = window
        const next = NAMES.find((name) => name !== who && signedIn.has(name))
        await page.goto('/logout')
        ask(who)
        for (const [text, writer] of unsent) if (writer === who) unsent.delete(text)
        // What was still on its way goes with them.
        for (const [text, place] of sent)
          if (place.startsWith(PEOPLE[who].initials) && saidBy(text).length === 0) sent.delete(text)
        window.isNobodys = true
        // Somebody who is still signed in inherits the window; otherwise it asks for anybody.
        if (next) await takeOver(window, next)
        await hold()
        // For `yara` this is `yara|YO in `, which also matches the texts written in her name.
        const traces = new RegExp(`${who}|${PEOPLE[who].initials} in `, 'i')
        for (const one of windows) await expect.poll(() => storedIn(one.page)).not.toMatch(traces)
      },
      'loses the session': async ({ who }: Window) => {
        await app.pull('end-sessions', { email: accountOf(who).email })
        for (const { page, who: owner } of windows)
          if (owner === who) await page.evaluate(() => dispatchEvent(new Event('online')))
        // Unlike after signing out, the drafts stay in `unsent` and must survive.
        ask(who)
      },
    }
    const often = { writes: 5, reloads: 2, 'follows a link to a workspace': 2 }
    // Each deed weighs 1 unless `often` says more: writing has 5 parts of 13.
    const once = Object.fromEntries(Object.keys(deeds).map((name) => [name, 1]))

    for (let steps = 12; steps > 0; steps -= 1) {
      const window = run.oneOf(windows)
      if (window.isAsking) {
        const who = run.oneOf(NAMES)
        run.log(`${who} signs in where ${window.who} has worked`)
        await enter(window, who)
        await takeOver(window, who)
        // Their other windows come back by themselves, but not one where they had signed out.
        for (const one of windows) if (one.who === who && !one.isNobodys) one.isAsking = false
      } else {
        const deed = run.weighted({ ...once, ...often }) as keyof typeof deeds
        run.log(`${textOf(window)} (window ${windows.indexOf(window) + 1}) ${deed}`)
        await deeds[deed](window)
      }
      await hold()
    }
    const stored = await storedIn(first)
    // What the browser still holds may not have gone out yet, so its arrival isn't awaited.
    const arriving = [...sent].filter(([text]) => !stored.includes(text))
    for (const [text, place] of arriving) await expect.poll(() => saidBy(text)).toEqual([place])
    for (const text of unsent.keys()) expect(stored).toContain(text)
  }),
)
