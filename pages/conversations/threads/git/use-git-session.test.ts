// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import { projectsApi } from '@/core/endpoints/projects'
import { showPage } from '@/workspace/testing'
import type { GitSessionTarget } from './git-session-target'
import { useGitSession } from './use-git-session'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('a session that could not be read is read when the network is back', async () => {
  vi.spyOn(projectsApi, 'getGitSession')
    .mockRejectedValueOnce(new Error('Offline'))
    .mockResolvedValue({ session_id: 's', branch_name: 'b', status: 'active' })
  vi.spyOn(projectsApi, 'getGitSessionStatus').mockResolvedValue({ success: true, dirty_count: 2 })
  const engine = { subscribe: () => () => {}, getSnapshot: () => ({ isProcessing: false }) }
  const target: GitSessionTarget = {
    workspaceId: 'W',
    projectId: 'P',
    sessionId: 's',
    isLocal: false,
    defaultBranch: 'main',
  }
  const { value } = showPage(() =>
    useGitSession({ target, engine: engine as unknown as ChatEngine, refreshFiles: () => {} }),
  )
  await waitFor(() => expect(value().statusError).toBe('Failed to load git session'))
  act(() => void window.dispatchEvent(new Event('online')))
  await waitFor(() => expect(value()).toMatchObject({ statusError: null, dirtyCount: 2 }))
})
