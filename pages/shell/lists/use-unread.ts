/*
 * Ties the unread counts to the active workspace and reports reads according to whether there is a
 * connection.
 */
import { useEffect, useLayoutEffect } from 'react'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { isCurrent, useLoadTarget } from '@/workspace/lists/load-target'
import { forgetToldReads, forgetUnread, loadUnread, tellReads } from '@/workspace/lists/unread'

/** Knows what is unread in the active workspace, also after a lost connection. */
export function useUnread(): void {
  const target = useLoadTarget()
  const companyId = target?.companyId
  // Forgets in the cleanup, so when the workspace changes or the layout goes. A new target within
  // the same workspace loads again without forgetting first.
  useLayoutEffect(() => (companyId ? forgetUnread : undefined), [companyId])
  useEffect(() => {
    if (target) void loadUnread(() => isCurrent(target))
  }, [target])
  const { isConnected } = useWebSocket()
  useEffect(() => {
    if (isConnected) tellReads()
    else forgetToldReads()
  }, [isConnected])
}
