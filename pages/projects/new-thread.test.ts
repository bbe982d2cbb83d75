/*
 * Checks how the wish to reuse a session is carried to the page of a new thread, and what starting
 * that thread does. The wish lives in module memory as well as in the query and the navigation
 * state, so it has to be cleared between tests. Creating a thread is mocked, while the artifact
 * panel and the list of active threads are the real stores.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ArtifactPanelStore } from '@/chat/place/artifact-panel'
import { artifactThreadKey } from '@/core/artifacts'
import { threadsApi } from '@/core/endpoints/threads'
import type { AgentThread } from '@/core/records'
import { NEW_THREAD_ID } from '@/core/threads'
import { activeThreads } from '@/workspace/lists/project-threads'
import {
  clearPendingSessionReuse,
  openNewThreadReusingSession,
  peekPendingSessionReuse,
  readSessionReuseRequest,
  startProjectThread,
} from './new-thread'

const navigate = vi.fn()
const reuse = (reuseGitSessionId: string, existingThreads: Partial<AgentThread>[] = []) =>
  openNewThreadReusingSession({
    projectId: 'A',
    reuseGitSessionId,
    navigate,
    existingThreads: existingThreads as AgentThread[],
  })

beforeEach(() => navigate.mockReset())
afterEach(() => {
  clearPendingSessionReuse()
  vi.restoreAllMocks()
})

// The query outranks the state, and the state outranks the memory. In the second row the session
// comes from the query, whose "LOCAL" is no known type; the type stays undefined instead of being
// borrowed from the state. In the third, "++" decodes to two blanks, so the query names no session
// and the state is used, trimmed.
test.each([
  ['reuse_session=s1&agent_type=cloud', { reuseGitSessionId: 's2', agentType: 'local' }, 's1', 'cloud'],
  ['reuse_session=s1&agent_type=LOCAL', { agentType: 'local' }, 's1', undefined],
  ['reuse_session=++', { reuseGitSessionId: ' s2 ', agentType: 'local' }, 's2', 'local'],
  ['', null, 'pending', 'cloud'],
])('“%s” with the state %o names the session %s', (query, state, reuseGitSessionId, agentType) => {
  // Fills the memory in every row, so the first three also show that it comes last.
  reuse('pending')
  const request = readSessionReuseRequest(' A ', new URLSearchParams(query), state)
  expect(request).toEqual({ projectId: 'A', reuseGitSessionId, agentType })
})

test('the wish to reuse a session waits for its project', () => {
  // The outer blanks go and the inner one stays, written as "+" in the query. The type is taken
  // from the thread that holds the session.
  reuse(' s 1 ', [{ session_id: 's 1', agent_type: 'local' }])
  expect(navigate.mock.calls).toEqual([
    [
      '/p/A/new?reuse_session=s+1&agent_type=local',
      { state: { reuseGitSessionId: 's 1', agentType: 'local' } },
    ],
  ])
  // Neither a blank session nor clearing another project touches what is pending for A.
  reuse('  ')
  clearPendingSessionReuse('B')
  expect([peekPendingSessionReuse('B'), peekPendingSessionReuse('A')]).toMatchObject([
    null,
    { reuseGitSessionId: 's 1' },
  ])
  // A blank project clears the wish whatever project it belongs to.
  clearPendingSessionReuse(' ')
  expect(peekPendingSessionReuse('A')).toBeNull()
})

test.each([
  ['what lies open beside its draft', NEW_THREAD_ID, 't'],
  ['nothing of another thread', 'other', 'other'],
])('a started thread takes %s', async (_what, open, owner) => {
  // Without a session_id on the thread, the first message isn't sent from here.
  vi.spyOn(threadsApi, 'create').mockResolvedValue({ id: 't' } as AgentThread)
  ArtifactPanelStore.getState().switchThread(artifactThreadKey('A', open))
  await startProjectThread({
    projectId: 'A',
    message: 'Hi',
    agentType: 'cloud',
    navigate,
  })
  expect(ArtifactPanelStore.getState().threadKey).toBe(artifactThreadKey('A', owner))
})

test('a started thread opens with its first message; one that can’t be made changes nothing', async () => {
  // The single rejection is used up by the first start; the second one gets the thread.
  const create = vi.spyOn(threadsApi, 'create').mockRejectedValueOnce(new Error('503'))
  create.mockResolvedValue({ id: 't' } as AgentThread)
  const start = () =>
    startProjectThread({
      projectId: 'A',
      message: 'Hi',
      media: [],
      agentType: 'cloud',
      reuseGitSessionId: ' ',
      navigate,
    })
  reuse('s')
  // The reset drops the call that reuse made. The check runs inside navigate, so the thread must
  // be listed before its page opens.
  navigate.mockReset().mockImplementation(() => expect(activeThreads.of('A')).toMatchObject([{ id: 't' }]))
  await expect(start()).rejects.toThrow('503')
  // The wish is cleared only once the thread exists, so a failed start can be tried again.
  expect([navigate.mock.calls, peekPendingSessionReuse('A')]).toMatchObject([[], { projectId: 'A' }])

  await start()
  // The blank session is left out of the request altogether.
  expect(create).toHaveBeenLastCalledWith('A', { title: 'New agent', agent_type: 'cloud' })
  // An undefined modelType also matches a message without that key.
  const initialMessage = { content: 'Hi', requestId: expect.any(String), modelType: undefined }
  expect(navigate.mock.calls).toEqual([['/p/A/t', { replace: true, state: { initialMessage } }, { id: 't' }]])
  expect(peekPendingSessionReuse('A')).toBeNull()
})
