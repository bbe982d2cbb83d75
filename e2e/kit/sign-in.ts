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

/** Brings Yara into Northwind in the desktop application: its user signs in in a browser and comes back by a link. */
export async function enterDesktop({ page, look, startAgain, practice }: Desktop): Promise<void> {
  await page.getByRole('button', { name: 'Continue in browser' }).click()
  const opened = await vi.waitUntil(async () => (await look()).openedUrls[0], PATIENCE_MS)
  const { state, challenge } = Object.fromEntries(new URL(opened).searchParams)
  const { signIn, call } = talkTo(practice)
  const yara = await signIn(practice.sampleAccounts[0]!.email)
  const { body } = await call('/api/auth/desktop/code', yara, { challenge })
  await startAgain(`orvel://auth?${new URLSearchParams({ code: body.code, state: state! })}`)
  await page.getByRole('button', { name: 'Northwind' }).click()
  await page.getByTitle('Storefront').waitFor()
}
