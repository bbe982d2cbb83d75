import type { Novu } from '@novu/js'
import { createAtomStore } from '@/core/stores/atom-store'
import type { InboxNotification } from './notification-body'

/** What the pages use of the inbox service's client. */
export type InboxClient = Pick<Novu, 'on' | 'notifications' | 'preferences' | 'socket'>

export interface Inbox {
  /** Whose inbox this is: a user's in one workspace. */
  subscriberId: string | null
  /** "off" where nobody is signed in to an inbox, or its service can't be reached. */
  status: 'loading' | 'ready' | 'off'
  /** Newest first: the latest ones, and the older ones that were asked for. */
  notifications: readonly InboxNotification[]
  hasMore: boolean
  /** Older ones, not among them, that may still wait for the user. */
  olderCandidates: readonly InboxNotification[]
  unreadCount: number
  /** Another one whenever the connection had to begin anew. */
  client: InboxClient | null
  refresh: () => void
  fetchMore: () => Promise<void>
  /** These two fail when the service does. */
  read: (id: string) => Promise<void>
  readAll: () => Promise<void>
}

const nothing = () => Promise.resolve()

/** The user's notification inbox, for every screen that shows some of it. `InboxFeed` keeps it true. */
export const useInboxStore = createAtomStore<Inbox>(() => ({
  subscriberId: null,
  status: 'loading',
  notifications: [],
  hasMore: false,
  olderCandidates: [],
  unreadCount: 0,
  client: null,
  refresh: () => {},
  fetchMore: nothing,
  read: nothing,
  readAll: nothing,
}))

/** All that are known, each findable by its id. */
export const knownNotifications = ({ notifications, olderCandidates }: Inbox): InboxNotification[] => [
  ...notifications,
  ...olderCandidates,
]
