/*
 * Follows news from the practice workspace to the person it concerns, in the web app's
 * notifications and in the system's notifications and badge on the desktop. Each test starts an
 * application of its own and stops it at the end, because both begin from three waiting items and
 * change what is counted. mentionYara plays the other side: it writes into the running world and
 * announces the message, so the application under test has to learn of it without a reload.
 */
import { addMessage } from '@practice/workspace/talks/conversations'
import { inboxes } from '@practice/workspace/talks/inboxes'
import { notifyOfMessage } from '@practice/workspace/talks/news'
import { accountByEmail } from '@practice/workspace/people/people'
import type { PracticeWorkspace } from '@practice/workspace/server'
import { expect, it, onTestFinished } from 'vitest'

import { startDesktop } from './kit/desktop'
import { enterDesktop } from './kit/sign-in'
import { startWebApp } from './kit/web-app'

/** Mina mentions Yara in the channel #launch. */
function mentionYara({ world }: PracticeWorkspace, words: string): void {
  const [yara, mina] = ['yara', 'mina'].map((name) => accountByEmail(world, `${name}@northwind.example`)!)
  const launch = [...world.conversations.values()].find(({ title }) => title === 'launch')!
  // The mention is stored as a marker with the account's id. The web list shows it as a name with
  // an @, while the system notification leaves it out.
  const content = `<<user:${yara!.id}>> ${words}`
  const message = { role: 'user', content, sender_user_id: mina!.id, sender_name: mina!.name } as const
  notifyOfMessage(world, launch, addMessage(world, launch, message))
}

it('shows what needs the user, lets them settle it in place, and tells at once what comes in', async () => {
  const app = await startWebApp()
  onTestFinished(() => app.stop())
  const page = await app.enter()
  await page.getByRole('button', { name: 'Notifications, 3 need you' }).click()
  const needs = page.getByRole('region', { name: 'Needs you' })
  const publishing = needs.getByRole('listitem').filter({ hasText: 'Run Create deployment in Vercel?' })
  await publishing.getByRole('button', { name: 'Approve' }).click()
  const updates = page.getByRole('region', { name: 'Updates' })
  await updates.getByText('Approved · Faster checkout page').waitFor()
  await page.keyboard.press('Escape')
  // The approval has to lower the count from 3 to 2 without the page being loaded again.
  await page.getByRole('button', { name: 'Notifications, 2 need you' }).waitFor()

  mentionYara(app.practice, 'Is the size chart right?')
  await page.getByRole('button', { name: 'launch Mina Kovacs: @Yara Olsen Is the size chart right?' }).click()
  await page.getByRole('main').getByText('Is the size chart right?').first().waitFor()
  expect(page.url()).toMatch(/\/topics\/[^/]+\?messageId=/)
})

it('notifies by the system while no window shows, and counts what is unread', async () => {
  const desktop = await startDesktop()
  onTestFinished(() => desktop.stop())
  const { page, act, look, practice } = desktop
  await enterDesktop(desktop)
  await page.getByRole('button', { name: 'Notifications, 3 need you' }).waitFor()
  await expect.poll(desktop.readLog).toContain('[novu-background] socket connected')
  // The badge serves as the base for the comparisons below, so it is read only once the socket is
  // connected and the first count has come in.
  await expect.poll(async () => (await look()).badge).toBeGreaterThan(0)
  const { badge, windows } = await look()

  await act({ do: 'close window', id: windows[0]!.id })
  // Its service says goodbye, and refuses whoever comes back too soon.
  inboxes(practice.world).restart(3)
  mentionYara(practice, 'Are you still there?')
  await expect
    .poll(async () => (await look()).notifications)
    .toEqual([{ title: 'Northwind', body: 'launch\nAre you still there?', isOpen: true }])
  // One mention raises the badge by exactly one, even though the connection was broken just before
  // it.
  await expect.poll(async () => (await look()).badge).toBe(badge + 1)

  await act({ do: 'click notification', index: 0 })
  await page.waitForURL(/#\/topics\/[^/]+\?messageId=/)
  await expect.poll(async () => (await look()).windows[0]).toMatchObject({ isVisible: true })
  // Opening the message from the notification counts as reading it, so the badge falls back to its
  // base.
  await expect.poll(async () => (await look()).badge).toBe(badge)
})
