// @vitest-environment happy-dom
import { cleanup, renderHook, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '../accounts/auth-provider'
import { authState } from '../accounts/auth-state'
import { AtomRegistryProvider } from '../atom-registry'
import { mcpServersApi } from '../endpoints/mcp-servers'
import { secretsApi } from '../endpoints/secrets'
import { queryCache } from '../query/query-cache'
import { queryKeys } from '../query/query-keys'
import { completeMcpOAuth, useMcpOAuthCompletion, useMcpOAuthShares, useMcpServers } from './mcp'
import { useSecrets } from './secrets'

/**
 * The hooks take their workspace from this context; the cast is needed because only that one field
 * is filled in.
 */
const wrapper = ({ children }: { children: ReactNode }) => (
  <AtomRegistryProvider>
    <AuthContext value={{ activeWorkspaceId: 'W' } as AuthContextValue}>{children}</AuthContext>
  </AtomRegistryProvider>
)
const show = <Result,>(hook: () => Result) => renderHook(hook, { wrapper })

// completeMcpOAuth is no hook and cannot read the context, so the store must name the same
// workspace 'W' for the keys to agree.
beforeEach(() => authState.setState({ activeWorkspaceId: 'W' }))
// Hooks are unmounted before the cache is emptied, so none of them is still reading from it. The
// endpoints' mocks go last, when nothing is left to call the real ones.
afterEach(async () => {
  cleanup()
  await queryCache.reset()
  vi.restoreAllMocks()
})

test('a connection that is completed anywhere refreshes the list of servers', async () => {
  vi.spyOn(mcpServersApi, 'list').mockResolvedValue([])
  const complete = vi.spyOn(mcpServersApi, 'completeOAuth').mockResolvedValue({ server: 'x' })
  const { result } = show(useMcpServers)
  await waitFor(() => expect(result.current.isSuccess).toBe(true))
  expect(await completeMcpOAuth('S', 'C', 'I')).toEqual({ server: 'x' })
  // The first call came from mounting the hook, the second from completeMcpOAuth outdating the
  // list.
  await waitFor(() => expect(mcpServersApi.list).toHaveBeenCalledTimes(2))

  complete.mockRejectedValue(new Error('expired'))
  await expect(completeMcpOAuth('S', 'C', 'I')).rejects.toThrow('expired')
  // A refused completion throws before anything is outdated, so the count stays at 2.
  expect(mcpServersApi.list).toHaveBeenCalledTimes(2)
})

test('a connection that is completed while no page lists the servers is known to the next one that does', async () => {
  vi.spyOn(mcpServersApi, 'completeOAuth').mockResolvedValue({})
  const list = vi.fn(async () => [])
  // With an infinite stale time a second read would be answered from the cache. That `list` is
  // called twice thus shows that the entry was marked as outdated although no hook was mounted to
  // fetch it.
  const read = () =>
    queryCache.ensure({
      queryKey: queryKeys.integrations.mcpServers('W'),
      queryFn: list,
      staleTime: Infinity,
    })
  await read()
  await completeMcpOAuth('S', 'C', 'I')
  await read()
  expect(list).toHaveBeenCalledTimes(2)
})

test('an account that is signed in after another one is not taken for shared with the same people', async () => {
  const share = { id: '1', subject_type: 'user', subject_id: 'ada', subject_name: 'Ada' } as const
  const read = vi.spyOn(mcpServersApi, 'listOAuthShares').mockResolvedValue([share])
  vi.spyOn(mcpServersApi, 'list').mockResolvedValue([])
  vi.spyOn(mcpServersApi, 'disconnectOAuth').mockResolvedValue(undefined)
  const first = show(() => useMcpOAuthShares('S'))
  await waitFor(() => expect(first.result.current.data).toEqual([share]))
  first.unmount()
  read.mockResolvedValue([])
  // Disconnecting only marks the shares as outdated and fetches nothing, since the connection is
  // gone. The next hook to mount reads them anew and ends with the empty list instead of Ada.
  await show(useMcpServers).result.current.disconnectOAuth('S')
  const next = show(() => useMcpOAuthShares('S'))
  await waitFor(() => expect(next.result.current.data).toEqual([]))
})

test('the returning window completes its flow once, whatever comes of it, and only closes after a success', async () => {
  const complete = vi.spyOn(mcpServersApi, 'completeOAuth').mockRejectedValue(new Error('expired'))
  const close = vi.spyOn(window, 'close').mockReturnValue()
  // Without a code and a state the query is not enabled. The list of calls below, which holds S1
  // alone, proves that nothing was sent for it.
  show(() => useMcpOAuthCompletion('', 'S', ''))
  const failed = show(() => useMcpOAuthCompletion('C', 'S1', 'I'))
  await waitFor(() => expect(failed.result.current.error).toEqual(new Error('expired')))
  // Focus would make an ordinary query try again, but the code is spent after one attempt. The
  // error also came before window.close was reached, so the window stays open to show it.
  window.dispatchEvent(new Event('focus'))
  expect([complete.mock.calls, close.mock.calls]).toEqual([[['S1', 'C', 'I']], []])

  complete.mockResolvedValue('done')
  // The state is part of the key, so S2 is a flow of its own and is not answered with the failure
  // of S1.
  const done = show(() => useMcpOAuthCompletion('C', 'S2', 'I'))
  await waitFor(() => expect(done.result.current.data).toBe('done'))
  expect(close).toHaveBeenCalledOnce()
})

test('secrets are known by name, and only an existing one can be replaced', async () => {
  const stored = [{ id: '1', name: 'API_KEY', value: 'never kept' }]
  vi.spyOn(secretsApi, 'list').mockResolvedValue(stored)
  const update = vi.spyOn(secretsApi, 'update').mockResolvedValue(undefined)
  const { result } = show(() => useSecrets(true))
  await waitFor(() => expect(result.current.data).toEqual(['API_KEY']))
  // Looks through the whole cached state, not just the hook's data: the value must be dropped
  // before the answer is stored.
  expect(JSON.stringify(queryCache.getState(['secrets', 'W']))).not.toContain('never kept')

  await result.current.replace({ name: 'API_KEY', value: 'new' })
  // The caller gives a name and the service wants an id, so 'API_KEY' has to be turned into '1'. A
  // name that is not in the list has no id, and the replacement is rejected with a message that
  // names it.
  expect(update).toHaveBeenCalledExactlyOnceWith('1', { value: 'new' })
  const gone = result.current.replace({ name: 'GONE', value: 'new' })
  await expect(gone).rejects.toThrow('The secret GONE no longer exists.')

  // It was made, and only the answer got lost.
  vi.spyOn(secretsApi, 'create').mockImplementation(async ({ name }) => {
    // The list's mock answers with this same array, so the next read contains BANK. The hook must
    // read again after a failed creation too, or the name would stay unknown.
    stored.push({ id: '2', name, value: '' })
    throw new Error('Lost')
  })
  await expect(result.current.create({ name: 'BANK', value: 'new' })).rejects.toThrow('Lost')
  await waitFor(() => expect(result.current.data).toEqual(['API_KEY', 'BANK']))
})
