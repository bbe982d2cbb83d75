/** Opens the user's notification inbox, and hands it to the desktop host for the time when no page shows. */
import { INBOX_SOCKET } from '@host/notifications/inbox-link'
import { Novu } from '@novu/js'
import { useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { deployment } from '@/core/config'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { desktopBridge } from '@/core/desktop/bridge'
import { notificationsApi } from '@/core/endpoints/notifications'
import { queryKeys } from '@/core/query/query-keys'
import { InboxActivity } from './inbox-activity'
import { InboxFeed } from './inbox-feed'
import { useInboxStore } from './inbox-store'
import {
  askNotificationPermissionIfDefault,
  isDesktopNotificationsEnabled,
  isPageVisible,
} from './native-notification'

const { inboxAppId, inboxApiUrl, inboxSocketUrl } = deployment

/** Without an address of its own the client would ask its maker's service. */
const isSetUp = Boolean(inboxAppId && inboxApiUrl && inboxSocketUrl)

/**
 * Pause before the session is asked for again after an error.
 */
const RETRY_MS = 30_000

async function fetchSession() {
  try {
    const answer = await notificationsApi.getSession()
    // Both are needed. An answer that lacks one ends as null, which the query takes for a success:
    // the inbox then counts as missing, and the interval doesn't ask again.
    if (answer?.subscriber_id && answer.subscriber_hash)
      return { subscriberId: answer.subscriber_id, subscriberHash: answer.subscriber_hash }
  } catch (error) {
    console.error('[novu] failed to fetch inbox session', error)
    // Thrown on, so that the query gets the status 'error' on which `refetchInterval` depends.
    throw error
  }
  console.warn('[novu] session response missing subscriber_id or subscriber_hash')
  return null
}

/** How the inbox service knows the user in this workspace. */
function useInboxSession() {
  const userId = useAuth().dbUser?.id
  const { data, status, refetch } = useWorkspaceQuery({
    // Workspace and user are both in the key, so a session is not reused for another pair of them.
    queryKey: (workspace) => queryKeys.notifications.session(workspace, userId),
    queryFn: fetchSession,
    enabled: isSetUp && Boolean(userId),
    staleTime: Infinity,
    refetchInterval: ({ state }) => (state.status === 'error' ? RETRY_MS : undefined),
  })
  // While the query is pending, nothing is called missing yet; that covers the time in which the
  // user isn't known. Without a set-up it is missing at once. Spreading null or undefined leaves
  // both subscriber fields undefined, which the hooks below check.
  return { ...data, isMissing: !isSetUp || (!data && status !== 'pending'), refetch }
}

function useInboxFeed({
  subscriberId,
  subscriberHash,
  isMissing,
  refetch,
}: ReturnType<typeof useInboxSession>) {
  useEffect(() => {
    if (isMissing) useInboxStore.setState({ status: 'off' })
    if (!subscriberId || !subscriberHash) return undefined
    // Gets a function instead of a client, because the feed makes a new client each time it opens.
    const feed = new InboxFeed(
      () =>
        new Novu({
          applicationIdentifier: inboxAppId,
          subscriberId,
          subscriberHash,
          apiUrl: inboxApiUrl,
          socketUrl: inboxSocketUrl,
          socketOptions: INBOX_SOCKET,
          useCache: false,
        }),
      () => void refetch(),
    )
    feed.open()
    // Closing a feed puts the whole store back to its initial state, this id included, so it is
    // written anew for each feed.
    useInboxStore.setState({ subscriberId })
    return () => feed.close()
  }, [subscriberId, subscriberHash, isMissing, refetch])
}

/** The host notifies while the page is hidden, and only then. */
function useDesktopHandOff({ subscriberId, subscriberHash }: ReturnType<typeof useInboxSession>) {
  const workspaceName = useAuth().company?.name
  useEffect(() => {
    // In a browser there is no bridge, and a bridge may lack single methods: each is checked
    // before its use.
    const { setTrayNovuSession, setDesktopNotificationsEnabled } = desktopBridge() ?? {}
    if (!setTrayNovuSession) return undefined
    const tell = (session: Parameters<typeof setTrayNovuSession>[0]) =>
      setTrayNovuSession(session).catch((error: unknown) =>
        console.error('[novu] the desktop app did not take the inbox', error),
      )
    // Without a complete session the host is told null, so that it doesn't keep an earlier one.
    if (!subscriberId || !subscriberHash) {
      void tell(null)
      return undefined
    }
    void setDesktopNotificationsEnabled?.(isDesktopNotificationsEnabled())
    void tell({
      applicationIdentifier: inboxAppId,
      subscriberId,
      subscriberHash,
      apiUrl: inboxApiUrl,
      socketUrl: inboxSocketUrl,
      workspaceName,
      pageOrigin: location.origin,
    })
    // Runs also when only the workspace's name changes: the host hears null first, then the
    // session with the new name.
    return () => void tell(null)
  }, [subscriberId, subscriberHash, workspaceName])

  useEffect(() => {
    const { setRendererVisible } = desktopBridge() ?? {}
    if (!setRendererVisible) return undefined
    const report = () => void setRendererVisible(isPageVisible())
    // The event tells only of changes, so the state at the start is reported by hand.
    report()
    document.addEventListener('visibilitychange', report)
    return () => document.removeEventListener('visibilitychange', report)
  }, [])
}

async function askForPermission(): Promise<void> {
  console.info('[novu] notification permission on launch:', await askNotificationPermissionIfDefault())
  try {
    // Gives undefined where there is no bridge or no such method, and then nothing is logged.
    const answer = await desktopBridge()?.ensureNotificationPermission?.()
    if (answer) console.info('[novu] notifications of the desktop are supported:', answer.supported)
  } catch (error) {
    console.warn('[novu] ensureNotificationPermission failed', error)
  }
}

/**
 * `void` keeps the promise from React, which would take a returned value for the cleanup.
 */
const useNotificationPermissionOnLaunch = () => useEffect(() => void askForPermission(), [])

export function InboxConnection() {
  const session = useInboxSession()
  useInboxFeed(session)
  useDesktopHandOff(session)
  useNotificationPermissionOnLaunch()
  // What is history in one inbox says nothing about the next, which may not be there yet.
  const subscriberId = useInboxStore((inbox) => inbox.subscriberId)
  // After a switch the session already has the new id while the store still has the old one, until
  // the effect has replaced the feed. Nothing is rendered in between, and the key then mounts the
  // activity afresh.
  return subscriberId && subscriberId === session.subscriberId ? <InboxActivity key={subscriberId} /> : null
}
