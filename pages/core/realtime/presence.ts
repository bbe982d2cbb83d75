import { useSyncExternalStore } from 'react'
import { createAtomStore } from '../stores/atom-store'
import type { RealtimeFrame } from './frame-routes'

type UserIds = ReadonlySet<string>

const NOBODY: UserIds = new Set()

/** The same set when the frame changes nothing or speaks of another workspace. */
export function applyPresenceFrame(online: UserIds, frame: RealtimeFrame, companyId: string): UserIds {
  const { type, company_id: company, user_id: userId, user_ids: userIds } = frame
  if (typeof company === 'string' && company !== companyId) return online
  if (type === 'online_users' && Array.isArray(userIds)) {
    return new Set(userIds.filter((id) => typeof id === 'string'))
  }
  if (type !== 'user_presence' || typeof userId !== 'string') return online
  const isOnline = frame.online === true
  if (online.has(userId) === isOnline) return online
  return new Set(isOnline ? [...online, userId] : [...online].filter((id) => id !== userId))
}

interface PresenceState {
  onlineUserIds: UserIds
  applyFrame: (frame: RealtimeFrame, companyId: string) => void
  reset: () => void
}

/** Who of the active workspace is online. */
export const presenceStore = createAtomStore<PresenceState>((setState, getState) => {
  const show = (onlineUserIds: UserIds) => {
    if (onlineUserIds !== getState().onlineUserIds) setState({ onlineUserIds })
  }
  return {
    onlineUserIds: NOBODY,
    applyFrame: (frame, companyId) => show(applyPresenceFrame(getState().onlineUserIds, frame, companyId)),
    reset: () => show(NOBODY),
  }
})

const followNetwork = (onChange: () => void) => {
  const listening = new AbortController()
  addEventListener('online', onChange, listening)
  addEventListener('offline', onChange, listening)
  return () => listening.abort()
}

/** Whether this computer is in a network at all: a connection that has died silently is found out much later. */
export const useHasNetwork = (): boolean => useSyncExternalStore(followNetwork, () => navigator.onLine)

export const useOnlineUserIds = (): UserIds => presenceStore((state) => state.onlineUserIds)
