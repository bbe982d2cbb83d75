/**
 * Draws every picture of the mark into `public/`: `npx tsx scripts/draw-icons.ts`. The files are kept in the
 * repository; run this only after changing the mark.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { findChromium } from '../host/runtime/chromium/find-chromium'

const BLUE = '#0969da'
/**
 * Inlined into the page, the typeface needs no installation on this machine. The path is relative,
 * so the script has to run from the repository's root.
 */
const inter = readFileSync(
  'node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2',
  'base64',
)

/** A ring, and a companion that completes it: drawn on 100 by 100 units. */
const mark = (color: string) => `
  <path d="M 55.3 16.4 A 34 34 0 1 0 83.6 44.7" fill="none" stroke="${color}" stroke-width="15" />
  <circle cx="74.5" cy="25.5" r="10.5" fill="${color}" />`

const svg = (width: number, height: number, viewBox: string, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${viewBox}">${content}</svg>`

const square = (size: number, color: string) => svg(size, size, '0 0 100 100', mark(color))

/**
 * The mark's 100 units shrink to 56 and start at 22, which leaves 22 on the far side too: its box
 * sits in the middle of the tile.
 */
const tile = (size: number) =>
  svg(
    size,
    size,
    '0 0 100 100',
    `<defs><linearGradient id="tile" x2="0" y2="1">
       <stop stop-color="#3b8df0" /><stop offset="1" stop-color="${BLUE}" />
     </linearGradient></defs>
     <rect x="8" y="8" width="84" height="84" rx="19" fill="url(#tile)" />
     <g transform="translate(22 22) scale(0.56)">${mark('#fff')}</g>`,
  )

/**
 * `y` is the baseline. Letters move closer in proportion to their size: at 80 by 1.6.
 */
const word = (x: number, y: number, size: number, color: string, text: string, weight = 650) =>
  `<text x="${x}" y="${y}" font-family="Inter" font-size="${size}" font-weight="${weight}"
     letter-spacing="${-0.02 * size}" fill="${color}">${text}</text>`

const full = (color: string) => svg(640, 200, '0 0 320 100', mark(color) + word(110, 78, 80, color, 'Orvel'))

const preview = svg(
  1200,
  630,
  '0 0 1200 630',
  `<rect width="1200" height="630" fill="#f7f8fa" />
   <g transform="translate(110 172) scale(1.36)">${mark(BLUE)}</g>
   ${word(268, 280, 112, '#16181d', 'Orvel')}
   ${word(118, 400, 44, '#5b606d', 'A workspace for people and AI agents', 450)}`,
)

const browser = await chromium.launch({ executablePath: findChromium(process.env) })
const page = await browser.newPage()

/**
 * All pictures share one page, so calls must follow one another; a second `setContent` would
 * replace a picture before it is taken.
 */
const png = async (picture: string): Promise<Buffer> => {
  await page.setContent(
    `<style>
       @font-face { font-family: Inter; font-weight: 100 900; src: url(data:font/woff2;base64,${inter}) }
       body { margin: 0 } svg { display: block }
     </style>${picture}`,
  )
  // Without this wait the words could be drawn in a fallback font.
  await page.evaluate(() => document.fonts.ready)
  return page.locator('svg').screenshot({ omitBackground: true })
}

/** Windows: a directory of sixteen bytes a picture, then the pictures. */
const ico = (pictures: [size: number, data: Buffer][]): Buffer => {
  // Six bytes of header and sixteen for each picture: four pictures make 70, which is also where
  // the first one begins.
  const head = Buffer.alloc(6 + 16 * pictures.length)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(pictures.length, 4)
  let offset = head.length
  for (const [index, [size, data]] of pictures.entries()) {
    const at = 6 + 16 * index
    // A byte can't hold 256, and the format reads 0 as that size; 48 stays 48.
    head.writeUInt8(size % 256, at)
    head.writeUInt8(size % 256, at + 1)
    head.writeUInt16LE(1, at + 4)
    head.writeUInt16LE(32, at + 6)
    head.writeUInt32LE(data.length, at + 8)
    head.writeUInt32LE(offset, at + 12)
    // Offsets count from the start of the file, so they must add up in the order in which the
    // pictures are joined below.
    offset += data.length
  }
  return Buffer.concat([head, ...pictures.map(([, data]) => data)])
}

/** macOS: chunks, each with its type and its length before it. */
const icns = (pictures: [type: string, data: Buffer][]): Buffer => {
  const chunk = (type: string, data: Buffer) => {
    const head = Buffer.from(`${type}\0\0\0\0`, 'latin1')
    // The length includes the eight bytes of this head: 100 bytes of data give 108. Unlike the
    // numbers in the Windows file, it is big-endian.
    head.writeUInt32BE(head.length + data.length, 4)
    return Buffer.concat([head, data])
  }
  return chunk('icns', Buffer.concat(pictures.map(([type, data]) => chunk(type, data))))
}

/**
 * Each tile is drawn once and shared by the files below. A size that they ask for must be in this
 * list, since `tileOf` doesn't check.
 */
const tiles = new Map<number, Buffer>()
for (const size of [16, 32, 48, 64, 128, 256, 512, 1024]) tiles.set(size, await png(tile(size)))
const tileOf = (size: number) => tiles.get(size)!

const files: Record<string, Buffer> = {
  'logo-sq-transparent-500.png': await png(square(500, BLUE)),
  'logo-sq-transparent-150.png': await png(square(150, BLUE)),
  'logo-sq-white-150.png': await png(square(150, '#fff')),
  'logo-full-black.png': await png(full('#16181d')),
  'logo-full-white.png': await png(full('#fff')),
  'og.png': await png(preview),
  'favico.png': tileOf(64),
  'app-icon.png': tileOf(512),
  'icon.ico': ico([16, 32, 48, 256].map((size) => [size, tileOf(size)])),
  'icon.icns': icns([
    ['ic11', tileOf(32)],
    ['ic12', tileOf(64)],
    ['ic07', tileOf(128)],
    ['ic08', tileOf(256)],
    ['ic09', tileOf(512)],
    ['ic10', tileOf(1024)],
  ]),
}
// By now every picture has been drawn, so a drawing that fails leaves `public/` as it was.
for (const [name, data] of Object.entries(files)) writeFileSync(`public/${name}`, data)
await browser.close()
