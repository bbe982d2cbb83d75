/** Decisions about what agents ask, in the windows of two people. */
import { expect, it } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

it('shows a decision to everybody at once, and lets the keyboard go on', async () => {
  const [yara, mina] = [await app.enter(), await app.enter('mina@northwind.example')]
  for (const page of [yara, mina]) {
    await page.getByTitle('Storefront').click()
    await page.getByText('Paused until you decide').waitFor()
  }
  await yara.getByRole('button', { name: 'Approve' }).press('Enter')
  for (const page of [yara, mina]) {
    await page.getByText('the preview of').waitFor()
    expect(await page.getByText('Paused until you decide').count()).toBe(0)
  }
  await yara.keyboard.type('Close the old issues')
  await yara.keyboard.press('Enter')
  await mina.getByText('3 actions need approval').waitFor()
  await mina.getByRole('button', { name: 'Approve all' }).click()
  for (const page of [yara, mina]) await page.getByText('each with a word of thanks').waitFor()
})

it('leaves a card where it is while the tool that was allowed runs', async () => {
  const page = await app.enter()
  await page.getByTitle('Weekly numbers').click()
  await page.getByRole('textbox', { name: 'Type your message' }).fill('Publish the preview')
  await page.keyboard.press('Enter')
  const place = async () => {
    const { x, y, width } = (await page.getByText('Publish the branch checkout-speed').last().boundingBox())!
    return [x, y, width].map(Math.round)
  }
  const approve = page.getByRole('button', { name: 'Approve', exact: true })
  await approve.hover()
  const before = await place()
  let answer = () => {}
  const isAnswered = new Promise<void>((resolve) => (answer = resolve))
  await page.route('**/approve', async (route) => {
    await isAnswered
    await route.continue()
  })
  await approve.click()
  await page.getByText('Running tool…').waitFor()
  expect(await place()).toEqual(before)
  answer()
  await page.getByText('the preview of').waitFor()
})

it('connects an app that an agent suggests, and lets the agent go on by itself', async () => {
  const page = await app.enter()
  await page.getByTitle('Hiring').click()
  await page.getByRole('textbox', { name: 'Type your message' }).fill('Connect the issue tracker')
  await page.keyboard.press('Enter')
  const signIn = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Connect Linear' }).click()
  await (await signIn).getByRole('link', { name: 'Allow', exact: true }).click()
  await page.getByText('I look through the open issues').waitFor()
  expect(await page.getByText('Paused until you').count()).toBe(0)
})
