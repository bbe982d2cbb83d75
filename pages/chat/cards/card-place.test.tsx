// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { CardPlace } from './card-place'

// Checks that quick presses in one spot don't reach the card that replaced the pressed one. The
// key makes each name a new card, and decide records which card took the press.
afterEach(cleanup)

test('further presses on a card that has gone decide nothing of the one in its place', () => {
  const decide = vi.fn()
  const card = (name: string) => (
    <CardPlace key={name} name={name}>
      <button type="button" onClick={() => decide(name)}>
        Approve
      </button>
    </CardPlace>
  )
  const { rerender } = render(card('first'))
  const press = (clientX: number) =>
    fireEvent.click(screen.getByRole('button'), { clientX, clientY: 20, detail: 1 })
  press(100)
  press(100)
  rerender(card('second'))
  press(101)
  press(102)
  expect(decide.mock.calls).toEqual([['first'], ['first']])
  // 48 px from the press before, past the 5 px limit, so it counts.
  press(150)
  expect(decide.mock.lastCall).toEqual(['second'])
})
