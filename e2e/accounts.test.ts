/*
 * Checks that several windows of one browser share a single token renewal when their account
 * expires. One page signs in, three more open in the same context, and each round expires the
 * tokens and wakes all four together. The practice server's record of calls shows how often a
 * refresh was asked for.
 */
import { talkTo } from '@practice/workspace/testing'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

async function countRefreshes(): Promise<number> {
  const { body: calls } = await talkTo(app.practice).call('/practice/calls')
  return calls.filter(({ path }: { path: string }) => path === '/auth/refresh').length
}

/** Another window of the same browser, in a process of its own. */
async function openWindow(page: Page): Promise<Page> {
  // Listening starts before the window opens, or its event could be missed.
  const [opened] = await Promise.all([
    page.context().waitForEvent('page'),
    page.evaluate(() => void window.open('/', '_blank', 'noopener')),
  ])
  await opened.getByRole('main').waitFor()
  return opened
}

it('renews an expired account once for all windows, and keeps it signed in', async () => {
  const page = await app.newPage()
  const [account] = app.practice.sampleAccounts
  await page.goto('/login')
  await signIn(page, account!)
  await page.getByRole('button', { name: 'Northwind' }).click()
  await page.waitForURL((url) => url.pathname === '/')
  const windows = [page, await openWindow(page), await openWindow(page), await openWindow(page)]

  for (const round of [1, 2, 3, 4, 5]) {
    await app.pull('expire-tokens', { email: account!.email })
    // The waits are set up before the windows are woken, so that a quick answer still counts.
    const checked = windows.map((window) =>
      window.waitForResponse((answer) => answer.url().endsWith('/auth/me') && answer.ok()),
    )
    await Promise.all(windows.map((window) => window.evaluate(() => dispatchEvent(new Event('online')))))
    await Promise.all(checked)
    // The count runs across rounds: after the third it must be 3, not 12.
    expect(await countRefreshes()).toBe(round)
  }
})
