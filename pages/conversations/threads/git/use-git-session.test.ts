// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import { projectsApi } from '@/core/endpoints/projects'
import { tellFileWritten } from '@/files/file-refresh'
import { playBackend, showPage } from '@/workspace/testing'
import type { GitSessionTarget } from './git-session-target'
import { notePush } from './pushed-branches'
import { useGitSession } from './use-git-session'

// The spies sit on the shared `projectsApi`, and would answer in the next test if they weren't
// restored.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const target: GitSessionTarget = {
  workspaceId: 'W',
  projectId: 'P',
  sessionId: 's',
  isLocal: false,
  defaultBranch: 'main',
}
/**
 * An engine that never runs and never reports a change, so every look in these tests comes from
 * mounting, an event, a timer or a direct call.
 */
const engine = { subscribe: () => () => {}, getSnapshot: () => ({ isProcessing: false }) }
const showSession = () => showPage(() => useGitSession({ target, engine: engine as unknown as ChatEngine }))

test('the backend learns at the next look of a push that was cut off before it could be told', async () => {
  const session = { session_id: 's', branch_name: 'fix', status: 'active' }
  const told = 'POST /projects/P/git/sessions/s/commit-push'
  // The session changes its status only once something has been written, so the new status proves
  // that the word of the push came first. `ahead_count` must be 0, or the hook would not tell of
  // the push.
  const { written } = playBackend({
    'GET /projects/P/git/sessions/s': () => ({
      ...session,
      status: written().length > 0 ? 'completed_pending_merge' : 'active',
    }),
    'GET /projects/P/git/sessions/s/status': { success: true, dirty_count: 0, ahead_count: 0 },
  })
  // A note with no push after it stands for a page that was cut off. It has to be there before the
  // page shows, because the look on mounting is what passes it on.
  notePush(target, 'fix')
  const { value } = showSession()
  // The first read gives 'active'; only the second read, made after the backend was told, can give
  // this status.
  await waitFor(() => expect(value().session?.status).toBe('completed_pending_merge'))
  expect(written()).toEqual([`${told} {"branch_pushed":true,"head_branch":"fix"}`])
})

test.each([
  ['when the network is back', () => void window.dispatchEvent(new Event('online'))],
  ['after a while', () => void vi.advanceTimersByTime(60_000)],
])('a session that could not be read is read %s', async (_, goOn) => {
  // Only the interval functions are faked, so a minute can pass at once while `setTimeout` keeps
  // real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  // Registered at once, so that real timers come back even if an expectation below fails.
  onTestFinished(() => void vi.useRealTimers())
  // Fails once and then answers, so the error can only clear through a second read.
  vi.spyOn(projectsApi, 'getGitSession')
    .mockRejectedValueOnce(new Error('Offline'))
    .mockResolvedValue({ session_id: 's', branch_name: 'b', status: 'active' })
  vi.spyOn(projectsApi, 'getGitSessionStatus').mockResolvedValue({ success: true, dirty_count: 2 })
  const { value } = showSession()
  await vi.waitFor(() => expect(value().statusError).toBe('Failed to load git session'))
  act(goOn)
  await vi.waitFor(() => expect(value()).toMatchObject({ statusError: null, dirtyCount: 2 }))
})

test('a file that the user saves can be committed at once', async () => {
  playBackend({
    'GET /projects/P/git/sessions/s': { session_id: 's', branch_name: 'b', status: 'active' },
  })
  const look = vi.spyOn(projectsApi, 'getGitSessionStatus')
  look.mockResolvedValue({ success: true, dirty_count: 0 })
  const { value } = showSession()
  // The first look must have been made before the answer changes; otherwise the count of 1 could
  // come from mounting and not from the saved file.
  await waitFor(() => expect(look).toHaveBeenCalledOnce())
  look.mockResolvedValue({ success: true, dirty_count: 1 })
  // The hook waits 400 ms after a write before it looks, which fits within the default second that
  // `waitFor` allows.
  tellFileWritten('P', 'README.md', 's')
  await waitFor(() => expect(value().dirtyCount).toBe(1))
})

test('a thread whose changes were committed after its page had gone shows none when it is opened again', async () => {
  const read = vi.spyOn(projectsApi, 'getGitSession')
  read.mockResolvedValue({ session_id: 's', branch_name: 'b', status: 'active' })
  const look = vi.spyOn(projectsApi, 'getGitSessionStatus')
  look.mockResolvedValue({ success: true, dirty_count: 2 })
  const { value, unmount } = showSession()
  await waitFor(() => expect(value().dirtyCount).toBe(2))
  unmount()
  look.mockResolvedValue({ success: true, dirty_count: 0 })
  // Unmounting outdates looks under way, but not later ones: mounting took look 1, unmounting
  // raised the count to 2, and this call takes 3. It is the newest, so it may write to the store.
  await value().refresh()
  // This read never ends, so the 0 below can only come from what the store kept.
  read.mockReturnValue(new Promise(() => {}))
  expect(showSession().value().dirtyCount).toBe(0)
})
