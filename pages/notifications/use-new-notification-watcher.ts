/** Raises what is new in the inbox where the user sees it: in the page, on the desktop, or on both. */
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { createNewNotifications } from '@host/notifications/new-notifications'
import { followAttention, hasAttention } from '@/core/attention'
import { useAuth } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { useOrgUsers } from '@/core/data/shared-lists'
import { isDesktopApp } from '@/core/desktop/bridge'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useLatest } from '@/core/use-latest'
import { useOpenChatSessions } from '@/chat/engine/open-chat-sessions'
import { useMentionDisplayLookups } from '@/chat/mentions/mention-lookups'
import { invalidateIntegrationConnections } from '@/integrations/use-integration-connections'
import { markNotificationRead } from './inbox'
import { isInboxItemDecided } from './inbox-item'
import { useInboxSections } from './inbox-sections'
import { useInboxStore } from './inbox-store'
import { isPageVisible, showNativeNotification, useNotificationClick } from './native-notification'
import {
  concernsSession,
  type InboxNotification,
  notificationsForOpenSessions,
  parseNotificationBody,
} from './notification-body'
import { needsActorResolution } from './notification-kinds'
import { buildNativeNotificationContent, type NativeNotificationContent } from './notification-texts'
import { useOpenLater, useOpenNotification } from './use-open-notification'
import { isWatchedElsewhere, useWatchedHere } from './watched-elsewhere'

export interface IncomingNotification extends NativeNotificationContent {
  notificationId: string
}

/** Marks as read what the user reads in its conversation, and what has been decided there. */
function useAutoRead(isActive: boolean): void {
  const notifications = useInboxStore((inbox) => inbox.notifications)
  const openSessions = useOpenChatSessions(({ ids }) => ids)
  const { updates, details } = useInboxSections()
  const marked = useRef(new Set<string>())
  useEffect(() => {
    const decided = updates.filter(({ id, isRead }) => !isRead && isInboxItemDecided(details.get(id) ?? {}))
    const seen = isActive ? notificationsForOpenSessions(notifications, openSessions) : []
    for (const { id } of [...decided, ...seen]) {
      if (marked.current.has(id)) continue
      marked.current.add(id)
      // One that could not be marked has its turn when the inbox tells of something again.
      void markNotificationRead(id).then((isRead) => isRead || marked.current.delete(id))
    }
  }, [isActive, notifications, openSessions, updates, details])
}

/** Somebody asks for access to a connection, or has got it: wherever connections are listed, it shows. */
function followAccess(fresh: readonly InboxNotification[]): void {
  if (!fresh.some((one) => parseNotificationBody(one)?.kind.startsWith('integration_access'))) return
  const { activeWorkspaceId } = authState.getState()
  const { mine, accessRequests } = queryKeys.integrations
  for (const keyOf of [mine, accessRequests])
    void queryClient.invalidateQueries({ queryKey: keyOf(activeWorkspaceId) })
  invalidateIntegrationConnections()
}

/** Who can't be read is named no better later. */
function useNotificationOrgUsers(): { loaded: boolean } {
  const { isSuccess, isError } = useOrgUsers()
  return { loaded: isSuccess || isError }
}

const noteBaseline = (count: number) =>
  console.info('[native-notification-watcher] baseline set —', count, 'existing notifications')

export function useNewNotificationWatcher() {
  const { company } = useAuth()
  const names = useMentionDisplayLookups()
  const { loaded: areUsersLoaded } = useNotificationOrgUsers()
  const open = useOpenNotification()
  const [incoming, setIncoming] = useState<IncomingNotification | null>(null)
  const dismissIncoming = () => setIncoming(null)
  const openNotification = (id?: string) => {
    dismissIncoming()
    open(id)
  }
  useNotificationClick(openNotification)
  const openLater = useOpenLater(openNotification)
  const isActive = useSyncExternalStore(followAttention, hasAttention)
  useAutoRead(isActive)
  const { subscriberId, status, notifications } = useInboxStore()
  useWatchedHere(subscriberId, isActive)

  const latest = useLatest((notification: InboxNotification) => {
    // The user has read it elsewhere, or is reading it.
    if (notification.isRead) return
    if (hasAttention() && concernsSession(notification, useOpenChatSessions.getState().ids)) return
    const content = buildNativeNotificationContent(notification, company?.name, names)
    if (isPageVisible()) setIncoming({ ...content, notificationId: notification.id })
    // The desktop host notifies while no page shows.
    else if (isDesktopApp()) return
    if (hasAttention()) return
    const onClick = openLater(notification)
    void isWatchedElsewhere(subscriberId).then((isSeen) => {
      if (!isSeen) showNativeNotification(content, onClick, notification.id)
    })
  })

  const [findNew] = useState(() => createNewNotifications(noteBaseline))
  /** They name nobody before the people of the workspace are known. */
  const held = useRef<InboxNotification[]>([])
  useEffect(() => {
    const fresh = status === 'ready' ? findNew(notifications) : []
    if (fresh.length > 0) console.info('[native-notification-watcher]', fresh.length, 'new notification(s)')
    followAccess(fresh)
    const waiting = [...held.current.splice(0), ...fresh]
    for (const notification of waiting) {
      if (!areUsersLoaded && needsActorResolution(notification)) held.current.push(notification)
      else latest()(notification)
    }
  }, [status, notifications, findNew, areUsersLoaded, latest])

  // Whoever has opened the conversation meanwhile reads it there, below the toast.
  const isRead = notifications.some(({ id, isRead }) => isRead && id === incoming?.notificationId)
  return { incoming: isRead ? null : incoming, openNotification, dismissIncoming }
}
