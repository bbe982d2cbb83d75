// @vitest-environment happy-dom
/** What the viewer may see of what others refer to: conversations, messages, personal data. */
import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { Forbidden, NotFound } from '@/core/api/errors'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { discussionsApi } from '@/core/endpoints/discussions'
import { messagesApi } from '@/core/endpoints/messages'
import { piiApi } from '@/core/endpoints/pii'
import { threadsApi } from '@/core/endpoints/threads'
import { queryCache } from '@/core/query/query-cache'
import type { ChatMessage } from '../engine/message/chat-message'
import { useDiscussionPanelStore } from '../place/discussion-panel'
import { openDiscussionThread } from '../place/discussions'
import { useConversationAccess, useMessagePreview } from '../place/message-links'
import { usePiiReveal } from '../mentions/use-pii-reveal'
import { useMessageSubagentRuns } from './use-message-subagent-runs'

/**
 * `wrapper` reads this at each render, so a test changes the workspace by assigning it and
 * rendering again.
 */
let workspace = 'W'
const wrapper = ({ children }: { children: ReactNode }) => (
  <AtomRegistryProvider>
    <AuthContext value={{ activeWorkspaceId: workspace, isSwitchingWorkspace: false } as AuthContextValue}>
      {children}
    </AuthContext>
  </AtomRegistryProvider>
)

const answer = { message: 'No.', body: null, path: '/' }
/**
 * Keyed by the access that each should lead to, so that one word picks the error to reject with
 * and the result to expect.
 */
const refusals = {
  denied: new Forbidden({ ...answer, status: 403, reason: 'Other', companyId: null }),
  missing: new NotFound({ ...answer, status: 404 }),
}
/**
 * Shaped as a UUID, unlike the '../users/me' below, for which no preview may be requested.
 */
const id = '0c4e1c1e-9d7b-4f57-9a51-2f3d6f0a1b2c'

beforeEach(() => {
  workspace = 'W'
})
// Views are unmounted first, so that none still watches the cache while it is emptied; kept
// answers would reach the next test.
afterEach(async () => {
  cleanup()
  await queryCache.reset()
  vi.restoreAllMocks()
})

it.each(['denied', 'missing'] as const)('a conversation that is %s says so', async (access) => {
  vi.spyOn(threadsApi, 'get').mockRejectedValue(refusals[access])
  const { result } = renderHook(() => useConversationAccess({ kind: 'thread', id }), { wrapper })
  await waitFor(() => expect(result.current).toEqual({ access }))
})

it('follows subagents that had begun before the page was loaded', async () => {
  // Fake timers let five seconds pass at once, and `onTestFinished` brings the real ones back even
  // if an expectation fails.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const runs = (status: string) => [{ session_id: 's', status }] as never
  // The first request finds the run going and later ones find it done, so the last expectation
  // holds only if the hook asks again by itself.
  vi.spyOn(messagesApi, 'listMessageSubagents')
    .mockResolvedValueOnce(runs('running'))
    .mockResolvedValue(runs('done'))
  const message = { id, isStreaming: true } as ChatMessage
  const { result } = renderHook(() => useMessageSubagentRuns(message), { wrapper })
  await act(() => vi.advanceTimersByTimeAsync(100))
  expect(result.current).toMatchObject([{ status: 'running' }])
  await act(() => vi.advanceTimersByTimeAsync(5000))
  expect(result.current).toMatchObject([{ status: 'done' }])
})

it('asks for no message by anything but its id', () => {
  const preview = vi.spyOn(messagesApi, 'preview').mockResolvedValue(undefined as never)
  renderHook(() => useMessagePreview('../users/me'), { wrapper })
  expect(preview).not.toHaveBeenCalled()
})

it('shows nothing of a message that the viewer may not see', async () => {
  vi.spyOn(messagesApi, 'preview').mockRejectedValue(refusals.denied)
  const { result } = renderHook(() => useMessagePreview(id), { wrapper })
  // The refusal ends as a success with null rather than as an error: there is simply nothing to
  // show.
  await waitFor(() => expect(result.current).toMatchObject({ data: null, isSuccess: true }))
})

it('asks for each value of personal data once, and anew in another workspace', async () => {
  // Knows the first token alone and puts the current workspace into its value, so that a value
  // kept from 'W' would be noticed in 'V'.
  const reveal = vi.spyOn(piiApi, 'reveal').mockImplementation(async ([token]) => ({
    pii: token === '<<email::1>>' ? { '<<email::1>>': `ann@${workspace}` } : null,
  }))
  const { result, rerender } = renderHook((texts: string[]) => usePiiReveal(texts), {
    wrapper,
    initialProps: ['To <<email::1>> or <<phone::1>>'],
  })
  // A token that isn't revealed is kept as an empty string, which marks it as already asked for.
  await waitFor(() => expect(result.current).toEqual({ '<<email::1>>': 'ann@W', '<<phone::1>>': '' }))
  rerender(['<<phone::1>> and <<name::1>>'])
  await waitFor(() => expect(result.current['<<name::1>>']).toBe(''))
  // Of the two tokens in the second text just the new one is requested, since the phone's empty
  // result counts as an answer.
  expect(reveal).toHaveBeenLastCalledWith(['<<name::1>>'])
  workspace = 'V'
  rerender(['<<email::1>>'])
  await waitFor(() => expect(result.current).toEqual({ '<<email::1>>': 'ann@V' }))
})

it('opens a discussion beside the message that it is about', async () => {
  vi.spyOn(discussionsApi, 'get').mockResolvedValue({
    project_id: 'p',
    anchor_thread_id: 't',
    anchor_message_id: 'm',
  } as never)
  const navigate = vi.fn()
  await act(() => openDiscussionThread('d', navigate))
  // In this path the first 'p' is the route's own prefix and the second the project's id; 't' is
  // the thread.
  expect(navigate).toHaveBeenCalledWith('/p/p/t?messageId=m', { replace: true })
  // Read straight from the store, as opening a discussion has to set the panel as well as the
  // address.
  expect(useDiscussionPanelStore.getState()).toMatchObject({ threadId: 't', messageId: 'm' })
})
