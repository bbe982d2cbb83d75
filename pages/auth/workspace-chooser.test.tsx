// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { expect, test, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { WorkspaceChooser } from './workspace-chooser'

/**
 * Id and name are the same, so the label that is clicked is also the id that is expected.
 */
const memberOf = (name: string) => ({ company_id: name, company: { name }, role: 'member' })

test('leaves the workspaces of an account alone in which its user has changed nothing', () => {
  const setConnectedWorkspaces = vi.fn()
  const auth = {
    activeAccountSessionId: 'ada',
    activeWorkspaceId: 'Acme',
    workspaces: [memberOf('Acme'), memberOf('Bolt')],
    connectedWorkspaceIds: ['Acme'],
    // Bob has chosen his in another window since.
    accountSessions: [{ sessionId: 'bob', workspaces: [memberOf('Dune')], connectedWorkspaceIds: [] }],
    setConnectedWorkspaces,
  }
  // Acme is open already, which together with `isChooser` turns on ticking. Otherwise a press on
  // Bolt would open it at once and there would be no Done button.
  render(
    <AuthContext value={auth as unknown as AuthContextValue}>
      <MemoryRouter>
        <WorkspaceChooser invites={[]} isChooser from="add-workspace" />
      </MemoryRouter>
    </AuthContext>,
  )
  fireEvent.click(screen.getByRole('button', { name: /^Bolt/ }))
  fireEvent.click(screen.getByRole('button', { name: 'Done' }))
  // One call, for the active account: Bolt is added behind Acme, and Acme stays active because it
  // is still ticked. Bob's group is shown too but was never touched.
  expect(setConnectedWorkspaces.mock.calls).toEqual([[['Acme', 'Bolt'], { activate: 'Acme' }]])
})
