// @vitest-environment happy-dom
import { RoomContext } from '@livekit/components-react'
import { act, cleanup, render, screen } from '@testing-library/react'
import { RemoteParticipant, Room, RoomEvent } from 'livekit-client'
import { afterEach, expect, it, vi } from 'vitest'
import { encodeJamReaction, REACTION_TOPIC } from './reaction-rules'
import { JamReactionsProvider, useJamReactions } from './reactions'

// Real timers are restored even when a test fails halfway, so fake ones don't leak into the next.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * An output element has the role "status", by which the test finds it.
 */
const Senders = () => (
  <output>
    {useJamReactions()
      .bursts.map(({ senderIdentity }) => senderIdentity)
      .join(' ')}
  </output>
)

it('shows of each person what one can send, however much arrives, and everything for a moment', () => {
  vi.useFakeTimers()
  const room = new Room()
  render(
    <RoomContext value={room}>
      <JamReactionsProvider>
        <Senders />
      </JamReactionsProvider>
    </RoomContext>,
  )
  // Emits the event on the room itself, so the provider handles the bytes without any connection.
  const react = (identity: string) => {
    const bytes = encodeJamReaction({ type: 'reaction', emoji: '🎉', senderIdentity: identity, ts: 0 })
    const sender = new RemoteParticipant(room.engine.client, identity, identity)
    room.emit(RoomEvent.DataReceived, bytes, sender, undefined, REACTION_TOPIC)
  }
  const shown = () => screen.getByRole('status').textContent
  act(() => {
    // Of a thousand reactions from one person six are expected to remain, and the one sent after
    // them by someone else still shows: the limit holds for each sender, not for all together.
    for (let count = 0; count < 1000; count++) react('ann')
    react('ben')
  })
  expect(shown()).toBe('ann ann ann ann ann ann ben')
  act(() => void vi.advanceTimersByTime(3200))
  expect(shown()).toBe('')
  // Once the earlier reactions are gone, the same person can be seen again, so the limit doesn't
  // outlast them.
  act(() => react('ann'))
  expect(shown()).toBe('ann')
})
