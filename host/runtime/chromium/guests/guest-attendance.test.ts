/*
 * Counts, with fakes for the page, the windows and the overlays, how often the user is asked
 * before and after silencing a page.
 */
import { expect, it, vi } from 'vitest'

import { Emitter } from '../../emitter'
import { type Attendants, attendToPage } from './guest-attendance'
import type { GuestEvents } from './guest-events'
import type { ChromiumGuestPage } from './guest-page'
import { GuestPermissions } from './guest-permissions'

it('asks no more for a page that has been silenced, also when its tab is shown again', async () => {
  // The fake page keeps this dialog, since the mocked answer does not clear it, so each `shown`
  // finds it open again.
  const alert = { type: 'alert', message: 'Hello', url: 'https://example.com/' }
  const answerDialog = vi.fn()
  const page = Object.assign(new Emitter<GuestEvents>(), { dialog: alert, answerDialog })
  // Always presses the last button, which silences the page as soon as that choice is offered.
  const ask = vi.fn(({ buttons }: { buttons: string[] }) => ({
    answered: Promise.resolve({ button: buttons.length - 1, texts: [] }),
    withdraw: () => {},
  }))
  const around = { windows: { showing: () => ({}) }, overlays: { ask } }
  attendToPage(page as unknown as ChromiumGuestPage, around as unknown as Attendants, new GuestPermissions())
  for (let count = 1; count <= 3; count++) {
    page.emit('shown')
    await vi.waitFor(() => expect(answerDialog).toHaveBeenCalledTimes(count))
  }
  expect(ask.mock.lastCall![0].buttons).toContain('Silence this page')

  page.emit('shown')
  // Checked without waiting: a silenced page gets its answer within the `emit` itself, the fourth
  // answer after three questions.
  expect(answerDialog).toHaveBeenCalledTimes(4)
  expect(ask).toHaveBeenCalledTimes(3)
})
