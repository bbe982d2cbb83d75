import { talkTo } from '@practice/workspace/testing'
import type { Page } from 'playwright-core'
import { vi } from 'vitest'

import type { Desktop } from './desktop'
import { PATIENCE_MS } from './patience'

/** Signs in with a password on the sign-in page that shows. */
export async function signIn(page: Page, { email, password }: { email: string; password: string }) {
  await page.getByLabel('Email').fill(email)
  await page.getByRole('button', { name: 'Continue', exact: true }).click()
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Sign in' }).click()
}

/** In the desktop application: its user signs in in a browser and comes back by a link. */
export async function signInOnDesktop(
  { page, look, startAgain, practice }: Desktop,
  { email }: { email: string },
): Promise<void> {
  const before = (await look()).openedUrls.length
  await page.getByRole('button', { name: 'Continue in browser' }).click()
  const opened = await vi.waitUntil(async () => (await look()).openedUrls[before], PATIENCE_MS)
  const { state, challenge } = Object.fromEntries(new URL(opened).searchParams)
  const { signIn, call } = talkTo(practice)
  const { body } = await call('/api/auth/desktop/code', await signIn(email), { challenge })
  await startAgain(`orvel://auth?${new URLSearchParams({ code: body.code, state: state! })}`)
}

/** Into Northwind, as Yara unless somebody else is named. */
export async function enterDesktop(
  desktop: Desktop,
  account = desktop.practice.sampleAccounts[0]!,
): Promise<void> {
  const { page } = desktop
  await signInOnDesktop(desktop, account)
  await page.getByRole('button', { name: 'Northwind' }).click()
  await page.getByTitle('Storefront').waitFor()
}
