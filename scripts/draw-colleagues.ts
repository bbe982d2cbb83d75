/**
 * Films the colleagues who keep newcomers company in calls of the practice workspace: `npx tsx
 * scripts/draw-colleagues.ts`. The film is kept in the repository; run this only after changing them.
 */
import { writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { findChromium } from '../host/runtime/chromium/find-chromium'

const people = [
  { wall: '#cfd8e6', light: '#f2f5fa', skin: '#f0c5a4', hair: '#b98a4b', shirt: '#8a4a62', hairLength: 0.1 },
  { wall: '#e9dcd3', light: '#fbf6ee', skin: '#e3ac88', hair: '#5b2f22', shirt: '#3f6f8f', hairLength: 1 },
  { wall: '#d9e4dd', light: '#f6f3e6', skin: '#8d5b3f', hair: '#241a17', shirt: '#e0a13c', hairLength: 0 },
]

/** Runs in the browser. The last picture leads on to the first. */
async function film({ wall, light, skin, hair, shirt, hairLength }: (typeof people)[number]) {
  // page.evaluate sends this function to the browser as text, so nothing from the module around it
  // is in reach, and sizes and helpers stand inside. 12 pictures a second for 4 seconds make 48.
  const [width, height, framesPerSecond, seconds] = [480, 270, 12, 4]
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  const blob = (color: string, x: number, y: number, rx: number, ry: number, turn = 0) => {
    context.fillStyle = color
    context.beginPath()
    context.ellipse(x, y, rx, ry, turn, 0, 2 * Math.PI)
    context.fill()
  }
  const draw = (time: number) => {
    // Each caller passes a whole number of `times`, so the sine has the same value at 0 and at 4
    // seconds and the film loops without a jump.
    const wave = (times: number, shift = 0) => Math.sin(2 * Math.PI * (times * (time / seconds) + shift))
    context.fillStyle = wall
    context.fillRect(0, 0, width, height)
    context.fillStyle = light
    context.fillRect(34, 28, 92, 120)
    context.fillStyle = wall
    context.fillRect(78, 28, 4, 120)
    context.fillRect(34, 86, 92, 4)
    for (const [x, turn] of [
      [408, -0.5],
      [428, 0],
      [446, 0.5],
    ] as const)
      blob('#5c8a64', x + 2 * wave(1, x), 190 - 12 * (1 - Math.abs(turn)), 9, 44, turn)
    context.fillStyle = '#b66b4a'
    context.fillRect(400, 222, 56, 48)

    const [x, y] = [240 + 5 * wave(1), 122 + 2.5 * wave(2, 0.2)]
    // Face and shirt are painted over this hair, so the order matters. With `hairLength` 0 it ends
    // 60 under the middle of the head, with 1 at 26 + 94 = 120.
    blob(hair, x, y + 26 * hairLength, 56, 60 + 34 * hairLength)
    // The neck follows half of the head's sway: at x = 245 it stands at 242.5.
    blob(skin, x * 0.5 + 120, 182, 19, 34)
    blob(shirt, 240 + 2 * wave(1), 292 + wave(2), 112, 92)
    blob(skin, x, y, 45, 54, 0.03 * wave(1))
    context.fillStyle = hair
    context.beginPath()
    context.ellipse(x, y - 16, 49, 44, 0.03 * wave(1), Math.PI * 1.02, Math.PI * 1.98)
    context.fill()
    // At 12 pictures a second this holds for pictures 17 to 19, counted from 0.
    const isBlinking = time > 1.4 && time < 1.6
    for (const side of [-1, 1]) blob('#231c1a', x + 17 * side + 2 * wave(1), y + 3, 4, isBlinking ? 0.8 : 4.5)
    context.strokeStyle = '#231c1a'
    context.lineWidth = 2.5
    context.lineCap = 'round'
    context.beginPath()
    context.ellipse(x + 2 * wave(1), y + 22, 13, 6 + 3 * wave(3), 0, 0.15 * Math.PI, 0.85 * Math.PI)
    context.stroke()
  }

  const pictures: string[] = []
  const encoder = new VideoEncoder({
    output(chunk) {
      const bytes = new Uint8Array(chunk.byteLength)
      chunk.copyTo(bytes)
      pictures.push(btoa(String.fromCharCode(...bytes)))
    },
    error: console.error,
  })
  encoder.configure({ codec: 'vp8', width, height, bitrate: 90_000, framerate: framesPerSecond })
  for (let frame = 0; frame < seconds * framesPerSecond; frame += 1) {
    draw(frame / framesPerSecond)
    // Timestamps count microseconds: picture 6 gets 500,000.
    const picture = new VideoFrame(canvas, { timestamp: (frame * 1e6) / framesPerSecond })
    // Who comes in the middle of the film waits no longer than a second for a whole picture.
    encoder.encode(picture, { keyFrame: frame % framesPerSecond === 0 })
    // The encoder holds its own reference; a frame left open here would keep its memory.
    picture.close()
  }
  // Chunks arrive through `output` later than `encode` returns, so `pictures` is complete only
  // after this.
  await encoder.flush()
  return pictures
}

const browser = await chromium.launch({ executablePath: findChromium(process.env) })
const page = await browser.newPage()
// VideoEncoder exists only in secure contexts, and localhost counts as one. Answering every
// request with an empty page, set up before `goto`, spares a server.
await page.route('**', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
await page.goto('http://localhost/')
// The runner names functions with a helper that the page lacks.
await page.evaluate('globalThis.__name = (named) => named')
const films = []
for (const person of people) films.push(await page.evaluate(film, person))
await browser.close()
// The path is relative, so this must run from the repository's root.
writeFileSync('practice/media-room/colleague-films.json', `${JSON.stringify(films)}\n`)
