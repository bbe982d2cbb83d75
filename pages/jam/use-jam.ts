/** The call of a channel or a direct message: what is known of it, and the user's part in it. */
import { useMemo, useState, useSyncExternalStore } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { isUser } from '@/core/accounts/user-key'
import { trackEvent } from '@/core/analytics'
import { noteJamUpdate } from '@/core/data/jams'
import { type JamJoinSession, jamsApi } from '@/core/endpoints/jams'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { useCompanyEvents } from '@/core/realtime/company-events'
import type { JamUpdateEvent } from '@/core/realtime/event-frames'
import { useUserEvents } from '@/core/realtime/user-events'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import type { Jam } from '@/core/records'
import { useChange } from '@/core/use-change'
import { useLatest } from '@/core/use-latest'
import { useWork } from '@/ui/use-work'
import { closeJamPopup, focusJamWindow, isJamPopupOpen, openJamPopup, watchCallWindows } from './call-windows'

type Kind = Jam['anchor_type']

interface JamOptions {
  companyId: string | null
  id: string | null
  enabled?: boolean
  /** The call runs in a window of its own, which this page only opens and watches. False in that window. */
  popup?: boolean
}

const requests = {
  dm: { read: jamsApi.getDMJam, startOrJoin: jamsApi.startOrJoinDM },
  topic: { read: jamsApi.getTopicJam, startOrJoin: jamsApi.startOrJoinTopic },
}

function useActiveJam(companyId: string | null, kind: Kind, id: string | null) {
  const query = useMemo(
    () => ({
      queryKey: queryKeys.jams.running(companyId, kind, id),
      queryFn: async () => ({ jam: id === null ? null : await requests[kind].read(id) }),
      retry: false,
    }),
    [companyId, kind, id],
  )
  const { data } = useCachedQuery({ ...query, staleTime: 0, enabled: id !== null })

  /** An answer that is under way is older. */
  const setActiveJam = (jam: Jam | null) => {
    void queryClient.cancelQueries({ queryKey: query.queryKey, exact: true })
    queryClient.setQueryData(query.queryKey, { jam })
  }
  /** Answers the call that runs now; undefined when the service doesn't tell, and what was known stays. */
  const refreshActive = (): Promise<Jam | null | undefined> =>
    queryClient.readAgain(query).then(
      ({ jam }) => jam,
      () => undefined,
    )
  return { activeJam: (id !== null && data?.jam) || null, setActiveJam, refreshActive }
}

export function useJam(kind: Kind, { companyId, id, enabled = true, popup = true }: JamOptions) {
  const { dbUser } = useAuth()
  const { activeJam, setActiveJam, refreshActive } = useActiveJam(companyId, kind, enabled ? id : null)
  const [joinSession, setJoinSession] = useState<JamJoinSession | null>(null)
  const { running, failure, setFailure, run } = useWork<'start' | 'end'>()

  const onJamUpdate = (update: JamUpdateEvent) => {
    if (update.anchor_type !== kind || update.anchor_id !== id) return
    noteJamUpdate(companyId, update)
    if (update.status !== 'active')
      setJoinSession((session) => (session?.jam.id === update.jam_id ? null : session))
  }
  useCompanyEvents({ companyId, onJamUpdate })
  useUserEvents({ companyId, enabled: kind === 'dm', onJamUpdate })

  // Something may have happened while the connection was lost, and the user's own call may have ended.
  const { reconnectEpoch } = useWebSocket()
  useChange(reconnectEpoch, async () => {
    const running = await refreshActive()
    if (running === undefined || running?.id === joinSession?.jam.id) return
    setJoinSession((session) => (session === joinSession ? null : session))
  })

  const isWindowOpen = useSyncExternalStore(
    watchCallWindows,
    () => popup && enabled && id !== null && isJamPopupOpen(kind, id),
  )
  const currentJamId = useLatest((joinSession?.jam ?? activeJam)?.id)

  const startOrJoin = async (video = false): Promise<void> => {
    if (id === null) return
    if (popup) {
      setFailure(openJamPopup(kind, id) ? undefined : 'Allow pop-ups to join jams.')
      return
    }
    const start = async () => {
      const session = await requests[kind].startOrJoin(id, { video })
      setJoinSession(session)
      setActiveJam(session.jam)
      trackEvent('jam_started', { surface: kind, video })
    }
    await run('start', start, 'Could not start jam')
  }

  const leave = async (): Promise<void> => {
    if (popup && id !== null) closeJamPopup(kind, id)
    const jamId = currentJamId()
    setJoinSession(null)
    if (!jamId) {
      setActiveJam(null)
      return
    }
    await jamsApi.leave(jamId).then(
      () => trackEvent('jam_left', { surface: kind }),
      () => {}, // The media room tells the service too that its participant has gone.
    )
    await refreshActive()
  }

  const endForAll = async (): Promise<boolean> => {
    const jamId = currentJamId()
    if (!jamId) return false
    let isEnded = false
    const end = async () => {
      await jamsApi.end(jamId).catch(async (failure: unknown) => {
        const running = await refreshActive()
        // Only the answer was lost where it runs no longer.
        if (running === undefined || running?.id === jamId) throw failure
      })
      if (popup && id !== null) closeJamPopup(kind, id)
      setJoinSession(null)
      setActiveJam(null)
      isEnded = true
    }
    await run('end', end, 'Could not end jam')
    return isEnded
  }

  const isListed = activeJam?.participants?.some(({ user_id }) => isUser(dbUser, user_id)) ?? false
  return {
    activeJam,
    joinSession,
    inCall: isListed || (popup ? isWindowOpen : joinSession !== null),
    isStarting: running === 'start',
    error: failure ?? null,
    /** Opens the call's window, which starts the call or joins it; in that window it does so itself. */
    startOrJoin,
    /** Brings the call's window forward, or opens it. */
    openJamWindow: (): boolean =>
      id !== null && (focusJamWindow(kind, id) || openJamPopup(kind, id) !== null),
    leave,
    /** Answers whether the call has ended. */
    endForAll,
    setJoinSession,
    refreshActive,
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
