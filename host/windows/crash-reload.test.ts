/*
 * Reports crashes on a test page by hand and counts how often reloadCrashedPage loads it again.
 * Only the date is faked, so crashes fall at the same instant until a test moves the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { reloadCrashedPage } from './crash-reload'
import { testHost, testWindow } from '../testing'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

async function crashing(url?: string) {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const host = await testHost({ facts: { isPackaged: true } })
  const { page } = testWindow(host)
  if (url) page.mainFrame.url = url
  reloadCrashedPage(host, page)
  const crash = (reason = 'crashed') => page.emit('render-process-gone', { reason, exitCode: 5 })
  return { page, crash, error }
}

test('a crashed page comes back three times a minute, then stays down', async () => {
  const { page, crash, error } = await crashing()
  // The count runs 1, 2, 3, 4 against a limit of 3, so the fourth crash is only logged.
  for (let time = 0; time < 4; time++) crash()
  expect(page.reloads).toBe(3)
  expect(error.mock.lastCall).toEqual(['[renderer] crash loop — not reloading again'])

  // A crash exactly 60,000 ms old no longer counts, so the next one starts again at 1.
  vi.advanceTimersByTime(60_000)
  crash()
  expect(page.reloads).toBe(4)
})

test('only pages of the application come back, and only after a crash', async () => {
  const own = await crashing()
  own.crash('clean-exit')
  const outside = await crashing('https://outside.example/reset/secret?code=secret')
  outside.crash()
  expect([own.page.reloads, outside.page.reloads]).toEqual([0, 0])
  // Path and query may carry secrets, so the log keeps only the site.
  expect(outside.error.mock.lastCall).toEqual([
    '[renderer] process gone reason=crashed code=5 url=https://outside.example/…',
  ])
})
