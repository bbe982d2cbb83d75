// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { lazy, Suspense } from 'react'
import { afterEach, expect, test } from 'vitest'
import { playRead } from '@/core/query/testing'
import { PeoplePicker } from './people-picker'
import { Popover } from './popover'

afterEach(cleanup)

test('what is typed reaches the field, also where the popover opened before the picker was there', async () => {
  // Replaced by the promise's resolver once the lazy component is first drawn, which happens when
  // the popover opens; the test thus decides when the picker arrives.
  let arrive = () => {}
  const Late = lazy(async () => {
    await new Promise<void>((resolve) => (arrive = resolve))
    return { default: PeoplePicker }
  })
  render(
    <Popover label="New message" trigger={<button type="button">Write</button>}>
      <Suspense>
        <Late users={[]} query={playRead()} verb="Message" busy={false} onSubmit={() => {}} />
      </Suspense>
    </Popover>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Write' }))
  // With nothing inside to take the focus yet, the popover has it itself. Waiting for that before
  // `arrive` makes sure that the picker comes too late.
  await expect.poll(() => document.activeElement).toBe(screen.getByRole('dialog'))
  arrive()
  await expect.poll(() => document.activeElement).toBe(await screen.findByRole('combobox'))
})
