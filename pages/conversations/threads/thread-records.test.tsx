// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { InShell, playBackend, shellWith, showPage, thread } from '@/workspace/testing'
import { useAgentThread } from './thread-records'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const Page = () => {
  const { thread } = useAgentThread('P', 'a')
  return (
    <h1>
      {thread?.title}: {thread?.session_id}
    </h1>
  )
}

test('a thread that is listed without its session is read for it', async () => {
  playBackend({ 'GET /threads/a': thread('a', { title: 'Old' }) })
  const listed = thread('a', { title: 'New', session_id: undefined })
  const shell = shellWith({ projectAgentsByProjectId: { P: [listed] } })
  showPage(() => null, {
    screen: (
      <InShell shell={shell}>
        <Page />
      </InShell>
    ),
  })
  expect((await screen.findByText(/a-session/)).textContent).toBe('New: a-session')
})
