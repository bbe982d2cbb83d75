/** Calls as people have them: somebody rings, somebody answers, and both see, hear and react. */
import { stableId } from '@practice/workspace/world'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { openCall } from './kit/guest-links'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
/**
 * The id is derived from the same words as in the practice data, so it can be written down here
 * without asking the server.
 */
const conversation = `/dms/${stableId('dm northwind yara mina')}`

/** The call window that opens next. */
const nextCall = (page: Page) => page.waitForEvent('popup')

const tileOf = (call: Page, name: string) => call.locator('.jam-tile', { hasText: name })

it('rings for the other, who answers, sees and reacts until the call ends for both', async () => {
  const yara = await app.enter()
  const mina = await app.enter('mina@northwind.example')
  await yara.goto(conversation)
  // Both waits are set up before the click, or a fast window could open unseen. Mina's window
  // opens without any action of hers: that is the ringing.
  const [yaraCall, minaCall] = await Promise.all([
    nextCall(yara),
    nextCall(mina),
    yara.getByRole('button', { name: 'Start jam' }).click(),
  ])
  await minaCall.getByText('Yara Olsen is starting a jam').waitFor()
  await minaCall.getByRole('button', { name: 'Accept' }).click()

  await tileOf(yaraCall, 'Mina Kovacs').waitFor()
  // The button is named after the present state, so pressing 'Off' turns Mina's camera on. Without
  // `exact`, longer names containing those letters would match as well.
  await minaCall.getByRole('button', { name: 'Off', exact: true }).click()
  const picture = tileOf(yaraCall, 'Mina Kovacs').locator('video')
  // The width of a video stays 0 until picture data has arrived, so a positive one shows that
  // Mina's camera reaches Yara, not merely that the element exists.
  await expect.poll(() => picture.evaluate((video: HTMLVideoElement) => video.videoWidth)).toBeGreaterThan(0)
  await yara.getByRole('button', { name: 'In jam' }).waitFor()

  await yaraCall.getByRole('button', { name: 'Pop out' }).click()
  // The small window is reached through the page that opened it. While it or its video is missing
  // the answer is 0, and the poll goes on.
  const smallPicture = () =>
    yaraCall.evaluate(() => {
      const small = window.documentPictureInPicture?.window
      return small?.document.querySelector('video')?.videoWidth ?? 0
    })
  await expect.poll(smallPicture).toBeGreaterThan(0)
  await yaraCall.getByRole('button', { name: 'Return to the full view' }).click()
  await tileOf(yaraCall, 'Mina Kovacs').waitFor()

  await yaraCall.getByRole('button', { name: 'Send a reaction' }).click()
  // It is there for a moment only.
  const isSeen = minaCall.getByLabel('Yara Olsen reacted with 💖').waitFor()
  await Promise.all([isSeen, yaraCall.getByRole('button', { name: '💖' }).click()])

  // Set up before the call is ended, since either window may close before the next line runs.
  const bothClose = [yaraCall, minaCall].map((call) => call.waitForEvent('close'))
  await yaraCall.getByRole('button', { name: 'End call for everyone' }).click()
  await yaraCall.getByRole('alertdialog').getByRole('button', { name: 'End call' }).click()
  await Promise.all(bothClose)
  await mina.goto(conversation)
  await mina.getByRole('button', { name: 'Start jam' }).waitFor()
})

/** Keeps what the browser opens, and whoever wants something opened waiting until they are let in. */
const watchDevices = (page: Page) =>
  page.addInitScript(() => {
    const { mediaDevices } = navigator
    // Bound, because the browser's method throws when it is called without its object.
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    const isAllowed = new Promise((resolve) => addEventListener('devices allowed', resolve))
    const tracks: MediaStreamTrack[] = []
    mediaDevices.getUserMedia = async (wanted) => {
      // Holds requests back under `/jam/` alone. Once the event has come, the promise stays
      // resolved and later requests pass at once. The guest test never sends the event, so it
      // counts on its link lying elsewhere.
      if (location.pathname.startsWith('/jam/')) await isAllowed
      const stream = await open(wanted)
      tracks.push(...stream.getTracks())
      return stream
    }
    // Exposes the array itself, so tracks added later can be seen from the test.
    Object.assign(window, { tracks })
  })

/**
 * Stopped tracks remain in the list as 'ended'. Filtering by state gives what is in use now, for
 * example `['video']` for a camera alone.
 */
const openDevices = (page: Page) =>
  page.evaluate(() => {
    const { tracks } = window as unknown as { tracks: MediaStreamTrack[] }
    return tracks.filter((one) => one.readyState === 'live').map((one) => one.kind)
  })

it('closes a microphone that the browser opens after the user has left', async () => {
  const page = await app.enter()
  await watchDevices(page)
  // The page must outlive the leaving, because the test still has to let the microphone open in it
  // and look at the track.
  await page.addInitScript(() => {
    window.close = () => {}
  })
  await page.goto(`/jam${conversation}`)
  await page.getByRole('button', { name: 'Leave call', exact: true }).click()
  await page.getByText('You left the jam').waitFor()
  // The media kit would close it, too, but only after a quarter of a minute.
  const opened = await page.evaluate(async () => {
    const { tracks } = window as unknown as { tracks: MediaStreamTrack[] }
    dispatchEvent(new Event('devices allowed'))
    // Waiting by animation frames lets the application's code after its own `await` run first.
    // When the track shows up here, a prompt stop has already happened.
    while (tracks.length === 0) await new Promise(requestAnimationFrame)
    return tracks.map((track) => track.readyState)
  })
  expect(opened).toEqual(['ended'])
})

it('lets a guest in whose name can be read, and films nobody who has left', async () => {
  const link = await openCall(app.practice)
  const guest = await app.newPage()
  await watchDevices(guest)
  await guest.goto(link)
  const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
  await press(guest, 'Turn off camera')
  await guest.getByLabel('Name').fill('Anneliese Vandenberghe-Oduya')
  await guest.getByLabel('Email').fill('anneliese.vandenberghe@studio-oduya.example')
  await press(guest, 'Request to join')
  await guest.getByText('In the lobby').waitFor()
  // The camera was turned off before the request to join, and that choice has to hold in the
  // lobby.
  await guest.getByRole('button', { name: 'Turn on camera' }).waitFor()

  const host = await app.enter()
  await host.goto(link)
  await press(host, 'Switch here')
  await host.getByRole('button', { name: 'Waiting' }).click()
  const name = host.getByText('Anneliese Vandenberghe-Oduya')
  // Text wider than its box would be cut off. The guest's long name is there to provoke that.
  expect(await name.evaluate((shown) => shown.scrollWidth > shown.clientWidth)).toBe(false)
  await press(host, 'Accept')

  await press(guest, 'Leave call')
  await guest.getByText('You left the jam').waitFor()
  await guest.getByRole('button', { name: 'Turn on camera' }).waitFor()
  await expect.poll(() => openDevices(guest)).toEqual([])
  // Turning the camera on again shows that the recording of tracks works here. Without this, the
  // empty list above could also mean that nothing was recorded.
  await press(guest, 'Turn on camera')
  await expect.poll(() => openDevices(guest)).toEqual(['video'])
})

it('leaves those silent who mute themselves while their camera starts', async () => {
  const page = await app.enter()
  await page.addInitScript(() => {
    const { mediaDevices } = navigator
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    const isAllowed = new Promise((resolve) => addEventListener('camera allowed', resolve))
    mediaDevices.getUserMedia = async (wanted) => {
      // Holds back requests for video and lets the microphone open at once, which leaves time to
      // mute while the camera is still starting.
      if (wanted?.video) await isAllowed
      return open(wanted)
    }
  })
  await page.goto(`/jam${conversation}`)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  // Button names tell the present state. 'Mic' mutes, 'Muted' unmutes, 'Off' asks for the camera,
  // which hangs, and the second 'Mic' mutes during that wait.
  await press('Mic')
  await press('Muted')
  await press('Off')
  await press('Mic')
  await page.getByRole('button', { name: 'Muted' }).waitFor()
  await page.evaluate(() => dispatchEvent(new Event('camera allowed')))
  // A 'Camera' button appears once the held request has gone through. Turning it off again gives
  // any late effect on the microphone time to show before the last check, which does not wait.
  await press('Camera')
  await page.getByRole('button', { name: 'Off', exact: true }).waitFor()
  expect(await page.getByRole('button', { name: 'Muted' }).isVisible()).toBe(true)
})
