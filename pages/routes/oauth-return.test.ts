/*
 * Checks that an OAuth return becomes a desktop link just when its path is exactly a callback's
 * and its state begins with 'desktop.', with path and query carried over unchanged.
 */
import { expect, it } from 'vitest'
import { desktopOAuthReturnUrl } from './oauth-return'

const slack = '/app/integrations/slack/callback'
const mcp = '/app/integrations/mcp/callback'

it.each([
  [slack, '?code=c&state=desktop.x', true],
  [mcp, '?error=access_denied&state=desktop.x', true],
  [`${mcp}/`, '?code=a&state=desktop.x', false],
  [mcp, '?code=a&state=web.x', false],
  [mcp, '?code=desktop.', false],
  ['/login', '?state=desktop.x', false],
])('%s%s goes to the desktop: %s', (path, query, handedOver) => {
  expect(desktopOAuthReturnUrl(path, query)).toBe(handedOver ? `orvel://oauth${path}${query}` : null)
})
