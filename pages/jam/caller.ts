/*
 * Finds the name and picture to show for whoever started a call. The participant with the host's
 * role goes first, then the one whose id is started_by; without a name, a fallback is given that
 * still carries started_by.
 */
import type { Jam } from '@/core/records'

interface Caller {
  name: string
  userId: string | undefined
  imageKey: string | null | undefined
  /** The service doesn't tell who it is. */
  isFallback: boolean
}

/** Who has started a call. */
export function callerOf(jam: Pick<Jam, 'participants' | 'started_by'> | null): Caller {
  const participants = jam?.participants ?? []
  const host =
    participants.find(({ role }) => role === 'host') ??
    participants.find(({ user_id }) => user_id === jam?.started_by)
  // A name of nothing but spaces becomes empty and leads to the fallback, as does a jam that is
  // null.
  const name = host?.name?.trim()
  return host && name
    ? { name, userId: host.user_id, imageKey: host.profile_image_url, isFallback: false }
    : { name: 'A teammate', userId: jam?.started_by, imageKey: null, isFallback: true }
}
