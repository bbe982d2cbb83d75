// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { jamsApi } from '@/core/endpoints/jams'
import { topicsApi } from '@/core/endpoints/topics'
import { queryCache, queryClient } from '@/core/query/query-cache'
import type { QueryKey } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import { WebSocketProvider } from '@/core/realtime/web-socket-provider'
import type { AgentThread } from '@/core/records'
import type * as ListRowModule from '@/ui/list-row'
import { TooltipProvider } from '@/ui/tooltip'
import { ShellContext, useShellActions } from '../actions/use-shell-actions'
import { changeTopics, touchTopic } from '@/workspace/lists/cached-lists'
import { activeThreads, touchThreadActivity } from '@/workspace/lists/project-threads'
import { setThreadPendingApproval } from '@/workspace/lists/thread-marks'
import { countUnread } from '@/workspace/lists/unread'
import { HomeNavigation } from './sidebar'

/**
 * Gets a title each time a row is drawn, in the order of drawing.
 */
const drawn: (string | undefined)[] = []
// Rows built on `ListRow` are counted this way, whichever section they are in, and the real row is
// still drawn, so titles and clicks work as usual. Vitest lifts this call above the declarations;
// `drawn` can be used in it all the same, because it is touched only when a row renders.
vi.mock('@/ui/list-row', async (original) => {
  const { ListRow } = await original<typeof ListRowModule>()
  const CountedRow: typeof ListRow = (props) => {
    drawn.push(props.title)
    return <ListRow {...props} />
  }
  return { ListRow: CountedRow }
})

/**
 * `useShellActions` is a hook, so it is called in a component that stands below the providers and
 * the router.
 */
const Home = () => (
  <ShellContext value={useShellActions(null)}>
    <HomeNavigation />
  </ShellContext>
)
const account = { activeWorkspaceId: 'w', isSwitchingWorkspace: false, dbUser: { id: 'me' } }
/**
 * Four stay below the five that a `ListSection` shows at first, so none of its rows is hidden. The
 * same text serves as id and as title, which lets `drawn` be compared with the ids that the cases
 * use.
 */
const names = (prefix: string) => [1, 2, 3, 4].map((n) => `${prefix}${n}`)

beforeEach(async () => {
  // These two answer with nothing, so that neither silenced channels nor running calls play a
  // part.
  vi.spyOn(topicsApi, 'listNotificationPrefs').mockResolvedValue({ prefs: [] })
  vi.spyOn(jamsApi, 'listActive').mockResolvedValue([])
  // The id 'w' stands in `account` and in the query keys as well; they must agree for the lists
  // below to be found.
  authState.setState({ activeWorkspaceId: 'w' })
  const lists: [QueryKey, object[]][] = [
    [queryKeys.projects.all('w'), names('project').map((id) => ({ id, name: id }))],
    [queryKeys.discuss.topics('w'), names('channel').map((id) => ({ id, title: id }))],
    [
      queryKeys.discuss.dms('w'),
      names('dm').map((id) => ({ id, display_name: id, participant_user_ids: ['me', id] })),
    ],
    [queryKeys.org.users('w'), []],
  ]
  // The lists are in the cache before the first render, so the rows are there without a request
  // for them.
  for (const [key, list] of lists) queryClient.setQueryData(key, list)
  // One thread in each project, with an id made from the project's, so that a case can touch a
  // thread and expect the row of its project.
  for (const id of names('project'))
    activeThreads.change(id, () => [{ id: `${id}-thread`, title: 'A thread' } as AgentThread])
  render(
    <MemoryRouter>
      <AtomRegistryProvider>
        <AuthContext value={account as AuthContextValue}>
          <WebSocketProvider>
            <TooltipProvider>
              <Home />
            </TooltipProvider>
          </WebSocketProvider>
        </AuthContext>
      </AtomRegistryProvider>
    </MemoryRouter>,
  )
  // Lets the promises of the first render settle. What they redraw is thrown away with the next
  // line, so that `drawn` holds only what the test itself causes.
  await act(async () => {})
  drawn.length = 0
})
afterEach(async () => {
  // Unmounting comes first, so that no section is still reading from the cache when it is emptied.
  cleanup()
  await queryCache.reset()
})

const later = new Date(Date.now() + 1000).toISOString()
// Each case has something that happens and the titles that may be drawn for it. A message counts
// for the channel or person whose id it carries, while work or waiting in a thread shows on its
// project. Opening a channel draws that channel alone, since no other was open before.
test.each([
  ['a message in a channel', () => countUnread('channel3'), ['channel3']],
  ['a channel that moves up', () => changeTopics(touchTopic('channel3', later)), ['channel3']],
  ['a message to somebody', () => countUnread('dm2'), ['dm2']],
  ['work in a thread', () => touchThreadActivity('project4-thread'), ['project4']],
  ['an agent that waits', () => setThreadPendingApproval('project2-thread', true), ['project2']],
  ['opening a channel', () => fireEvent.click(screen.getByTitle('channel1')), ['channel1']],
])('%s redraws its own row alone', (_case, happen, rows) => {
  act(() => {
    happen()
  })
  // One event may draw a row more than once, so repeats are folded: what counts is which rows were
  // drawn, not how often.
  expect([...new Set(drawn)]).toEqual(rows)
})
