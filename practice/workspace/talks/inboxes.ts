/**
 * The notification inboxes of the practice workspace, in memory: what the pages' inbox client asks over HTTP, and its
 * live events over socket.io. Each person has one inbox in each workspace.
 */
import { createHmac, randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'

import { Server } from 'socket.io'

import { Refusal } from '../http/call'
import { isoNow, newId, worldPart } from '../world'
import type { World } from '../world'

/** Where the client looks for its socket, at the service's origin. */
export const INBOX_SOCKET_PATH = '/socket.io/'

/** What a notification can be about. People turn each of them on and off. */
const workflows = {
  'approval-requested': 'Approval requested',
  'run-completed': 'Agent run completed',
  'run-failed': 'Agent run failed',
  'topic-mention': 'Mentions',
  'thread-message': 'Messages',
  'jam-started': 'Jams',
  'integration-access-requested': 'Access requested',
  'integration-access-approved': 'Access approved',
}

export type Workflow = keyof typeof workflows

interface News {
  workflow: Workflow
  subject: string
  body: object
  /** By it the workspace service knows what the notification is about. */
  transactionId: string
  createdAt?: string
  isRead?: boolean
}

type Channels = Record<string, boolean>

interface Preference {
  level: 'global' | 'template'
  workflow?: { id: string; identifier: string; name: string }
  enabled: boolean
  channels: Channels
}

interface Inbox {
  /** Newest first. */
  notifications: ReturnType<typeof newNotification>[]
  preferences: Preference[]
}

interface Filter {
  read?: boolean
}

const newPreference = (identifier?: Workflow): Preference => ({
  level: identifier ? 'template' : 'global',
  ...(identifier && { workflow: { id: `workflow-${identifier}`, identifier, name: workflows[identifier] } }),
  enabled: true,
  channels: { in_app: true, push: true },
})

const newNotification = (world: World, { body, subject, transactionId, ...given }: News) => ({
  id: newId(),
  transactionId,
  subject,
  body: JSON.stringify(body),
  data: {},
  isRead: given.isRead ?? false,
  isSeen: false,
  isArchived: false,
  isSnoozed: false,
  createdAt: given.createdAt ?? isoNow(world),
  channelType: 'in_app',
  severity: 'none',
})

/** The socket's events name the fields in their own way. The client passes over those without `archived`. */
const liveForm = (notification: Inbox['notifications'][number]) => {
  const { id, body, isRead, isSeen, isArchived, channelType, ...same } = notification
  return {
    ...same,
    _id: id,
    content: body,
    read: isRead,
    seen: isSeen,
    archived: isArchived,
    channel: channelType,
    cta: {},
  }
}

const matches =
  ({ read }: Filter) =>
  ({ isRead }: { isRead: boolean }) =>
    read === undefined || isRead === read

class Inboxes {
  private readonly inboxes = new Map<string, Inbox>()
  /** Who a session is of, by its token. */
  private readonly subscribers = new Map<string, string>()
  private readonly secret = randomBytes(32)
  /** Until when it refuses connections. */
  private closedUntil = 0
  /** It never listens: the service hands it the sockets that are for the inbox. */
  private readonly door = createServer()
  private readonly live = new Server(this.door, {
    path: INBOX_SOCKET_PATH,
    transports: ['websocket'],
    cors: { origin: '*' },
    serveClient: false,
  })

  constructor(private readonly world: World) {
    this.live.use((socket, next) => {
      const subscriber = this.subscribers.get(String(socket.handshake.query.token))
      if (Date.now() < this.closedUntil) next(new Error('Restarting'))
      else if (!subscriber) next(new Error('Unauthorized'))
      else {
        void socket.join(subscriber)
        next()
      }
    })
  }

  /** The workspace service hands it out with the subscriber's id, as a proof of who asks. */
  hashOf(subscriber: string): string {
    return createHmac('sha256', this.secret).update(subscriber).digest('hex')
  }

  openSession(subscriber: string, hash: string): { token: string } {
    if (hash !== this.hashOf(subscriber)) throw new Refusal(401, 'This subscriber is not known.')
    const token = newId()
    this.subscribers.set(token, subscriber)
    return { token }
  }

  requireSubscriber(authorization = ''): string {
    const subscriber = this.subscribers.get(authorization.replace(/^Bearer /, ''))
    if (!subscriber) throw new Refusal(401, 'The session of this inbox has ended.')
    return subscriber
  }

  list(subscriber: string, filter: Filter, after: string | null, limit: number) {
    const all = this.inboxOf(subscriber).notifications.filter(matches(filter))
    const start = all.findIndex(({ id }) => id === after) + 1
    const end = start + limit
    return { data: all.slice(start, end), hasMore: end < all.length, filter }
  }

  count(subscriber: string, filter: Filter): number {
    return this.inboxOf(subscriber).notifications.filter(matches(filter)).length
  }

  /** Marks one as read, or all. */
  read(subscriber: string, id?: string): object {
    const marked = this.inboxOf(subscriber).notifications.filter((one) => id === undefined || one.id === id)
    if (id !== undefined && marked.length === 0) throw new Refusal(404, 'There is no such notification.')
    for (const notification of marked) notification.isRead = true
    this.tellUnread(subscriber)
    return marked[0] ?? {}
  }

  preferences(subscriber: string): Preference[] {
    return this.inboxOf(subscriber).preferences
  }

  /** Of one workflow, or those that hold for all of them. */
  setChannels(subscriber: string, workflowId: string | undefined, channels: Channels): Preference {
    const preference = this.preferences(subscriber).find(({ workflow }) => workflow?.id === workflowId)
    if (!preference) throw new Refusal(404, 'There is no such kind of notification.')
    Object.assign(preference.channels, channels)
    return preference
  }

  notify(subscriber: string, news: News): void {
    const { notifications, preferences } = this.inboxOf(subscriber)
    const isWanted = preferences
      .filter(({ workflow }) => !workflow || workflow.identifier === news.workflow)
      .every(({ channels }) => channels.in_app)
    if (!isWanted) return
    const notification = newNotification(this.world, news)
    const place = notifications.findIndex(({ createdAt }) => createdAt <= notification.createdAt)
    notifications.splice(place < 0 ? notifications.length : place, 0, notification)
    this.live.to(subscriber).emit('notification_received', { message: liveForm(notification) })
    this.tellUnread(subscriber)
  }

  upgrade(request: IncomingMessage, stream: Duplex, head: Buffer): void {
    this.door.emit('upgrade', request, stream, head)
  }

  /** Ends the connections in good order, after which socket.io's clients stay away, and refuses others for a while. */
  restart(seconds: number): void {
    this.closedUntil = Date.now() + seconds * 1000
    this.live.disconnectSockets()
  }

  /** As a lost network does. */
  dropSockets(): void {
    for (const { conn } of this.live.sockets.sockets.values()) conn.close()
  }

  /** No token is good any longer. Who is connected stays so until the socket drops. */
  endSessions(): void {
    this.subscribers.clear()
  }

  close(): void {
    this.dropSockets()
    void this.live.close()
  }

  private inboxOf(subscriber: string): Inbox {
    const known = this.inboxes.get(subscriber)
    if (known) return known
    const kinds = Object.keys(workflows) as Workflow[]
    const inbox = { notifications: [], preferences: [newPreference(), ...kinds.map(newPreference)] }
    this.inboxes.set(subscriber, inbox)
    return inbox
  }

  private tellUnread(subscriber: string): void {
    const total = this.count(subscriber, { read: false })
    const counts = { total, severity: { high: 0, medium: 0, low: 0, none: total } }
    this.live.to(subscriber).emit('unread_count_changed', { counts })
  }
}

export const inboxes = worldPart((world) => new Inboxes(world))

export const subscriberOf = (companyId: string, userId: string): string => `${companyId}:${userId}`
