/** Calls as people have them: somebody rings, somebody answers, and both see, hear and react. */
import { stableId } from '@practice/workspace/world'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
const conversation = `/dms/${stableId('dm northwind yara mina')}`

/** The call window that opens next. */
const nextCall = (page: Page) => page.waitForEvent('popup')

const tileOf = (call: Page, name: string) => call.locator('.jam-tile', { hasText: name })

it('rings for the other, who answers, sees and reacts until the call ends for both', async () => {
  const yara = await app.enter()
  const mina = await app.enter('mina@northwind.example')
  await yara.goto(conversation)
  const [yaraCall, minaCall] = await Promise.all([
    nextCall(yara),
    nextCall(mina),
    yara.getByRole('button', { name: 'Start jam' }).click(),
  ])
  await minaCall.getByText('Yara Olsen is starting a jam').waitFor()
  await minaCall.getByRole('button', { name: 'Accept' }).click()

  await tileOf(yaraCall, 'Mina Kovacs').waitFor()
  await minaCall.getByRole('button', { name: 'Off', exact: true }).click()
  const picture = tileOf(yaraCall, 'Mina Kovacs').locator('video')
  await expect.poll(() => picture.evaluate((video: HTMLVideoElement) => video.videoWidth)).toBeGreaterThan(0)
  await yara.getByRole('button', { name: 'In jam' }).waitFor()

  await yaraCall.getByRole('button', { name: 'Send a reaction' }).click()
  await yaraCall.getByRole('button', { name: '💖' }).click()
  await minaCall.getByLabel('Yara Olsen reacted with 💖').waitFor()

  const bothClose = [yaraCall, minaCall].map((call) => call.waitForEvent('close'))
  await yaraCall.getByRole('button', { name: 'End call for everyone' }).click()
  await yaraCall.getByRole('alertdialog').getByRole('button', { name: 'End call' }).click()
  await Promise.all(bothClose)
  await mina.goto(conversation)
  await mina.getByRole('button', { name: 'Start jam' }).waitFor()
})

it('leaves those silent who mute themselves while their camera starts', async () => {
  const page = await app.enter()
  await page.addInitScript(() => {
    const { mediaDevices } = navigator
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    const isAllowed = new Promise((resolve) => addEventListener('camera allowed', resolve))
    mediaDevices.getUserMedia = async (wanted) => {
      if (wanted?.video) await isAllowed
      return open(wanted)
    }
  })
  await page.goto(`/jam${conversation}`)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Mic')
  await press('Muted')
  await press('Off')
  await press('Mic')
  await page.getByRole('button', { name: 'Muted' }).waitFor()
  await page.evaluate(() => dispatchEvent(new Event('camera allowed')))
  await press('Camera')
  await page.getByRole('button', { name: 'Off', exact: true }).waitFor()
  expect(await page.getByRole('button', { name: 'Muted' }).isVisible()).toBe(true)
})
