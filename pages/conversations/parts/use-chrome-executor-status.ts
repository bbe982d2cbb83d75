import { useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useInterval } from '@/core/clock'
import { useUserEvents } from '@/core/realtime/user-events'
import { useWebSocket } from '@/core/realtime/web-socket-provider'

/** Whether agents can work in the user's own Chrome now, as far as the backend has told. */
export function useChromeExecutorStatus(): { online: boolean } {
  const { activeWorkspaceId: companyId } = useAuth()
  const { sendRaw, isConnected } = useWebSocket()
  useInterval(() => sendRaw({ type: 'chrome_executor_status' }), 60_000, {
    enabled: companyId !== null && isConnected,
    immediate: true,
  })

  /** The workspace in which it is. */
  const [onlineIn, setOnlineIn] = useState<string | null>(null)
  useUserEvents({
    companyId,
    onChromeExecutorStatus: ({ online, error }) => setOnlineIn(online && !error ? companyId : null),
  })
  return { online: companyId !== null && onlineIn === companyId }
}
