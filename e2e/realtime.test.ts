/*
 * Watches the sockets and requests of the web app, to check what it subscribes to when it connects
 * and how often it reads its lists. A socket for a workspace is known by the company_id in its
 * address. The tests begin to listen before the step that opens a connection, since Playwright
 * tells of an event only to those already waiting for it.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/** The next socket for a workspace: the types of what it says until it has told whether somebody looks at the page. */
async function nextConnection(page: Page): Promise<string[]> {
  const socket = await page.waitForEvent('websocket', (opened) => opened.url().includes('company_id='))
  const sent: string[] = []
  socket.on('framesent', ({ payload }) => {
    const frame = JSON.parse(String(payload)) as { type: string; channel?: string }
    // A frame with a channel becomes "subscribe company"; one without becomes its type alone.
    sent.push([frame.type, frame.channel].filter(Boolean).join(' '))
  })
  // The attention frame marks the end of the opening exchange, so the list is complete enough to
  // compare once it has been sent.
  await socket.waitForEvent('framesent', ({ payload }) => String(payload).includes('"attention"'))
  return sent
}

it('connects for the chosen workspace, and anew with all subscriptions when the connection breaks', async () => {
  const page = await app.newPage()
  const [account] = app.practice.sampleAccounts
  await page.goto('/login')
  await signIn(page, account!)
  const first = nextConnection(page)
  await page.getByRole('button', { name: 'Northwind' }).click()
  expect(await first).toContain('subscribe company')

  const second = nextConnection(page)
  // A new socket starts without subscriptions, so the page has to ask for them again.
  await app.pull('drop-sockets')
  expect(await second).toContain('subscribe company')
})

it('reads the workspace once, also when it is connected before the code of its lists has come', async () => {
  // The stored state signs the new page in, while its scripts are still to be loaded; the route
  // below needs that.
  const page = await app.newPage(await (await app.enter()).context().storageState())
  const confirms =
    (channel: string) =>
    ({ payload }: { payload: string | Buffer }) => {
      const frame = JSON.parse(String(payload)) as { type: string; channel?: string }
      return frame.type === 'subscribed' && frame.channel === channel
    }
  const connected = page.waitForEvent('websocket', (opened) => opened.url().includes('company_id='))
  const hearsWorkspace = connected.then((socket) => socket.waitForEvent('framereceived', confirms('company')))
  // The script is held back until the service has confirmed the subscription, which forces the
  // order that the test is about.
  await page.route('**/assets/layout-*.js', async (route) => {
    await hearsWorkspace
    await route.continue()
  })
  // Counting starts before the first load and goes on past the opening of a channel, so a second
  // reading at either point would show.
  let timesListed = 0
  page.on('request', (request) => {
    if (request.url().endsWith('/api/topics')) timesListed++
  })

  await page.goto('/')
  const channel = page.getByTitle('launch', { exact: true })
  await channel.waitFor()
  const hearsChannel = (await connected).waitForEvent('framereceived', confirms('chat'))
  await channel.click()
  await hearsChannel
  await page.getByRole('heading', { name: 'launch' }).waitFor()
  expect(timesListed).toBe(1)
})
