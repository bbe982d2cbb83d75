// @vitest-environment happy-dom
import { render, screen } from '@testing-library/react'
import { Suspense } from 'react'
import { expect, test, vi } from 'vitest'
import { fetchExpected, later } from './later'

test('a component comes when it is drawn, and draws at once when it was expected', async () => {
  const load = (text: string) => vi.fn(async () => ({ Part: () => <p>{text}</p> }))
  const [expected, unexpected] = [load('at hand'), load('fetched')]
  const Expected = later(expected, 'Part')
  const Unexpected = later(unexpected, 'Part', false)

  // Runs the loaders that `later` has registered. The false passed for the other component kept
  // its loader out, hence no call.
  await fetchExpected()
  expect([expected, unexpected].map((one) => one.mock.calls.length)).toEqual([1, 0])
  render(
    <>
      <Suspense fallback="waiting">
        <Expected />
      </Suspense>
      <Suspense fallback="waiting">
        <Unexpected />
      </Suspense>
    </>,
  )
  // Found without waiting: the code came before the first drawing, so nothing suspends. The other
  // part goes through `lazy` and shows its fallback until its loader resolves.
  screen.getByText('at hand')
  expect(screen.queryByText('fetched')).toBeNull()
  await screen.findByText('fetched')
})
