/** The practice media room with the pages' own media client, before any screen of ours. */
import { resolve } from 'node:path'
import { findChromium } from '@host/runtime/chromium/find-chromium'
import { type PracticeWorkspace, startPracticeWorkspace } from '@practice/workspace/server'
import { talkTo } from '@practice/workspace/testing'
import type * as LivekitClient from 'livekit-client'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { callSwitches } from './kit/call-switches'
import { PATIENCE_MS } from './kit/patience'

/**
 * Runs the real LiveKit client in two bare pages against the practice service, without the
 * application's own screens. `enterCall` gets a token from the service, loads the client into a
 * page and leaves the connected room in `window.room`, where the later steps find it. Its handlers
 * put an element on the page for each subscribed track and take it away again, and `seesMotion`,
 * `hears` and the scenario judge by those elements and the room. Both people have to be in the
 * call before anything is checked.
 */
declare global {
  interface Window {
    LivekitClient: typeof LivekitClient
    room: LivekitClient.Room
  }
}

let practice: PracticeWorkspace
let browser: Browser
beforeAll(async () => {
  practice = await startPracticeWorkspace({ agentPace: 0 })
  browser = await chromium.launch({ executablePath: findChromium(process.env), args: callSwitches })
})
afterAll(async () => {
  // `?.` covers a start that failed before the variable was set. The browser goes first, while the
  // service its pages talk to still runs.
  await browser?.close()
  await practice?.close()
})

const people = ['yara@northwind.example', 'mina@northwind.example']

/** Somebody in the call of Yara and Mina, with camera and microphone on and the others' pictures on the page. */
async function enterCall(email: string): Promise<Page> {
  const { call, signIn } = talkTo(practice)
  const person = await signIn(email)
  // The ids of both people, the caller included, so either one asks for the same conversation and
  // they meet in one call.
  const user_ids = [...practice.world.accounts.values()]
    .filter((account) => people.includes(account.email))
    .map(({ id }) => id)
  const { body: dm } = await call('/api/dms', person, { user_ids })
  const { body } = await call(`/api/dms/${dm.id}/jam`, person, { video: true })
  const page = await browser.newPage()
  page.setDefaultTimeout(PATIENCE_MS)
  await page.goto(`${practice.url}/practice/`)
  // Comes after `goto`, since a navigation would drop the script and the room. The path starts at
  // the working directory, so the tests have to run from the folder that holds `node_modules`.
  await page.addScriptTag({ path: resolve('node_modules/livekit-client/dist/livekit-client.umd.js') })
  // This function runs in the browser and sees nothing of the test's variables, so address and
  // token go in as an argument.
  await page.evaluate(async ({ url, token }) => {
    window.room = new window.LivekitClient.Room({
      publishDefaults: { videoCodec: 'vp8', backupCodec: false, simulcast: false, dtx: false, red: false },
    })
    const { room } = window
    // Listens before connecting, as tracks of somebody already there may arrive at once.
    room.on('trackSubscribed', (track, { source }) => {
      // The source becomes the element's id, such as `camera` or `screen_share`, by which the
      // checks below find it.
      document.body.append(Object.assign(track.attach(), { id: source }))
    })
    room.on('trackUnsubscribed', (_track, { source }) => document.getElementById(source)?.remove())
    await room.connect(url, token)
    await room.localParticipant.enableCameraAndMicrophone()
  }, body.livekit)
  return page
}

/** Resolves when the picture of the other differs from what it was. */
const seesMotion = (page: Page) =>
  page.waitForFunction(() => {
    const video = document.querySelector<HTMLVideoElement>('#camera')
    // The width is 0 until the video knows its size; false makes Playwright ask again.
    if (!video?.videoWidth) return false
    const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 36 })
    canvas.getContext('2d')?.drawImage(video, 0, 0, 64, 36)
    const picture = canvas.toDataURL()
    // The function starts afresh at each look, so the first picture is kept on the element for the
    // later ones to compare with.
    video.dataset.first ??= picture
    return picture !== video.dataset.first
  })

/** Resolves when the other is louder than silence. */
const hears = (page: Page) =>
  page.evaluate(async () => {
    const [other] = window.room.remoteParticipants.values()
    const track = other?.getTrackPublication(window.LivekitClient.Track.Source.Microphone)?.track
    // Does not wait for a track: one has to be subscribed by now.
    if (!track) throw new Error('The other sends no sound.')
    const context = new AudioContext()
    // The largest window an analyser allows. At 48 kHz it spans about 0.68 seconds, far more than
    // the 100 ms between looks, so a short beep is not missed.
    const analyser = new AnalyserNode(context, { fftSize: 32768 })
    context.createMediaStreamSource(new MediaStream([track.mediaStreamTrack])).connect(analyser)
    // Starts as zeros, so the loop reads the sound at least once. Samples run from -1 to 1, and
    // 0.05 is the line between silence and sound.
    const wave = new Float32Array(analyser.fftSize)
    while (!wave.some((value) => Math.abs(value) > 0.05)) {
      await new Promise((later) => setTimeout(later, 100))
      analyser.getFloatTimeDomainData(wave)
    }
  })

it('lets two people see and hear each other, through a lost socket too, until one leaves', async () => {
  const yara = await enterCall('yara@northwind.example')
  const mina = await enterCall('mina@northwind.example')
  await Promise.all([seesMotion(yara), seesMotion(mina)])
  await Promise.all([hears(yara), hears(mina)])

  await yara.evaluate(() => window.room.localParticipant.setScreenShareEnabled(true))
  await mina.waitForFunction(() => document.querySelector<HTMLVideoElement>('#screen_share')?.videoWidth)
  await yara.evaluate(() => window.room.localParticipant.setScreenShareEnabled(false))
  await mina.waitForFunction(() => !document.querySelector('#screen_share'))

  await yara.evaluate(() => window.room.localParticipant.setMicrophoneEnabled(false))
  await mina.waitForFunction(() => ![...window.room.remoteParticipants.values()][0]?.isMicrophoneEnabled)

  await yara.evaluate(async () => {
    // Registered before the socket is dropped, or a quick return could go unheard.
    const isBack = new Promise<void>((resolve) => void window.room.once('reconnected', resolve))
    await window.room.simulateScenario('signal-reconnect')
    await isBack
  })
  await seesMotion(mina)

  // Whatever name a message carries, the others learn who has really sent it.
  const heard = mina.evaluate(
    () =>
      new Promise((resolve) => {
        // Spreading the bytes gives plain numbers, which travel from the page to the test as an
        // ordinary list.
        window.room.once('dataReceived', (data, sender) => resolve([sender?.name, ...data]))
      }),
  )
  await yara.evaluate(() =>
    window.room.localParticipant.publishData(new Uint8Array([1, 2]), { reliable: true }),
  )
  expect(await heard).toEqual(['Yara Olsen', 1, 2])

  await yara.evaluate(() => window.room.disconnect())
  // The videos vanish through the `trackUnsubscribed` handler from `enterCall`, so this checks the
  // end of the tracks as well as of the person.
  await mina.waitForFunction(
    () => window.room.remoteParticipants.size === 0 && !document.querySelector('video'),
  )
})
