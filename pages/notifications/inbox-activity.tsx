/*
 * Keeps the screen in step with the inbox store while one inbox is open. Company events make it
 * load the list again when a listed thread or jam was settled, the waiting items put pending marks
 * on their threads, and what comes in is shown as a toast. The two hooks that return nothing run
 * beside the toast, so they work also while none is shown.
 */
import { useEffect } from 'react'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { useAuth } from '@/core/accounts/auth-provider'
import { setThreadPendingApproval } from '@/workspace/lists/thread-marks'
import { useInvalidateNotifications } from './inbox'
import { useInboxSections } from './inbox-sections'
import { useInboxStore } from './inbox-store'
import { IncomingNotificationToast } from './incoming-notification-toast'
import { notificationFields, parseNotificationBody } from './notification-body'
import { useNewNotificationWatcher } from './use-new-notification-watcher'

/**
 * Read at the moment of an event, without subscribing: the handlers see the current list, and no
 * render depends on it.
 */
const listed = () => useInboxStore.getState().notifications

/** What was decided in its conversation, or ended there, no longer waits in the inbox. */
function useSettledElsewhere(): void {
  const { activeWorkspaceId } = useAuth()
  const invalidate = useInvalidateNotifications()
  useCompanyEvents({
    companyId: activeWorkspaceId,
    onThreadPendingApproval: ({ tool_call_id: id }) => {
      // Without the check of `id`, an event that has none would match a notification that has none
      // either.
      if (id && listed().some((one) => notificationFields(one).tool_call_id === id)) void invalidate()
    },
    onJamUpdate: ({ anchor_id, status }) => {
      const tellsOfIt = (body: ReturnType<typeof parseNotificationBody>) =>
        body?.kind === 'jam_started' && body.target_id === anchor_id
      if (status !== 'active' && listed().some((one) => tellsOfIt(parseNotificationBody(one))))
        void invalidate()
    },
  })
}

/** Events tell what begins to wait: which threads have waited since before the page was loaded, the inbox knows. */
function useWaitingThreads(): void {
  const { needs, details } = useInboxSections()
  const waiting = needs.flatMap(({ id }) => (details.get(id)?.snapshot && details.get(id)?.thread_id) || [])
  // Text compares by value: b, a, b gives "a,b" each time, so the effect runs again only when the
  // set changes.
  const key = [...new Set(waiting)].toSorted().join()
  useEffect(() => {
    const mark = (isPending: boolean) => {
      // An empty key would split into one empty id.
      for (const threadId of key ? key.split(',') : []) setThreadPendingApproval(threadId, isPending)
    }
    mark(true)
    // From "a,b" to "b", both are unmarked first, then b is marked again.
    return () => mark(false)
  }, [key])
}

/** Tells the user what comes in. */
export function InboxActivity() {
  const { incoming, openNotification, dismissIncoming } = useNewNotificationWatcher()
  useSettledElsewhere()
  useWaitingThreads()
  return (
    incoming && (
      <IncomingNotificationToast
        key={incoming.notificationId}
        {...incoming}
        onOpen={() => openNotification(incoming.notificationId)}
        onDismiss={dismissIncoming}
      />
    )
  )
}
