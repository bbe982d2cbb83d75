/*
 * Starts the desktop three times on one home folder and compares what the page's localStorage
 * holds. The first run is killed without warning, the second reloads and stops in the ordinary
 * way, and the third must still find the last value. Each run has to end before the next one
 * begins, as they share the folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { startDesktop } from './kit/desktop'

test('what a page has stored outlives a killed application', async () => {
  const home = mkdtempSync(join(tmpdir(), 'orvel-killed-'))
  onTestFinished(() => rmSync(home, { recursive: true, force: true, maxRetries: 5 }))
  const start = async () => {
    const desktop = await startDesktop({ home })
    onTestFinished(desktop.stop)
    await desktop.page.getByRole('button', { name: 'Continue in browser' }).waitFor()
    return desktop
  }
  // Runs inside the page, where only its source arrives, so it can use nothing from the test
  // around it. A removed key reads as null.
  const stored = () => ['draft', 'old'].map((key) => localStorage.getItem(key))

  const first = await start()
  await first.page.evaluate(() => {
    localStorage.setItem('old', '1')
    localStorage.setItem('draft', 'half a sentence')
    localStorage.removeItem('old')
  })
  await expect.poll(() => first.page.evaluate(stored)).toEqual(['half a sentence', null])
  first.process.kill('SIGKILL')
  await first.ended

  const second = await start()
  expect(await second.page.evaluate(stored)).toEqual(['half a sentence', null])
  await second.page.evaluate(() => localStorage.setItem('draft', 'a whole sentence'))
  await second.page.reload()
  expect(await second.page.evaluate(stored)).toEqual(['a whole sentence', null])
  await second.stop()

  const third = await start()
  expect(await third.page.evaluate(stored)).toEqual(['a whole sentence', null])
})
