/*
 * Checks what the web app shows and keeps when requests, sockets or sessions fail, and how it goes
 * on afterwards. The faults come from two sides: Playwright blocks requests or takes the browser
 * offline, while app.pull makes the practice service drop or silence its sockets or end sessions.
 * A test causes a fault, waits for what the page says or does about it, then lifts it or signs in
 * again. Whether messages have arrived is read from the practice service's own world, since some
 * must get there with no page showing their conversation.
 */
import { talkTo } from '@practice/workspace/testing'
import { stableId } from '@practice/workspace/world'
import { expect, it } from 'vitest'

import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
const pathOf = (url: string) => new URL(url).pathname

it('waits for a service that is away while the page opens, and goes on by itself', async () => {
  const page = await app.enter()
  // Playwright answers these calls itself, so they do not reach the service. The page's own
  // scripts lie outside the pattern and still load.
  await page.route('**/api/**', (route) => route.fulfill({ status: 503, body: 'Under repair' }))
  await page.goto('/settings/account')
  await page.getByRole('heading', { name: 'Waiting for Orvel' }).waitFor()
  // The address has to stay, as it is the page that opens once the service is back.
  expect(pathOf(page.url())).toBe('/settings/account')
  // No reload follows: the page has to ask again by itself.
  await page.unrouteAll()
  await page.getByRole('heading', { name: 'Account' }).waitFor()
})

it('goes back from a page that could not be fetched offline, and fetches it once it can', async () => {
  const page = await app.enter()
  const open = (name: string) => page.getByRole('link', { name }).first().click()
  await page.getByRole('heading', { name: 'What can I help with?' }).waitFor()
  await page.context().setOffline(true)
  await open('Schedules')
  await page.getByText('You are offline.').waitFor()
  // Home was shown before the connection went, so it has to open without one.
  await open('Home')
  await page.getByRole('heading', { name: 'What can I help with?' }).waitFor()
  await page.context().setOffline(false)
  await open('Schedules')
  await page.getByRole('heading', { name: 'Schedules' }).waitFor()
  // count() does not wait, so this looks at the page as it is once the heading has come.
  expect(await page.getByText('You are online again.').count()).toBe(0)
})

it('fetches what one lost request has left out, without a word to the browser', async () => {
  const page = await app.enter()
  await page.getByRole('heading', { name: 'What can I help with?' }).waitFor()
  // Nothing tells the page that it is offline, nor that it no longer is.
  await page.route(/\/assets\/(flows|inbox-connection)-.*js$/, (route) => route.abort())
  // The reload makes the page fetch its scripts again, and this time the two named in the route
  // fail while others get through.
  await page.reload()
  await page.getByRole('link', { name: 'Flows' }).click()
  await page.getByText("This couldn't be loaded.").waitFor()
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'launch' }).click()
  await page.getByRole('textbox', { name: 'Message the team or @orvel' }).waitFor()
  // A second visit while the script is still blocked has to end in the same message, not in a
  // blank or broken page.
  await page.getByRole('link', { name: 'Flows' }).click()
  await page.getByText("This couldn't be loaded.").waitFor()
  // Nothing is clicked after this, so the open page itself has to try again.
  await page.unrouteAll()
  await page.getByRole('heading', { name: 'Flows' }).waitFor()
  expect(await page.getByText("This couldn't be loaded.").count()).toBe(0)
  await page.getByRole('button', { name: /^Notifications, / }).waitFor()
})

it('shows in an open channel what has happened to it while the line was gone', async () => {
  const page = await app.enter('mina@northwind.example')
  // Yara changes the channel through the API, while the page belongs to Mina.
  const { signIn, call } = talkTo(app.practice)
  const yara = await signIn('yara@northwind.example')
  const channel = `/api/topics/${stableId('channel northwind design')}`
  // The sockets are cut and kept silent during the change, so the page cannot hear of it as it
  // happens. It learns of it only by asking again after the line is back, which is why the silence
  // is lifted last.
  const whileGone = async (change: () => Promise<unknown>) => {
    await app.pull('drop-sockets', { silent: true })
    await change()
    await app.pull('drop-sockets', { silent: false })
  }
  await page.goto(`/topics/${stableId('channel northwind design')}`)
  await page.getByRole('heading', { name: 'design' }).waitFor()
  await whileGone(() => call(channel, yara, { title: 'drawings' }, 'PUT'))
  await page.getByRole('heading', { name: 'drawings' }).waitFor()
  // The new list of members holds Yara alone, which shuts Mina out of the channel she has open.
  await whileGone(() => call(`${channel}/members`, yara, { users: [yara.userId] }, 'PUT'))
  await page.getByText("You don't have access to this conversation").waitFor()
  expect(pathOf(page.url())).toBe(`/topics/${stableId('channel northwind design')}`)
})

it('sends what was written over a dead line once it lives again, in its order, also after the page has closed', async () => {
  const page = await app.enter()
  await page.goto(`/p/${stableId('project storefront')}/new`)
  const write = async (text: string) => {
    // The label of the field changes with the state of the conversation and the connection, so the
    // pattern takes all three.
    const field = page.getByRole('textbox', { name: /What should we do|Type your message|Reconnecting/ })
    await field.fill(text)
    await field.press('Enter')
    // The text has to show in the conversation even though the line is dead; only then is it
    // certain that the page has taken it.
    await page.getByRole('main').getByText(text, { exact: true }).first().waitFor()
  }
  await app.pull('silence-sockets')
  await write('First')
  // The page has to leave /new without a word over the socket. The last part of the new address is
  // the key of the conversation's messages in the world.
  await page.waitForURL((url) => !url.pathname.endsWith('/new'))
  const path = pathOf(page.url())
  await write('Then')
  // This closes the app, so what is still unsent has to be kept by the browser and not just in the
  // page's memory.
  await page.goto('about:blank')
  await app.pull('silence-sockets', { silent: false })
  await page.goto(path)
  // The array is fetched once and read again at each poll, so this relies on the world adding to
  // it and not putting another in its place.
  const messages = app.practice.world.messages.get(path.split('/').at(-1)!)!
  const asked = () => messages.filter(({ role }) => role === 'user').map(({ content }) => content)
  // Comparing the whole list covers the order, and also that nothing was sent twice.
  await expect.poll(asked).toEqual(['First', 'Then'])

  // Nobody has to open the conversation again for that.
  await app.pull('silence-sockets')
  await write('Last')
  await page.goto('about:blank')
  await app.pull('silence-sockets', { silent: false })
  await page.goto('/')
  await expect.poll(asked).toEqual(['First', 'Then', 'Last'])
})

it.each([
  ['channel', `/topics/${stableId('channel northwind launch')}`],
  ['direct message', `/dms/${stableId('dm northwind yara jonas')}`],
])('sends what was written in a %s over a dead line, though nobody opens it again', async (_kind, path) => {
  const page = await app.enter()
  await page.goto(path)
  const field = page.getByRole('textbox', { name: /^(Message|Reconnecting)/ })
  const messages = app.practice.world.messages.get(path.split('/').at(-1)!)!
  const copiesOf = (text: string) => messages.filter(({ content }) => content === text).length
  // This first message shows that the conversation is connected before the line goes silent. Enter
  // is pressed anew at each poll, so the check asks for more than none and not for exactly one.
  await field.fill('Can you hear me?')
  // Nothing is taken before the conversation is known.
  await expect.poll(() => field.press('Enter').then(() => copiesOf('Can you hear me?'))).toBeGreaterThan(0)
  await app.pull('silence-sockets')
  await field.fill('And now?')
  await field.press('Enter')
  // The attribute tells a message in the list from text that still stands in the field.
  await page.locator('[data-message-id]', { hasText: 'And now?' }).waitFor()
  await page.goto('about:blank')
  await app.pull('silence-sockets', { silent: false })
  // This page shows neither conversation, so sending must not depend on opening one.
  await page.goto('/settings/account')
  await expect.poll(() => copiesOf('And now?')).toBe(1)
})

it('brings people back to where they were when the service ended their session', async () => {
  // enter() is called without an address, and the test relies on it signing in this first account.
  const [account] = app.practice.sampleAccounts
  const page = await app.enter()
  await page.goto('/settings/notifications')
  await page.getByRole('heading', { name: 'Notifications' }).waitFor()
  // An open page would hear of it too, and go to the sign-in by itself.
  await page.goto('about:blank')
  await app.pull('end-sessions', { email: account!.email })
  await page.goto('/settings/notifications')
  await page.getByText('Your session has ended. Sign in again to go on.').waitFor()
  // The address is already filled in, so the sign-in goes on with Continue and then the password.
  await expect.poll(() => page.getByLabel('Email').inputValue()).toBe(account!.email)
  await page.getByRole('button', { name: 'Continue', exact: true }).click()
  await page.getByLabel('Password', { exact: true }).fill(account!.password)
  await page.getByRole('button', { name: 'Sign in' }).click()
  // The way back leads to the page that was asked for, now with the company in its query.
  await page.waitForURL('**/settings/notifications?company=*')
  await page.getByRole('heading', { name: 'Notifications' }).waitFor()
})
