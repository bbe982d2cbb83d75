// @vitest-environment happy-dom
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { BrowserRouter, useLocation } from 'react-router'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { useProfilePopover } from '@/chat/place/profile-popover'
import { refreshWorkspaces } from '@/core/accounts/account-loading'
import { authState } from '@/core/accounts/auth-state'
import { switchWorkspace } from '@/core/accounts/switching'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { authApi } from '@/core/endpoints/account'
import { parseMcpToolName, registerMcpServerNames } from '@/core/integrations/mcp-names'
import type { OrgMembership } from '@/core/records'
import { useHomeOnWorkspaceSwitch } from './workspace-switch'

const member = (id: string) => ({ company_id: id, company: { id, name: id } }) as OrgMembership

// Each test starts in 'old', with 'new' as the only other workspace.
beforeEach(() => authState.setState({ workspaces: [member('old'), member('new')], activeWorkspaceId: 'old' }))
afterEach(() => vi.restoreAllMocks())

/** What the service says of the user's workspaces from now on. */
const serve = (...workspaces: string[]) => {
  // The answers hold until the mocks are restored after the test, so they serve repeated requests
  // too.
  vi.spyOn(authApi, 'getCurrentUser').mockResolvedValue({ user: { id: 'me' }, company: null } as never)
  vi.spyOn(authApi, 'getUserOrgs').mockResolvedValue(workspaces.map(member))
}

// The two ways into another workspace: a direct choice, and a refresh that no longer finds the
// active one.
test.each<[string, () => unknown]>([
  ['that the user chooses', () => switchWorkspace('new')],
  [
    'that is left when the user has been removed from the one before',
    () => {
      // With only 'new' in the answer, the active 'old' is gone and the refresh has to settle on
      // another workspace.
      serve('new')
      void refreshWorkspaces()
    },
  ],
])('nothing of the workspace before is ever shown in the one %s', async (_, change) => {
  history.replaceState(null, '', '/topics/1')
  const seen: string[] = []
  function Page() {
    useHomeOnWorkspaceSwitch()
    // Records workspace and path together at each render. A page drawn too early would leave 'new
    // /topics/1' in the list.
    seen.push(`${authState((state) => state.activeWorkspaceId)} ${useLocation().pathname}`)
    return null
  }
  const root = createRoot(document.createElement('div'))
  onTestFinished(() => root.unmount())
  // Draws synchronously, so the first entry is there for the check that follows.
  flushSync(() =>
    root.render(
      <BrowserRouter useTransitions={false}>
        <AtomRegistryProvider>
          <Page />
        </AtomRegistryProvider>
      </BrowserRouter>,
    ),
  )
  expect(seen).toEqual(['old /topics/1'])
  // Leaves an open profile and a server name behind in the old workspace, to see that both are
  // forgotten.
  useProfilePopover.getState().openProfile('somebody')
  registerMcpServerNames(['old_tools'])

  // As after a request: what a click does is drawn at once in any case.
  setTimeout(change)
  await expect.poll(() => seen).toContain('new /')
  // Compares the whole list, so a wrong render in between fails the test even if the last one is
  // right.
  expect(seen).toEqual(['old /topics/1', 'new /'])
  expect(useProfilePopover.getState()).toMatchObject({ open: false, userId: null })
  // While 'old_tools' was registered, it could be told apart as the server. Once forgotten,
  // everything after the mcp_ prefix counts as the tool.
  expect(parseMcpToolName('mcp_old_tools_read')).toEqual({ tool: 'old_tools_read' })
})

// No page is mounted here, so the hook plays no part: the profile is closed by the subscription
// that importing the module sets up.
test('nor when it is made or joined on a page outside of the shell', async () => {
  serve('old', 'new')
  useProfilePopover.getState().openProfile('somebody')
  await refreshWorkspaces('new')
  expect(authState.getState().activeWorkspaceId).toBe('new')
  expect(useProfilePopover.getState()).toMatchObject({ open: false, userId: null })
})
