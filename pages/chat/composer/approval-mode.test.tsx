// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { gatewayPage, playBackend, showPage } from '@/workspace/testing'
import { ToolApprovalModeSelector } from './approval-mode'

// The query cache outlives a test, so it is emptied once the page is gone; otherwise the second
// case could be answered with the mode of the first.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

it.each([
  ['Tool approvals: Full access', 'Full access', { mode: 'full' }],
  ['Tool approvals', 'Approvals', gatewayPage],
])('says no more of what agents may do than the project has told: %s', async (name, text, answer) => {
  const { sent } = playBackend({ 'GET /projects/p/mode': answer })
  showPage(() => null, { screen: <ToolApprovalModeSelector projectId="p" onChosen={() => {}} /> })
  // Waits for the request to go out, since the plain 'Approvals' may stand there before anything
  // was asked.
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  expect((await screen.findByRole('button', { name })).textContent).toBe(text)
})
