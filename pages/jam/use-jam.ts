/** The call of a channel or a direct message, as its page shows it: the call itself runs in a window of its own. */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { jamsApi } from '@/core/endpoints/jams'
import { useCompanyEvents } from '@/core/realtime/company-events'
import type { JamUpdateEvent } from '@/core/realtime/event-frames'
import { useUserEvents } from '@/core/realtime/user-events'
import type { Jam } from '@/core/records'
import { focusJamWindow, isJamPopupOpen, openJamPopup } from './call-windows'

type Kind = Jam['anchor_type']

interface JamOptions {
  companyId: string | null
  id: string | null
  enabled?: boolean
}

/** The call after something has happened to it; null when it is over. */
export function jamAfterUpdate(jam: Jam | null, update: JamUpdateEvent): Jam | null {
  if (update.status !== 'active' || !update.jam_id) return null
  const { jam_id: id, left_by: _leftBy, ...fields } = update
  const room = jam ?? { sfu_provider: 'livekit', sfu_room_name: '', created_at: update.started_at ?? '' }
  return { ...room, ...fields, id } as Jam
}

/** Nobody tells when a window is closed. */
const watchWindows = (onChange: () => void) => {
  const timer = setInterval(onChange, 1000)
  return () => clearInterval(timer)
}

function useJam(kind: Kind, { companyId, id, enabled = true }: JamOptions) {
  const { dbUser } = useAuth()
  const isEnabled = enabled && id !== null
  const [activeJam, setActiveJam] = useState<Jam | null>(null)
  const [error, setError] = useState<string | null>(null)

  useEffect(() => {
    if (!isEnabled) return undefined
    let isCurrent = true
    const show = (jam: Jam | null) => {
      if (isCurrent) setActiveJam(jam)
    }
    const read = kind === 'dm' ? jamsApi.getDMJam : jamsApi.getTopicJam
    read(id).then(show, () => show(null))
    return () => {
      isCurrent = false
      setActiveJam(null)
    }
  }, [isEnabled, kind, id])
  const onJamUpdate = (update: JamUpdateEvent) => {
    if (update.anchor_type === kind && update.anchor_id === id)
      setActiveJam((jam) => jamAfterUpdate(jam, update))
  }
  useCompanyEvents({ companyId, onJamUpdate })
  useUserEvents({ companyId, enabled: kind === 'dm', onJamUpdate })

  const isWindowOpen = useSyncExternalStore(watchWindows, () => isEnabled && isJamPopupOpen(kind, id))

  const isListed = activeJam?.participants?.some(({ user_id }) => user_id === dbUser?.id) ?? false
  const openWindow = (): boolean => id !== null && openJamPopup(kind, id) !== null
  return {
    activeJam,
    inCall: isListed || isWindowOpen,
    error,
    /** The window that opens starts the call, or joins it. */
    startOrJoin: (): void => setError(openWindow() ? null : 'Allow pop-ups to join jams.'),
    openJamWindow: (): boolean => (id !== null && focusJamWindow(kind, id)) || openWindow(),
  }
}

export type ConversationJam = ReturnType<typeof useJam>

export const useTopicJam = ({
  topicId,
  ...options
}: Omit<JamOptions, 'id'> & { topicId: string | null }): ConversationJam =>
  useJam('topic', { ...options, id: topicId })

export const useDMJam = ({
  dmId,
  ...options
}: Omit<JamOptions, 'id'> & { dmId: string | null }): ConversationJam =>
  useJam('dm', { ...options, id: dmId })
