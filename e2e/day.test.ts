/** The main road of a day at work: a task for an agent, its pull request, a restart, and the sign-out. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startPracticeWorkspace, type PracticeWorkspace } from '@practice/workspace/server'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startDesktop, type Desktop } from './kit/desktop'
import { enterDesktop } from './kit/sign-in'

/**
 * Takes the desktop application through a working day against one practice workspace. Both tests
 * use the same signed-in desktop, and the second ends by signing out, so it has to come last.
 * `home` is a temporary directory that outlives the restart in between, which is how the
 * application can find its draft and its look again.
 */
const home = mkdtempSync(join(tmpdir(), 'orvel-day-'))
let practice: PracticeWorkspace
let desktop: Desktop
// The workspace has to stand first, since the desktop is started against it.
beforeAll(async () => {
  practice = await startPracticeWorkspace({ agentPace: 0 })
  desktop = await startDesktop({ practice, home })
  await enterDesktop(desktop)
})
// Runs even if the start has failed halfway, hence the question marks. The directory goes last,
// when nothing is using it any more.
afterAll(async () => {
  await desktop?.stop()
  await practice?.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
})

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const box = (page: Page, name: string) => page.getByRole('textbox', { name })

it('has an agent work in a repository, commits that and opens a pull request', async () => {
  const { page } = desktop
  // The local agent starts on its own time; "Local" is chosen only after the log has reported it
  // ready.
  await expect.poll(desktop.readLog).toMatch(/\[local-agent:.+ready/)
  await page.getByTitle('Storefront').first().click()
  await button(page, 'New thread').click()
  await box(page, 'What should we do?').waitFor()
  await button(page, 'More actions').click()
  await page.getByRole('menuitemradio', { name: 'Local' }).click()
  // The keys go to whatever has the focus, so typing waits until the choice in the menu has given
  // it back to the field.
  await box(page, 'What should we do?').and(page.locator(':focus')).waitFor()
  await page.keyboard.type('Write “Hello” to docs/hello.md')
  await page.keyboard.press('Enter')

  await button(page, 'Commit').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('docs/hello.md').waitFor()
  await box(page, 'Commit message').and(page.locator(':focus')).waitFor()
  await page.keyboard.type('Say hello')
  // Shows that the typed text was there before "Generate" replaces it.
  expect(await box(page, 'Commit message').inputValue()).toBe('Say hello')
  await button(page, 'Generate').click()
  await expect.poll(() => box(page, 'Commit message').inputValue()).toBe('Change hello')
  await dialog.getByRole('button', { name: 'Commit', exact: true }).click()

  await button(page, 'Create PR').click()
  await dialog.getByText('1 file changed · 1 commit ahead').waitFor()
  // The title is taken over from the commit message, here the generated one.
  await expect.poll(() => box(page, 'Title').inputValue()).toBe('Change hello')
  await dialog.getByRole('button', { name: 'Create PR' }).click()
  await page.getByRole('heading', { name: 'Change hello' }).waitFor()
})

it('finds a draft and the chosen look again after a restart, until the user signs out', async () => {
  // Both helpers look up desktop.page at each call, because the restart puts another desktop into
  // the variable.
  const showsChoice = () => desktop.page.locator('html.dark[data-color-theme="creative-spark"]').waitFor()
  const openSettings = () => desktop.page.getByRole('link', { name: 'Settings', exact: true }).click()
  await desktop.page.getByTitle('Mina Kovacs').first().click()
  await box(desktop.page, 'Message Mina Kovacs').fill('Tuesday is fine')
  await openSettings()
  await desktop.page.getByRole('link', { name: 'Appearance' }).click()
  await desktop.page.getByText('Dark', { exact: true }).click()
  await desktop.page.getByText('Creative Spark').click()
  await showsChoice()

  // Only the application restarts. The workspace runs on, and the same `home` is handed over
  // again.
  await desktop.stop()
  desktop = await startDesktop({ practice, home })
  await desktop.page.getByTitle('Mina Kovacs').first().click()
  // Polled, as the draft may be filled in a little after the field appears.
  await expect.poll(() => box(desktop.page, 'Message Mina Kovacs').innerText()).toBe('Tuesday is fine')
  await showsChoice()
  await openSettings()
  await button(desktop.page, 'Sign out').click()
  await button(desktop.page, 'Continue in browser').waitFor()
})
