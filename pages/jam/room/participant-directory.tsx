/** Names and pictures of the people in a call, by their user ids. */
import type { Participant } from 'livekit-client'
import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import type { CurrentUser, JamParticipant } from '@/core/records'
import { profileImageUrl } from '@/ui/profile-image'

export interface JamPerson {
  /** Empty when the call doesn't know it. */
  name: string
  profileImageUrl?: string | undefined
}

export type JamDirectory = ReadonlyMap<string, JamPerson>

/**
 * Lays the user's own account over the roster, so they have an entry even when the roster doesn't
 * list them. When a user id occurs twice in the roster, the later entry wins.
 */
export function buildJamDirectory(roster: readonly JamParticipant[], user: CurrentUser | null): JamDirectory {
  const directory = new Map<string, JamPerson>()
  for (const { user_id, name, profile_image_url } of roster)
    directory.set(user_id, {
      name: name?.trim() ?? '',
      profileImageUrl: profileImageUrl(profile_image_url),
    })
  if (!user) return directory
  const listed = directory.get(user.id)
  // A blank name falls through to the next source: the account, the roster, the part of the email
  // before the @, then "You". The picture falls back to the roster's in the same way.
  return directory.set(user.id, {
    name: user.name?.trim() || listed?.name || user.email?.split('@', 1)[0] || 'You',
    profileImageUrl: profileImageUrl(user.profile_image_url) ?? listed?.profileImageUrl,
  })
}

/**
 * Outside a provider the map is empty, so look-ups find nobody instead of throwing.
 */
const DirectoryContext = createContext<JamDirectory>(new Map())

export function JamParticipantDirectoryProvider({
  roster,
  children,
}: {
  roster: readonly JamParticipant[]
  children: ReactNode
}) {
  const { dbUser } = useAuth()
  // Keeps the same map until the roster or the account changes; a new one on each render would
  // render all readers of the context again.
  const directory = useMemo(() => buildJamDirectory(roster, dbUser), [roster, dbUser])
  return <DirectoryContext value={directory}>{children}</DirectoryContext>
}

export const useJamDirectory = (): JamDirectory => useContext(DirectoryContext)

export const useJamParticipant = (userId?: string | null): JamPerson | undefined =>
  useJamDirectory().get(userId ?? '')

/** What the tile of a participant says. */
export const participantLabel = (
  person: JamPerson | undefined,
  { name, identity }: Pick<Participant, 'name' | 'identity'>,
): string => person?.name || name?.trim() || identity || 'Participant'
