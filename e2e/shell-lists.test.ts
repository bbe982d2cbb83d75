// @vitest-environment happy-dom
/** The shell's lists and actions of one page, while a colleague works in the same workspace. */
import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import { createElement as h, type ReactNode } from 'react'
import { MemoryRouter, useLocation, useNavigate } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { SAMPLE_PASSWORD } from '@practice/workspace/seed/people'
import { startWorkspace } from '@practice/workspace/testing'
import { stableId } from '@practice/workspace/world'

const JONAS = 'jonas@northwind.example'
const TEO = 'teo@northwind.example'

// Undoes what `openPage` sets up. Without `resetModules` the next dynamic import would return
// modules that still hold the address of the previous test's workspace, and whatever the page put
// into `localStorage` would carry over into the next test.
afterEach(() => {
  cleanup()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  vi.resetModules()
  localStorage.clear()
})

/** Jonas at his page, which reads the service's address when its modules load. */
async function openPage(serviceUrl: string, path = '/') {
  // Has to be set before the imports below run. Importing these modules at the top of the file
  // would load them before this test's workspace has an address.
  vi.stubEnv('VITE_ORVEL_API_HOST', serviceUrl)
  const sockets: WebSocket[] = []
  // A plain function, because an arrow function cannot be called with `new`. A constructor that
  // returns an object hands that object to its caller, so the page works with the `ws` socket
  // itself, and the same socket stays in `sockets` for `dropConnection`.
  vi.stubGlobal('WebSocket', function open(address: string) {
    sockets.push(new WebSocket(address))
    return sockets.at(-1)
  })
  const { AuthProvider, useAuth } = await import('@/core/accounts/auth-provider')
  const { AtomRegistryProvider } = await import('@/core/atom-registry')
  const { useTopics } = await import('@/core/data/shared-lists')
  const { WebSocketProvider } = await import('@/core/realtime/web-socket-provider')
  const { useSubscriptionConfirmed } = await import('@/core/realtime/web-socket-provider')
  const { actionState } = await import('@/shell/action-state')
  const { useShellActions } = await import('@/shell/actions/use-shell-actions')
  const { useProjectAgents } = await import('@/workspace/lists/project-threads')
  const { markThreadRead, useUnreadByKey } = await import('@/workspace/lists/unread')
  const { useShellLists } = await import('@/shell/lists/use-shell-lists')
  const { useSelectedProjectId } = await import('@/workspace/project-view')

  // Built with `createElement`, as a .ts file cannot hold JSX. The router is outermost, so the
  // providers as well as the hooks under test are inside it.
  const wrapper = ({ children }: { children: ReactNode }) =>
    h(
      MemoryRouter,
      { initialEntries: [path] },
      h(AtomRegistryProvider, null, h(AuthProvider, null, h(WebSocketProvider, null, children))),
    )
  // All hooks run in one callback, so they share one set of providers and an effect of one shows
  // in the values of the others.
  const { result } = renderHook(
    () => {
      const selectedProjectId = useSelectedProjectId()
      return {
        auth: useAuth(),
        isListening: useSubscriptionConfirmed('company'),
        areThreadsLoaded: useShellLists(selectedProjectId),
        markThreadRead,
        actions: useShellActions(selectedProjectId),
        progress: actionState(),
        threads: Object.values(useProjectAgents()).flat(),
        topics: useTopics().topics,
        unread: useUnreadByKey(),
        path: useLocation().pathname,
        navigate: useNavigate(),
      }
    },
    { wrapper },
  )
  // A function, because `result.current` is replaced on each render. Values taken out of it
  // earlier stay as they were, so tests call `page()` again for each check.
  const page = () => result.current
  // The order matters: the initial loading settles, then Jonas signs in, then the company channel
  // is confirmed and the threads are there. A colleague who acted before the last wait could do so
  // while the page is not listening yet.
  await waitFor(() => expect(page().auth.isLoading).toBe(false))
  await act(() => page().auth.signIn(JONAS, SAMPLE_PASSWORD))
  await waitFor(() => expect(page()).toMatchObject({ isListening: true, areThreadsLoaded: true }))
  return {
    page,
    dropConnection: async () => {
      // `terminate` cuts the newest socket without a closing handshake, like a network that fails.
      // Waiting for `isListening` to turn false makes sure that the page has noticed before the
      // test goes on.
      sockets.at(-1)!.terminate()
      await waitFor(() => expect(page().isListening).toBe(false))
    },
    titles: () => page().threads.map(({ title }) => title),
    threadOf: (title: string) => page().threads.find((thread) => thread.title === title)!,
  }
}

test('a message raises the count and its thread; reading clears the count in every window', async () => {
  const { url, signIn, listen } = await startWorkspace()
  // `otherWindow` is a second session of Jonas, a bare socket without a page. It shows what the
  // service tells his other windows.
  const [teo, otherWindow] = [await listen(await signIn(TEO)), await listen(await signIn(JONAS))]
  otherWindow.send({ type: 'subscribe', channel: 'company' })
  const { page } = await openPage(url)
  // The last topic is taken so that its move to index 0 after the message can be seen.
  const { id, session_id } = page().topics.at(-1)!
  const say = (content: string) => teo.send({ type: 'message', session_id, content })
  teo.send({ type: 'subscribe', channel: 'chat', session_id })
  await teo.next('subscribed')

  say('Who has the new logo?')
  await waitFor(() => expect(page().unread[id]).toBe(1))
  expect(page().topics[0]!.id).toBe(id)
  // The count is checked for `undefined`, not 0: a thread that has been read loses its key in
  // `unread`.
  act(() => page().markThreadRead(id))
  expect(await otherWindow.next('thread_read')).toMatchObject({ thread_key: id })
  expect(page().unread[id]).toBeUndefined()

  // Nothing calls `markThreadRead` from here on. With the topic open, the page itself has to
  // report the new message as read, and `otherWindow` hears of it.
  await act(async () => page().navigate(`/topics/${id}`))
  say('Found it.')
  expect(await otherWindow.next('thread_read')).toMatchObject({ thread_key: id })
  expect(page().unread[id]).toBeUndefined()
})

test('what one does to threads and channels shows in the other’s lists', async () => {
  const { url, call, signIn, listen } = await startWorkspace()
  const teo = await signIn(TEO)
  const hears = await listen(teo)
  hears.send({ type: 'subscribe', channel: 'company' })
  const { page, threadOf, titles } = await openPage(url)
  const { id: threadId, project_id: projectId } = threadOf('Tax rates for 2027')
  const thread = { threadId, threadType: 'agent', projectId } as const

  await call(`/api/threads/${threadId}`, teo, { title: 'Taxes' }, 'PUT')
  await waitFor(() => expect(titles()).toContain('Taxes'))
  // `madeFrom` holds 'Taxes', the title that Teo has just set, which is why the test waits for
  // that title to arrive before Jonas renames the thread.
  await act(() => page().actions.onRenameThread(thread, { mine: 'Tax rates', madeFrom: ['Taxes'] }))
  // The condition picks out Jonas's title, since Teo's own rename to 'Taxes' may be announced on
  // the same channel.
  await hears.next('thread_renamed', ({ title }) => title === 'Tax rates')

  // Jonas has the thread open while Teo archives it, so the page must also leave the thread and go
  // to the project's `new` path.
  await act(async () => page().navigate(`/p/${projectId}/${threadId}`))
  await call(`/api/threads/${threadId}/archive`, teo, {})
  await waitFor(() => expect(page().path).toBe(`/p/${projectId}/new`))
  expect(titles()).not.toContain('Tax rates')
  await act(() => page().actions.onRestoreThread(threadId))
  // No `waitFor` after Jonas's own actions: `act` awaits the action, and the list must be right
  // when it is done. Teo's changes arrive through the socket and have to be waited for.
  expect(titles()).toContain('Tax rates')
  await act(() => page().actions.onArchiveThread(thread))
  expect(page().progress.archiveUndo).toMatchObject({ threadId })
  await call(`/api/threads/${threadId}/unarchive`, teo, {})
  await waitFor(() => expect(titles()).toContain('Tax rates'))

  await act(() => page().actions.onForkThread(thread))
  expect(titles()).toContain('Tax rates (fork)')
  expect(page().path).toBe(`/p/${projectId}/${threadOf('Tax rates (fork)').id}`)

  const { body: topic } = await call('/api/topics', teo, { title: 'taxes', users: [page().auth.dbUser!.id] })
  await waitFor(() => expect(page().topics[0]).toMatchObject({ title: 'taxes' }))
  await act(async () => page().navigate(`/topics/${topic.id}`))
  await call(`/api/topics/${topic.id}`, teo, undefined, 'DELETE')
  // `toMatchObject` compares the length of arrays, and `{}` matches any object, so this asks for
  // exactly three topics, whichever they are.
  await waitFor(() => expect(page()).toMatchObject({ path: '/', topics: [{}, {}, {}] }))
})

test('what happens while the connection is lost is known once it is back', async () => {
  const { url, world, call, signIn, listen } = await startWorkspace()
  // Done before the page loads. With the read marks of this channel emptied, Jonas starts with an
  // unread thread, whose key is taken from `unread` below.
  world.conversations.get(stableId('channel northwind launch'))!.read_at = {}
  const teo = await signIn(TEO)
  const otherWindow = await listen(await signIn(JONAS))
  otherWindow.send({ type: 'subscribe', channel: 'company' })
  const { page, titles, threadOf, dropConnection } = await openPage(url)
  const { id } = threadOf('Tax rates for 2027')
  const [unreadId] = Object.keys(page().unread)

  // From here the page cannot count on events for what Teo and Yara change, so it has to catch up
  // by itself. The read mark goes the other way: it is set on the page and must still reach the
  // service, which `otherWindow` confirms.
  await dropConnection()
  await call(`/api/threads/${id}`, teo, { title: 'Taxes' }, 'PUT')
  await call('/api/topics', teo, { title: 'taxes', users: [page().auth.dbUser!.id] })
  await call('/api/orgs', await signIn('yara@northwind.example'), { name: 'Southwind' }, 'PATCH')
  act(() => page().markThreadRead(unreadId!))
  await waitFor(() => expect(titles()).toContain('Taxes'))
  await waitFor(() => expect(page().topics).toContainEqual(expect.objectContaining({ title: 'taxes' })))
  await waitFor(() => expect(page().auth.company?.name).toBe('Southwind'))
  expect(await otherWindow.next('thread_read')).toMatchObject({ thread_key: unreadId })
  // Holds because the one thread marked as read was the only unread one; a second one in the
  // workspace would leave its key here.
  expect(page().unread).toEqual({})
})
