// @vitest-environment happy-dom
import { cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { playBackend, refuse, showPage, thread } from '@/workspace/testing'
import { useConversationRecord } from './use-conversation-record'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a direct message that a link names as a thread opens on its own page', async () => {
  playBackend({ 'GET /threads/d': thread('d', { thread_type: 'dm' }) })
  const page = showPage(() => useConversationRecord('thread', 'd'), { path: '/threads/d?message=m' })
  await waitFor(() => expect(page.path()).toBe('/dms/d'))
  expect(page.value().record).toBeNull()
})

test('a conversation that cannot be read leaves its reason in the log', async () => {
  playBackend({ 'GET /topics/gone': refuse(404, {}) })
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const page = showPage(() => useConversationRecord('topic', 'gone'))
  await waitFor(() => expect(page.value().error).not.toBeNull())
  expect(log.mock.calls).toEqual([['[ThreadChat] Failed to load conversation:', page.value().error]])
})
