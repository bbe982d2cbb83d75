/*
 * Runs the search against a temporary folder of empty files, where the mode bits alone decide
 * which of them counts as a browser.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'

import { afterAll, beforeAll, expect, it } from 'vitest'

import { ChromiumMissing, findChromium } from './find-chromium'

let folder: string
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-path-'))
  // `chromium` comes earlier in the search order but has no execute bit, so the search must pass
  // over it and reach `google-chrome`.
  for (const [name, mode] of [
    ['chromium', 0o644],
    ['google-chrome', 0o755],
  ] as const) {
    writeFileSync(join(folder, name), '')
    chmodSync(join(folder, name), mode)
  }
})
afterAll(() => rmSync(folder, { recursive: true }))

it('finds the first browser on the path that can be run', () => {
  const PATH = ['/nowhere', folder].join(delimiter)
  expect(findChromium({ PATH })).toBe(join(folder, 'google-chrome'))
})

it('says what is missing', () => {
  expect(() => findChromium({ PATH: '/nowhere' })).toThrow(ChromiumMissing)
  // The folder holds a browser that would be found, so the error shows that a wrong name does not
  // fall back to the PATH.
  const ORVEL_CHROMIUM = join(folder, 'gone')
  expect(() => findChromium({ PATH: folder, ORVEL_CHROMIUM })).toThrow(
    `ORVEL_CHROMIUM names ${ORVEL_CHROMIUM}`,
  )
})
