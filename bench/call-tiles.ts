/*
 * Compares the processor time of a call's nine tiles in the application with that of nine plain
 * video elements showing the same room. The application's page is measured first; then the same
 * tab leaves it, joins again with the media client alone and is measured in the same way. Both
 * measurements wait until all nine videos have a picture, and the simulated colleagues stay in the
 * room throughout.
 */
import { resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { Colleague } from '@practice/media-room/colleague'
import { enterJam, jamIn, mediaRooms } from '@practice/workspace/talks/jams'
import { talkTo } from '@practice/workspace/testing'
import { stableId } from '@practice/workspace/world'
import type * as LivekitClient from 'livekit-client'
import type { Browser, Page } from 'playwright-core'
import { startWebApp } from '../e2e/kit/web-app'

const COLLEAGUES = 8
const MEASURED_MS = 10_000
const SETTLING_MS = 4000

/** Seconds of processor that the whole browser takes while this page is its only one. */
async function costOf(browser: Browser): Promise<number> {
  // A session of the browser rather than of the page, because the figures have to cover all its
  // processes.
  const session = await browser.newBrowserCDPSession()
  const spent = async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo')
    return new Map(processInfo.map(({ id, cpuTime }) => [id, cpuTime]))
  }
  // Lets the work of starting the videos die down before the first reading.
  await wait(SETTLING_MS)
  const before = await spent()
  await wait(MEASURED_MS)
  const after = await spent()
  await session.detach()
  // The times are running totals, so a process that goes from 9 to 12.5 seconds adds 3.5. One that
  // started in between has no earlier reading and adds 0, and one that has ended is left out.
  return [...after].reduce((sum, [id, time]) => sum + time - (before.get(id) ?? time), 0)
}

/**
 * A video's width is 0 until its first picture's size is known. The count is the colleagues and
 * the user's own camera.
 */
const showsAll = (page: Page) =>
  page.waitForFunction(
    (count) => [...document.querySelectorAll('video')].filter((one) => one.videoWidth > 0).length === count,
    COLLEAGUES + 1,
  )

/** Nine tiles of a call, by nine video elements of the same streams on an empty page. */
export async function callTileRatio(): Promise<number> {
  const app = await startWebApp()
  try {
    const { world } = app.practice
    const conversation = stableId('dm northwind yara mina')
    const page = await app.enter()
    await page.goto(`/jam/dms/${conversation}`)
    await page.getByRole('button', { name: 'Dismiss' }).click()
    const jam = jamIn(world, world.conversations.get(conversation)!)!
    // Somebody else keeps the call from ending while the page changes.
    enterJam(world, jam, stableId('user mina'))
    const room = mediaRooms(world).open(jam.sfu_room_name)
    for (let n = 0; n < COLLEAGUES; n++) room.add(new Colleague(room, `colleague ${n}`, `Colleague ${n}`, n))
    await page.getByRole('button', { name: 'Off', exact: true }).click()
    await showsAll(page)
    const browser = page.context().browser()!
    const tiles = await costOf(browser)

    // The same person comes back with nothing but the media client.
    const { call, signIn } = talkTo(app.practice)
    const { body } = await call(`/api/dms/${conversation}/jam`, await signIn('yara@northwind.example'), {})
    // Leaving the application's page ends its work, so that it doesn't count in the second
    // measurement.
    await page.goto(`${app.practice.url}/practice/`)
    await page.addScriptTag({ path: resolve('node_modules/livekit-client/dist/livekit-client.umd.js') })
    await page.evaluate(async ({ url, token }) => {
      const { Room } = (window as unknown as { LivekitClient: typeof LivekitClient }).LivekitClient
      const room = new Room({ publishDefaults: { videoCodec: 'vp8', simulcast: false } })
      document.body.replaceChildren()
      document.body.style.cssText = 'margin:0;display:grid;grid-template-columns:repeat(3,1fr);height:100vh'
      const style = document.createElement('style')
      style.textContent = 'video { width: 100%; height: 100%; min-height: 0; object-fit: cover }'
      document.head.append(style)
      // Registered before connecting, so that no track of those already in the room is missed.
      room.on('trackSubscribed', (track) => document.body.append(track.attach()))
      await room.connect(url, token)
      await room.localParticipant.enableCameraAndMicrophone()
      // One's own tracks are never subscribed to, so the ninth video has to be attached by hand.
      for (const { track } of room.localParticipant.videoTrackPublications.values())
        if (track) document.body.append(track.attach())
    }, body.livekit)
    await showsAll(page)
    return tiles / (await costOf(browser))
  } finally {
    await app.stop()
  }
}
