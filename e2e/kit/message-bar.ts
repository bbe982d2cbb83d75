import type { Locator } from 'playwright-core'
import { expect } from 'vitest'

/** Presses a button of the bar that shows while the pointer is on the message, which may still move. */
export const pressOn = (message: Locator, name: string) =>
  expect
    .poll(async () => {
      await message.hover()
      const button = message.getByRole('button', { name, exact: true })
      return button.click({ timeout: 3_000 }).then(
        () => 'pressed',
        () => 'missed',
      )
    })
    .toBe('pressed')
