// @vitest-environment happy-dom
import { cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { playBackend, showPage, thread } from '@/workspace/testing'
import { useConversationRecord } from './use-conversation-record'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

test('a direct message that a link names as a thread opens on its own page', async () => {
  playBackend({ 'GET /threads/d': thread('d', { thread_type: 'dm' }) })
  const page = showPage(() => useConversationRecord('thread', 'd'), { path: '/threads/d?message=m' })
  await waitFor(() => expect(page.path()).toBe('/dms/d'))
  expect(page.value().record).toBeNull()
})
