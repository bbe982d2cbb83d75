import { useRoomContext } from '@livekit/components-react'
import { type RemoteParticipant, RoomEvent } from 'livekit-client'
import { useCallback, useEffect, useMemo, useRef } from 'react'
import { provide } from '@/core/provided'
import { useFleeting } from '@/core/use-fleeting'
import {
  decodeJamReaction,
  encodeJamReaction,
  type JamReaction,
  type JamReactionEmoji,
  REACTION_TOPIC,
} from './reaction-rules'

const SHOWN_MS = 3200
/** Between two reactions of the user. */
const PAUSE_MS = 600
/** More, nobody could tell apart. */
const MOST_SHOWN = 60

/** A changed client may send thousands; no other shows more of one person than that person can send. */
const hasRoom = (shown: readonly JamReaction[], { senderIdentity }: JamReaction): boolean =>
  shown.length < MOST_SHOWN &&
  shown.filter((one) => one.senderIdentity === senderIdentity).length < SHOWN_MS / PAUSE_MS

/** Shows each reaction for a moment. Nothing of it is kept anywhere. */
function useReactions() {
  const room = useRoomContext()
  /** In the order of their arrival. */
  const [bursts, show] = useFleeting(SHOWN_MS, hasRoom)
  const lastSent = useRef(-Infinity)

  useEffect(() => {
    const receive = (payload: Uint8Array, sender?: RemoteParticipant, _kind?: unknown, topic?: string) => {
      const reaction = topic === REACTION_TOPIC ? decodeJamReaction(payload) : undefined
      // Nobody reacts in another's name.
      if (reaction && reaction.senderIdentity === sender?.identity) show(reaction)
    }
    room.on(RoomEvent.DataReceived, receive)
    return () => void room.off(RoomEvent.DataReceived, receive)
  }, [room, show])

  const sendReaction = useCallback(
    (emoji: JamReactionEmoji) => {
      const ts = Date.now()
      if (ts - lastSent.current < PAUSE_MS) return
      lastSent.current = ts
      const { localParticipant } = room
      const reaction: JamReaction = { type: 'reaction', emoji, senderIdentity: localParticipant.identity, ts }
      show(reaction)
      localParticipant
        .publishData(encodeJamReaction(reaction), { reliable: false, topic: REACTION_TOPIC })
        .catch((error: unknown) => console.warn('[Jam] A reaction was lost:', error))
    },
    [room, show],
  )

  return useMemo(() => ({ bursts, sendReaction }), [bursts, sendReaction])
}

export const [JamReactionsProvider, useJamReactions] = provide(
  useReactions,
  'useJamReactions must be used within JamReactionsProvider',
)
