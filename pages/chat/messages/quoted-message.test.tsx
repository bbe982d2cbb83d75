// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { setUserTimeZoneResolver } from '@/core/time-zone'
import { ForwardedMessage } from './quoted-message'

// The time-zone resolver and the fake clock are shared state that would outlast a test, so both
// are put back here.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  setUserTimeZoneResolver(() => null)
})

it('tells a forwarded message by its time alone until midnight', () => {
  setUserTimeZoneResolver(() => 'UTC')
  // Two minutes before midnight UTC: advancing 180,000 ms reaches 00:01 on March 2, so the same
  // message no longer counts as today's.
  vi.useFakeTimers({ now: new Date('2026-03-01T23:58:00Z') })
  const forward = { source_timestamp: '2026-03-01T09:05:00Z', source_accessible: true }
  render(
    <MemoryRouter>
      <ForwardedMessage forward={forward} orgUsers={[]} />
    </MemoryRouter>,
  )
  expect(screen.getByRole('time').textContent).toBe('9:05 AM')
  act(() => void vi.advanceTimersByTime(180_000))
  expect(screen.getByRole('time').textContent).toBe('Mar 1, 9:05 AM')
})
