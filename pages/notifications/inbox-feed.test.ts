import { expect, it, onTestFinished } from 'vitest'
import { InboxFeed } from './inbox-feed'
import { type InboxClient, useInboxStore } from './inbox-store'

it('keeps what comes between the answers to its two questions', async () => {
  const listeners = new Map<string, (event: object) => void>()
  let count!: (answer: { data: { count: number } }) => void
  const client = {
    on: (name: string, listener: (event: object) => void) => {
      listeners.set(name, listener)
      return () => listeners.delete(name)
    },
    notifications: {
      list: async () => ({ data: { notifications: [], hasMore: false } }),
      count: () => new Promise((resolve) => (count = resolve)),
    },
    socket: { disconnect: async () => {} },
  }
  const feed = new InboxFeed(() => client as unknown as InboxClient)
  onTestFinished(() => feed.close())
  feed.open()
  listeners.get('session.initialize.resolved')!({})
  const countOfList = count
  await Promise.resolve().then(() => {}) // the list has been answered
  listeners.get('notifications.notification_received')!({ result: { id: 'new', isRead: false } })
  countOfList({ data: { count: 1 } })
  await expect.poll(() => useInboxStore.getState().status).toBe('ready')
  expect(useInboxStore.getState()).toMatchObject({ notifications: [{ id: 'new' }], unreadCount: 1 })
})
