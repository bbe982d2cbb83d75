import { useCallback, useEffect, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useInterval } from '@/core/clock'
import { useUserEvents } from '@/core/realtime/user-events'
import { useWebSocket } from '@/core/realtime/web-socket-provider'

/** Whether agents can work in the user's own Chrome now. */
interface ChromeExecutorStatus {
  online: boolean
  sessionId?: string
  /** The backend has told, or there is nothing to ask. */
  ready: boolean
  error?: string
}

const UNKNOWN: ChromeExecutorStatus = { online: false, ready: false }
const OFF: ChromeExecutorStatus = { online: false, ready: true }

const isSame = (one: ChromeExecutorStatus, other: ChromeExecutorStatus): boolean =>
  one.online === other.online &&
  one.sessionId === other.sessionId &&
  one.ready === other.ready &&
  one.error === other.error

export function useChromeExecutorStatus(enabled = true): ChromeExecutorStatus & { refresh: () => void } {
  const { activeWorkspaceId: companyId } = useAuth()
  const isActive = enabled && companyId !== null
  const { sendRaw, isConnected } = useWebSocket()
  const [known, setKnown] = useState({ companyId, status: UNKNOWN })

  const refresh = useCallback(() => {
    if (isActive) sendRaw({ type: 'chrome_executor_status' })
  }, [isActive, sendRaw])
  const isAsking = isActive && isConnected
  useEffect(() => {
    if (isAsking) refresh()
  }, [isAsking, refresh])
  useInterval(refresh, 60_000, { enabled: isAsking })

  useUserEvents({
    companyId,
    enabled: isActive,
    onChromeExecutorStatus: ({ online, session_id, error }) => {
      const status: ChromeExecutorStatus = error
        ? { ...OFF, error }
        : { online: Boolean(online), ready: true, ...(session_id && { sessionId: session_id }) }
      setKnown((known) =>
        known.companyId === companyId && isSame(known.status, status) ? known : { companyId, status },
      )
    },
  })
  const status = known.companyId === companyId ? known.status : UNKNOWN
  return { ...(isActive ? status : OFF), refresh }
}
