/** The shell's lists on show in a page, with every row of them open. */
import { createElement as h, memo, useLayoutEffect } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { MemoryRouter } from 'react-router'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { useTopics } from '@/core/data/shared-lists'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { WebSocketProvider } from '@/core/realtime/web-socket-provider'
import type { AgentThread, Topic } from '@/core/records'
import { activeThreads, useProjectThreads } from '@/shell/lists/project-threads'
import { useThreadMarks } from '@/shell/lists/thread-marks'
import { useUnreadCount } from '@/shell/lists/unread'
import { useThreadEvents } from '@/shell/lists/use-thread-events'

export type Kind = 'thread' | 'channel'

/** Of each project. */
const THREADS = 25

const range = (length: number) => Array.from({ length }, (_, n) => n)

/** The latest first. */
const conversations = <Kind>(prefix: string, length: number) =>
  range(length).map((n) => {
    // Each is a minute older than the one before, so number 3 was last written in three minutes
    // ago and the list starts out in order.
    const last_message_at = new Date(Date.now() - n * 60_000).toISOString()
    return { id: `${prefix}${n}`, title: `Conversation ${n}`, last_message_at } as Kind
  })

/**
 * Shared by all rows of all pages that this module opens. First draws count, too, which is why
 * `write` sets it back before it begins.
 */
let drawn = 0

/**
 * With `memo`, a list that is drawn again leaves a row alone whose id and title are the same. What
 * is counted then comes from the row's own hooks.
 */
const Row = memo(function Row({ id, title }: { id: string; title: string }) {
  // Without a list of dependencies it runs after every commit of the row. As a layout effect it
  // does so within `flushSync`, so the count is complete once that returns.
  useLayoutEffect(() => {
    drawn += 1
  })
  const { isRunning, isPendingApproval } = useThreadMarks(id)
  return h('li', null, title, useUnreadCount(id), isRunning && 'running', isPendingApproval && 'waiting')
})

const rows = (list: readonly { id: string; title: string }[]) =>
  h(
    'ul',
    null,
    list.map(({ id, title }) => h(Row, { key: id, id, title })),
  )
const Project = memo(({ id }: { id: string }) => rows(useProjectThreads(id)))
/** The sidebar shows the latest. */
const Channels = () => rows(useTopics().topics.slice(0, 5))
const Events = () => {
  useThreadEvents(null)
  return null
}

/**
 * The workspace `w` has to be the same here, in `authState`, in the key of the topics and in the
 * frames. The user differs from the sender of the frames, so each message is somebody else's.
 */
const auth = { activeWorkspaceId: 'w', isSwitchingWorkspace: false, dbUser: { id: 'me' } }

export function openPage(projects: number, channels: number) {
  // The stores are filled before the first render, so that the lists find their rows at once.
  authState.setState({ activeWorkspaceId: 'w' })
  queryClient.setQueryData(queryKeys.discuss.topics('w'), conversations<Topic>('channel-', channels))
  for (const n of range(projects))
    activeThreads.change(`${n}`, () => conversations<AgentThread>(`thread-${n}-`, THREADS))

  // Handed on as separate arguments rather than as an array, so React asks for no keys.
  const lists = [h(Events), h(Channels), ...range(projects).map((n) => h(Project, { id: `${n}` }))]
  const socket = h(WebSocketProvider, null, ...lists)
  const account = h(AuthContext, { value: auth as AuthContextValue }, socket)
  const page = h(MemoryRouter, null, h(AtomRegistryProvider, null, account))
  // Never attached to the document, so the rows take no part in its layout.
  const root = createRoot(document.createElement('div'))
  flushSync(() => root.render(page))

  // Builds the ids that `conversations` gave. The steps scatter the messages: among 20 projects,
  // the fourth one (n = 3) goes to `thread-1-8`. A number of projects or channels that 7 divides
  // would leave most of them out.
  const keyOf = {
    thread: (n: number) => `thread-${(n * 7) % projects}-${(n * 11) % THREADS}`,
    channel: (n: number) => `channel-${(n * 7) % channels}`,
  }
  let told = 0
  const tell = (thread_key: string) => {
    const last_message_at = new Date().toISOString()
    const message = { thread_key, message_id: `${told++}`, sender_user_id: 'somebody', last_message_at }
    const frame = { type: 'thread_activity', channel: 'company', company_id: 'w', ...message }
    // Commits the updates made while the message is handled before the next one is sent. Otherwise
    // React could merge several messages into one redraw, and the count would come out too low.
    flushSync(() => socketRegistry.handleMessage(JSON.stringify(frame)))
  }
  return {
    /** Somebody writes in one conversation after the other. Answers how many rows were redrawn. */
    write: (kind: Kind, count: number) => {
      drawn = 0
      for (const n of range(count)) tell(keyOf[kind](n))
      return drawn
    },
    // Takes down the tree alone, and empties none of the stores filled above.
    close: () => root.unmount(),
  }
}
