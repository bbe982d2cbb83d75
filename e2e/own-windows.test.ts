/** Two people in one browser, in two workspaces and several windows: each act is done by the person whose window it is. */
import { stableId } from '@practice/workspace/world'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/**
 * The order of the sample accounts matters: the names expected below are written out.
 */
const [yara, mina] = app.practice.sampleAccounts
const conversation = `/dms/${stableId('dm northwind yara mina')}`
/**
 * This link also serves as the sign that a window has loaded with somebody signed in.
 */
const settingsIn = (page: Page) => page.getByRole('link', { name: 'Settings', exact: true })
/**
 * Only the path is compared, so a query such as ?company= makes no difference.
 */
const isAt = (path: string) => (url: URL) => url.pathname === path

async function enter(page: Page, account: typeof yara, workspace: string): Promise<Page> {
  // Mina comes to a browser in which Yara is already signed in, so the sign-in is opened to add an
  // account.
  await page.goto('/login?mode=add-account')
  await signIn(page, account!)
  await page.getByRole('button', { name: workspace }).click()
  await page.waitForURL(isAt('/'))
  await settingsIn(page).waitFor()
  return page
}

/** Yara's window, and Mina's beside it. */
async function openWindows(): Promise<{ own: Page; other: Page }> {
  const own = await enter(await app.newPage(), yara, 'Northwind')
  // Mina's page comes from Yara's context, so the two share cookies and localStorage. In a context
  // of its own it could not get mixed up with hers, and the tests would show nothing.
  return { own, other: await enter(await own.context().newPage(), mina, 'Harbor Supply') }
}

/**
 * Who works in a window, and where, as the service hears it: by what the window asks when it is looked at again.
 * What it asks for its list of accounts goes out in the name of each, and for no workspace.
 */
async function placeOf(page: Page): Promise<string> {
  // The wait has to begin before the event below, which may set off the request at once.
  const asked = page.waitForRequest(
    (request) => request.url().endsWith('/auth/me') && 'x-orvel-company-id' in request.headers(),
  )
  // The network does not change; the event alone makes the page ask the service again.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  const headers = await (await asked).allHeaders()
  const { authorization = '', 'x-orvel-company-id': company } = headers
  // The token of the caught request is used outside the browser, so the answer tells whose it is,
  // whatever the page shows.
  const ask = (path: string) =>
    fetch(`${app.practice.url}/api/auth/${path}`, { headers: { authorization } }).then((answer) =>
      answer.json(),
    )
  const [{ user }, workspaces] = await Promise.all([ask('me'), ask('orgs')])
  // The company is looked up among the person's own workspaces. If they do not belong to it, the
  // result ends in "in undefined" and matches no expectation.
  const shown = workspaces.find(({ company_id }: { company_id: string }) => company_id === company)
  return `${user.name} in ${shown?.company.name}`
}

/** Each window, with all that begins in it: another load, a window that a link opens, and a call. */
async function beginnings(page: Page): Promise<string[]> {
  // Four places are gathered: the window as it is, after a reload, and in two windows opened from
  // it. The callers make a set of them, so a single stray one adds a second entry and fails the
  // test.
  const places = [await placeOf(page)]
  await page.reload()
  await settingsIn(page).waitFor()
  places.push(await placeOf(page))
  // Both ways open a new window from the link: a click with Control, or Command on a Mac, and one
  // with the middle button.
  for (const way of [{ modifiers: ['ControlOrMeta' as const] }, { button: 'middle' as const }]) {
    const opening = page.context().waitForEvent('page')
    await settingsIn(page).click(way)
    const opened = await opening
    await settingsIn(opened).waitFor()
    places.push(await placeOf(opened))
    await opened.close()
  }
  return places
}

it('keeps windows in their own account and workspace, whatever begins in them', async () => {
  const { own, other } = await openWindows()
  expect(new Set(await beginnings(own))).toEqual(new Set(['Yara Olsen in Northwind']))
  expect(new Set(await beginnings(other))).toEqual(new Set(['Mina Kovacs in Harbor Supply']))

  await own.goto(conversation)
  // Mina's window is the last one looked at when Yara starts her call, so a call that went by the
  // latest window would begin as Mina's.
  await other.bringToFront()
  const opening = own.waitForEvent('popup')
  await own.getByRole('button', { name: 'Start jam' }).click()
  const call = await opening
  await call.locator('.jam-tile', { hasText: 'Yara Olsen' }).waitFor()
  await call.reload()
  await call.locator('.jam-tile', { hasText: 'Yara Olsen' }).waitFor()

  // Her session ends while she writes.
  const composer = own.getByRole('textbox').last()
  await composer.click()
  await own.keyboard.type('Half a sentence')
  // The call window has to close by itself when the session ends. The wait is set up first, as
  // that may happen before the later steps are through.
  const closing = call.waitForEvent('close')
  await app.pull('end-sessions', { email: yara!.email })
  await own.evaluate(() => dispatchEvent(new Event('online')))
  await own.getByText('Your session has ended. Sign in again to go on.').waitFor()
  // These keys come after the session has ended. They must neither send the message nor get into
  // the draft, which is later expected to be exactly "Half a sentence".
  await own.keyboard.type(', and more')
  await own.keyboard.press('Enter')
  await closing
  // After a reload the sign-in can no longer know the address from the page's memory.
  await own.reload()
  expect(await own.getByLabel('Email').inputValue()).toBe(yara!.email)
  expect(await placeOf(other)).toBe('Mina Kovacs in Harbor Supply')

  await signIn(own, yara!)
  await own.waitForURL(isAt(conversation))
  await composer.getByText('Half a sentence', { exact: true }).waitFor()
  expect(await placeOf(own)).toBe('Yara Olsen in Northwind')

  // Somebody else goes on at the same page, which is none of the workspace in which they were last.
  await app.pull('end-sessions', { email: yara!.email })
  await own.evaluate(() => dispatchEvent(new Event('online')))
  await own.getByRole('button', { name: 'Go on as Mina Kovacs' }).click()
  await own.waitForURL(isAt(conversation))
  await composer.waitFor()
  // Mina takes over the conversation that was open, so she is in Northwind here while her other
  // window stays in Harbor Supply.
  expect(await placeOf(own)).toBe('Mina Kovacs in Northwind')
})

/** All that the pages have stored in this browser; of databases the keys. */
const storedTexts = (page: Page) =>
  page.evaluate(async () => {
    // IndexedDB answers by events; this turns one request into a promise.
    const answered = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve) => request.addEventListener('success', () => resolve(request.result)))
    // Keys and values both end up in the list, so a name hidden in a key is found as well.
    const texts = [localStorage, sessionStorage].flatMap((storage) => Object.entries(storage).flat())
    for (const { name } of await indexedDB.databases()) {
      const database = await answered(indexedDB.open(name!))
      for (const store of database.objectStoreNames)
        texts.push(
          JSON.stringify(await answered(database.transaction(store).objectStore(store).getAllKeys())),
        )
      // A connection left open would hold up the app if it deleted or upgraded this database.
      database.close()
    }
    return texts.join('\n')
  })

it('leaves nothing of somebody who signs out, and gives their other windows to nobody', async () => {
  const { own, other } = await openWindows()
  await own.bringToFront()
  const write = async (page: Page, text: string) => {
    await page.getByRole('textbox').last().click()
    await page.keyboard.type(text)
  }
  // Yara leaves traces of several kinds: a draft here, and in a second window another draft and an
  // attached file.
  await write(own, 'A secret for an agent')
  const second = await own.context().newPage()
  await second.goto(conversation)
  await write(second, 'A secret for Mina')
  await second
    .locator('input[type=file]')
    .first()
    .setInputFiles({ name: 'secret.txt', mimeType: 'text/plain', buffer: Buffer.from('secret') })
  await second.getByText('secret.txt').waitFor()
  // The id is read before the sign-out, which has to remove it from this list too.
  const userId = await own.evaluate(() => {
    const known = JSON.parse(localStorage.getItem('orvel_known_accounts') ?? '[]')
    return known.find(({ email }: { email: string }) => email.startsWith('yara')).userId as string
  })
  // This shows that the search does find the id while she is signed in; without it, finding
  // nothing later would prove little.
  expect(await storedTexts(own)).toContain(userId)

  await own.goto('/logout')
  await own.waitForURL(isAt('/'))
  await settingsIn(own).waitFor()
  // The window that signed out goes on with the account that is left.
  expect(await placeOf(own)).toBe('Mina Kovacs in Harbor Supply')
  await second.waitForURL(isAt('/login'))
  // Both windows are searched because each has a sessionStorage of its own. The checks poll, as
  // the clearing may take a moment in either.
  for (const page of [own, second]) {
    await expect.poll(() => storedTexts(page)).not.toMatch(/secret|yara/i)
    await expect.poll(() => storedTexts(page)).not.toContain(userId)
  }
  // The second window waits at the sign-in until somebody chooses to go on in it.
  await second.getByRole('button', { name: 'Go on as Mina Kovacs' }).click()
  await settingsIn(second).waitFor()
  expect(await placeOf(other)).toBe('Mina Kovacs in Harbor Supply')
})
