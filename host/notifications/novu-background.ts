/**
 * The background client of the notification inbox: it keeps the unread badge, and notifies while no page shows. The
 * pages hand it their inbox session; it never holds anybody's sign-in.
 */
import type { Novu } from '@novu/js'

import type { BackgroundInboxSession } from '../bridge'
import { asNotification, extractUnreadCount, formatOsNotification } from './inbox-news'
import type { LiveNotification } from './inbox-news'
import { INBOX_SOCKET, InboxLink } from './inbox-link'
import { createNewNotifications } from './new-notifications'
import { notify } from './notify'
import type { DesktopRuntime, NativeImage, Notification } from '../runtime/runtime'

export type NovuBackground = ReturnType<typeof createNovuBackground>

type InboxClient = Pick<Novu, 'on' | 'notifications' | 'socket'>

interface NovuBackgroundOptions {
  runtime: DesktopRuntime
  onUnreadCount(count: number): void
  onNotificationClick(notificationId: string): void
  getIcon(): NativeImage
  isWindowVisible(): boolean
  isDesktopEnabled(): boolean
  openClient?: (session: BackgroundInboxSession) => Promise<InboxClient>
}

/** One session from its start to its end; what is answered after that concerns nobody. */
interface Watch {
  readonly session: BackgroundInboxSession
  readonly link: InboxLink<InboxClient>
  /** What was there at the start, and all that came since. */
  readonly seenIds: Set<string>
  readonly findNew: ReturnType<typeof createNewNotifications>
  baselineReady: boolean
  pendingBeforeBaseline: LiveNotification[]
  /** The latest word on how much is unread. */
  countings: number
}

const LATEST = 50

/** The client's errors hold whole sockets. */
const reasonOf = (error: unknown): unknown => (error instanceof Error ? error.message : error)

function decideBackgroundOsShow(
  { id }: Pick<LiveNotification, 'id'>,
  seenIds: ReadonlySet<string>,
  baselineReady: boolean,
): 'skip' | 'queue' | 'show' {
  if (!id || seenIds.has(id)) return 'skip'
  return baselineReady ? 'show' : 'queue'
}

/** Loaded when somebody has signed in: the start of the application doesn't wait for it. */
async function openNovu(session: BackgroundInboxSession): Promise<InboxClient> {
  const { Novu } = await import('@novu/js')
  const { pageOrigin, workspaceName: _, ...service } = session
  return new Novu({
    ...service,
    socketOptions: { ...INBOX_SOCKET, ...(pageOrigin?.trim() && { extraHeaders: { Origin: pageOrigin } }) },
    useCache: false,
  })
}

/** Idle until it is given a session. */
export function createNovuBackground({ runtime, openClient = openNovu, ...host }: NovuBackgroundOptions) {
  const activeOsNotifications = new Set<Notification>()
  let watch: Watch | null = null
  let unreadCount = 0
  let isNotSupportedLogged = false

  function setUnreadCount(count: number) {
    unreadCount = Math.max(0, count)
    host.onUnreadCount(unreadCount)
  }

  // What has come

  function emitOs(own: Watch, notification: LiveNotification) {
    own.seenIds.add(notification.id)
    // The pages show it, or another device has.
    if (host.isWindowVisible() || !host.isDesktopEnabled() || notification.isRead) return
    const { title, subtitle, body } = formatOsNotification(notification, own.session.workspaceName)
    // Only macOS has a line for the subtitle.
    const texts = runtime.facts.platform === 'darwin' ? { subtitle, body } : { body: `${subtitle}\n${body}` }
    const shown = notify(runtime, { title, ...texts, icon: host.getIcon() }, () =>
      host.onNotificationClick(notification.id),
    )
    if (shown) {
      activeOsNotifications.add(shown)
      shown.on('close', () => activeOsNotifications.delete(shown))
    } else {
      if (!isNotSupportedLogged) console.log('[novu-background] Notification is not supported on this OS')
      isNotSupportedLogged = true
    }
  }

  function take(own: Watch, notification: LiveNotification) {
    const decision = decideBackgroundOsShow(notification, own.seenIds, own.baselineReady)
    if (decision === 'queue') own.pendingBeforeBaseline.push(notification)
    else if (decision === 'show') emitOs(own, notification)
  }

  // What the service is asked

  /** The first list is what was there before. Later ones tell what came while the socket was away. */
  async function readLatest(own: Watch, client: InboxClient) {
    const { data, error } = await client.notifications.list({ limit: LATEST })
    if (own.link.client !== client) return
    if (data) {
      own.link.failures = 0
      for (const notification of own.findNew(data.notifications).map(asNotification))
        if (notification) emitOs(own, notification)
    } else askLater(own, client, '[novu-background] baseline list failed', error)
    own.baselineReady = true
    for (const notification of own.pendingBeforeBaseline.splice(0)) take(own, notification)
  }

  async function countUnread(own: Watch, client: InboxClient) {
    const counting = ++own.countings
    const answer = await client.notifications.count({ read: false })
    if (own.link.client !== client || own.countings !== counting) return
    if (answer.error) askLater(own, client, '[novu-background] initial count failed', answer.error)
    else setUnreadCount(extractUnreadCount(answer) ?? 0)
  }

  // The connection

  /** The session and the socket may be well all the time, and would have nothing asked again. */
  function askLater(own: Watch, client: InboxClient, problem: string, error: unknown) {
    // Once for the list and once for the count, however long it lasts.
    if (own.link.failures < 2) console.warn(problem, reasonOf(error))
    own.link.tryLater(() => ask(own, client))
  }

  function ask(own: Watch, client: InboxClient) {
    void readLatest(own, client)
    void countUnread(own, client)
  }

  async function connect(own: Watch) {
    try {
      const client = await openClient(own.session)
      if (watch === own) follow(own, client)
      else void client.socket.disconnect()
    } catch (error) {
      console.error('[novu-background] failed to construct Novu client', error)
    }
  }

  function follow(own: Watch, client: InboxClient) {
    let isSocketFailureLogged = false
    const onSession = (error: unknown) => {
      if (!error) console.log('[novu-background] session initialized')
      else if (own.link.failures === 0)
        console.warn('[novu-background] session initialize failed', reasonOf(error))
    }
    const onSocket = (error: unknown) => {
      if (!error) console.log('[novu-background] socket connected')
      else if (!isSocketFailureLogged)
        console.warn('[novu-background] socket connect failed', reasonOf(error))
      isSocketFailureLogged = Boolean(error)
      // After a failure too: it doesn't say whether the session has ended, and a refused answer does.
      ask(own, client)
    }
    own.link.follow(client, { onSession, onSocket }, [
      client.on('notifications.notification_received', (payload) => {
        const notification = asNotification(payload)
        if (notification) take(own, notification)
        else console.warn('[novu-background] notification_received (unparsed)')
      }),
      client.on('notifications.unread_count_changed', (payload) => {
        const count = extractUnreadCount(payload)
        if (count === null) return
        own.countings++
        setUnreadCount(count)
      }),
    ])
    ask(own, client)
  }

  function stop() {
    watch?.link.close()
    watch = null
    setUnreadCount(0)
    for (const notification of activeOsNotifications) notification.close()
    activeOsNotifications.clear()
  }

  return {
    start(session: BackgroundInboxSession): void {
      stop()
      const { applicationIdentifier, subscriberId, subscriberHash, apiUrl, socketUrl } = session
      // Without an address of its own the client would ask its maker's service.
      if (!applicationIdentifier || !subscriberId || !subscriberHash || !apiUrl || !socketUrl) {
        console.warn('[novu-background] incomplete session; not starting')
        return
      }
      const seenIds = new Set<string>()
      const noteBaseline = (count: number) =>
        console.log(`[novu-background] baseline set — ${count} existing notification(s)`)
      const own: Watch = {
        session,
        link: new InboxLink(() => void connect(own)),
        seenIds,
        findNew: createNewNotifications(noteBaseline, seenIds),
        baselineReady: false,
        pendingBeforeBaseline: [],
        countings: 0,
      }
      watch = own
      void connect(own)
    },
    stop,
    /** Marks every notification as read; fails when the service does. */
    async clearAll(): Promise<void> {
      const own = watch
      if (!own?.link.client) return
      const { error } = await own.link.client.notifications.readAll()
      if (error) {
        console.error('[novu-background] readAll failed', error)
        throw error
      }
      if (watch === own) setUnreadCount(0)
    },
    getUnreadCount: (): number => unreadCount,
  }
}
