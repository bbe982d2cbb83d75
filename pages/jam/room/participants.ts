import type { Participant } from 'livekit-client'

/** Agents take part in calls too, but are neither shown nor counted. */
export const isNonAgentParticipant = <One extends Pick<Participant, 'isAgent'>>(
  participant?: One | null,
): participant is One => Boolean(participant && !participant.isAgent)

/** Whoever came through the call's link, without an account. */
export const isGuestIdentity = (identity?: string | null): boolean => identity?.startsWith('guest:') ?? false
