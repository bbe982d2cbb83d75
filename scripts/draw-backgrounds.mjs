/**
 * Draws the pictures that callers can put behind themselves: `node scripts/draw-backgrounds.mjs [part of a name]`. They
 * are kept in the repository; run this only after changing them.
 */
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'

import { chromium } from 'playwright-core'

import { findChromium } from '../host/runtime/chromium/find-chromium.js'
import { scenes } from './backgrounds/scenes.mjs'

const browser = await chromium.launch({ executablePath: findChromium(process.env) })
const page = await browser.newPage({ viewport: { width: 1280, height: 720 } })
for (const [name, draw] of Object.entries(scenes)) {
  if (!name.includes(process.argv[2] ?? '')) continue
  const path = `pages/jam/backgrounds/jam-backgrounds/${name}.jpg`
  mkdirSync(dirname(path), { recursive: true })
  await page.setContent(`<style>body{margin:0}</style>${draw()}`)
  await page.screenshot({ path, type: 'jpeg', quality: 80 })
}
await browser.close()
