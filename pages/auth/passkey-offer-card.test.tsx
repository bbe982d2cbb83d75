// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { TooltipProvider } from '@/ui/tooltip'
import {
  optOutOfPasskeyOffer,
  readPasskeyOfferRecord,
  readPendingPasskeyOffer,
  recordPasskeyOfferSkip,
  setPendingPasskeyOffer,
  shouldOfferPasskey,
} from './passkey-offer'
import { PasskeyOfferCard } from './passkey-offer-card'

const DAY = 24 * 3_600_000

// Offer records and the pending offer both live in localStorage and would otherwise leak from one
// test into the next.
beforeEach(() => localStorage.clear())

describe('the offer of a passkey', () => {
  // Without `now` the default of shouldOfferPasskey applies, which is the current time.
  const isDue = (now?: number) => shouldOfferPasskey('ada', false, true, now)

  it('rests for 30 days after it was turned down three times', () => {
    // Skips on days 0, 1 and 2; the offer is still due before each of them, as the count is then
    // 0, 1 and 2.
    for (const day of [0, 1, 2]) {
      expect(isDue(day * DAY)).toBe(true)
      recordPasskeyOfferSkip('ada', day * DAY)
    }
    // The pause runs from the last skip, on day 2, so it ends at 2 + 30 = 32 days exactly; one
    // millisecond earlier the offer still rests.
    expect([isDue(3 * DAY), isDue(32 * DAY - 1), isDue(32 * DAY)]).toEqual([false, false, true])
    // A skip after the pause begins a new count at 1 instead of going on to 4.
    expect(recordPasskeyOfferSkip('ada', 32 * DAY).skips).toBe(1)
  })

  it('is only for accounts that can and want to have one', () => {
    expect(shouldOfferPasskey('', false, true)).toBe(false)
    expect(shouldOfferPasskey('ada', true, true)).toBe(false)
    expect(shouldOfferPasskey('ada', false, false)).toBe(false)
    recordPasskeyOfferSkip('ada', 5)
    // Opting out keeps the count and the time of the last skip.
    expect(optOutOfPasskeyOffer('ada')).toEqual({ skips: 1, lastSkipAt: 5, optedOut: true })
    expect(isDue()).toBe(false)
  })

  // Broken JSON, an array in place of an object, and fields of the wrong type or range all read as
  // a fresh record.
  it.each(['{', '[]', '{"skips":-1,"lastSkipAt":"x","optedOut":"yes"}'])('survives the record %s', (text) => {
    localStorage.setItem('orvel_passkey_offer:ada', text)
    expect(readPasskeyOfferRecord('ada')).toEqual({ skips: 0, lastSkipAt: 0, optedOut: false })
  })
})

describe('its card', () => {
  // Supplies just the account fields that the card reads, hence the cast.
  const show = (id: string) => (
    <AuthContext value={{ isAuthenticated: true, dbUser: { id } } as AuthContextValue}>
      <TooltipProvider>
        <PasskeyOfferCard />
      </TooltipProvider>
    </AuthContext>
  )
  const card = () => screen.queryByRole('complementary', { name: 'Add a passkey' })
  // Runs the fake timers inside `act`, so that React has applied the resulting updates before the
  // next check.
  const wait = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))

  beforeEach(() => {
    vi.useFakeTimers()
    // Both globals have to be in place before rendering, because the card checks for support when
    // it sets its initial state.
    vi.stubGlobal('PublicKeyCredential', () => {})
    vi.stubGlobal('navigator', { credentials: { get: () => null } })
    // The outer `beforeEach` has emptied localStorage by now, so this entry survives until the
    // test.
    setPendingPasskeyOffer('ada')
  })
  afterEach(() => {
    // Unmounts while the fake timers and globals are still there, so the component's own clean-up
    // meets the same surroundings.
    cleanup()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it('waits for the account that it is for', () => {
    const { rerender } = render(show('bob'))
    // Bob sees no card, and the offer for ada isn't used up by his visit.
    expect([card(), readPendingPasskeyOffer()]).toEqual([null, 'ada'])
    // The other id changes the key of the inner component, which mounts anew and reads the pending
    // offer again.
    rerender(show('ada'))
    expect(card()).toBeTruthy()
  })

  it('leaves by itself, but not from under the pointer, and counts that as no answer', async () => {
    render(show('ada'))
    // The card stays for 5000 ms. After 4000 the pointer stops the countdown, and leaving starts
    // it afresh rather than with the remaining 1000: 4999 ms later the card is still there, and
    // one more closes it.
    await wait(4000)
    fireEvent.pointerEnter(card()!)
    await wait(60_000)
    fireEvent.pointerLeave(card()!)
    await wait(4999)
    expect(card()).toBeTruthy()
    await wait(1)
    expect([card(), readPendingPasskeyOffer()]).toEqual([null, null])
    // Running out of time clears the pending offer but records no skip, so it doesn't bring the
    // 30-day pause closer.
    expect(readPasskeyOfferRecord('ada').skips).toBe(0)
  })
})
