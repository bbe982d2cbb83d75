// @vitest-environment happy-dom
import { cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { activeThreads } from '@/workspace/lists/project-threads'
import { playBackend, showPage, thread } from '@/workspace/testing'
import { useAgentThread } from './thread-records'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

// The missing session is what enables the read. Only `session_id` is taken from its answer, so the
// listed title `New` stays although the record that was read still says `Old`.
test('a thread that is listed without its session is read for it', async () => {
  playBackend({ 'GET /threads/a': thread('a', { title: 'Old' }) })
  activeThreads.change('P', () => [thread('a', { title: 'New', session_id: undefined })])
  const { value } = showPage(() => useAgentThread('P', 'a').thread)
  await waitFor(() => expect(value()).toMatchObject({ title: 'New', session_id: 'a-session' }))
})
