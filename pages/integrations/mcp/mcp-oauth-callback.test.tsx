// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { McpOAuthCallback } from './mcp-oauth-callback'

afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const UNFINISHED = "The MCP connection didn't finish. Start again from the Integrations page."

it.each([
  ['?error=access_denied&code=c&state=s', UNFINISHED, 0],
  [
    '?state=s',
    'This page needs the code the MCP service sends back. Start again from the Integrations page.',
    0,
  ],
  ['?code=c&state=unknown', 'This sign-in has expired.', 1],
  ['?code=c&state=s', 'Connected. You can close this window.', 1],
])('ends a sign-in that comes back with %s: %s', async (query, message, attempts) => {
  const close = vi.spyOn(window, 'close').mockReturnValue()
  const { written } = playBackend({
    'POST /mcp-oauth/complete': query.includes('unknown')
      ? refuse(400, { message: 'This sign-in has expired.' })
      : { connected: true },
  })
  const path = `/app/integrations/mcp/callback${query}`
  showPage(() => null, { path, screen: <McpOAuthCallback /> })
  await screen.findByText(message)
  // Coming back to the window must not send the code a second time: the count below would be 2
  // instead of 1.
  window.dispatchEvent(new Event('focus'))
  expect(written()).toHaveLength(attempts)
  expect(close).toHaveBeenCalledTimes(message.startsWith('Connected') ? 1 : 0)
})
