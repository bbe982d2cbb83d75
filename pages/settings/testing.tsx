/** The settings as somebody with a role sees them, before a backend that answers as the test says. */
import { act, render } from '@testing-library/react'
import { MemoryRouter, Route, Routes, useLocation } from 'react-router'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { PermissionsProvider } from '@/core/permissions'
import { queryClient } from '@/core/query/query-cache'
import type { Company, CurrentUser } from '@/core/records'
import { ColorThemeProvider } from '@/core/theme/color-theme'
import { SpacingThemeProvider } from '@/core/theme/spacing-theme'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { TooltipProvider } from '@/ui/tooltip'
import { playBackend } from '@/workspace/testing'
import { SettingsPage } from './settings-page'

interface Viewer extends Partial<CurrentUser> {
  role?: 'member' | 'admin' | 'owner'
}

/**
 * A memory router leaves the address of the window alone, so its path is written into the
 * document, where path() reads it.
 */
const Address = () => <address>{useLocation().pathname}</address>

/** `path` is a section's, or any other page's, over which the settings then lie. */
export async function showSettings(
  path: string,
  viewer: Viewer = {},
  answers: Parameters<typeof playBackend>[0] = {},
) {
  // The query cache is shared by all tests in the file, and answers kept from an earlier one would
  // hide requests. The backend has to be in place before the first render, which may already send
  // some.
  queryClient.removeQueries()
  const backend = playBackend(answers)
  const refreshed: string[] = []
  const company = { id: 'W', name: 'Northwind' } as Company
  // The given facts come last and win: with a role of admin, the member of the defaults is
  // replaced.
  const state = {
    activeWorkspaceId: 'W',
    isSwitchingWorkspace: false,
    dbUser: { id: 'me', name: 'Me', email: 'me@x.example', timezone: 'UTC', role: 'member', ...viewer },
    company,
    workspaces: [{ company_id: 'W', company, role: 'member', deactivated: false }],
  }
  // The store gets the same state as the context below, for code that reads it outside the
  // provider. Later calls of become change the context only.
  authState.setState(state as Partial<ReturnType<typeof authState.getState>>)
  // Each call builds the same tree, so a rerender keeps the mounted components, what was typed and
  // the router's location. The facts are laid over the first viewer and not over earlier facts:
  // become with a name alone brings back the role the test began with.
  const page = (facts: Partial<Viewer> = {}) => (
    <MemoryRouter initialEntries={[path]}>
      <AtomRegistryProvider>
        <AuthContext
          value={
            {
              ...state,
              dbUser: { ...state.dbUser, ...facts },
              isSuperAdmin: viewer.is_super_admin ?? false,
              // It only records the call. The viewer stays as before until the test calls become.
              refreshUserData: async () => void refreshed.push('user'),
            } as unknown as AuthContextValue
          }
        >
          <PermissionsProvider>
            <ThemeModeProvider>
              <ColorThemeProvider>
                <SpacingThemeProvider>
                  <TooltipProvider>
                    <Address />
                    <Routes>
                      <Route path="/settings/:tab" element={<SettingsPage notifications="Inbox" />} />
                      <Route path="*" element={<SettingsPage notifications="Inbox" />} />
                    </Routes>
                  </TooltipProvider>
                </SpacingThemeProvider>
              </ColorThemeProvider>
            </ThemeModeProvider>
          </PermissionsProvider>
        </AuthContext>
      </AtomRegistryProvider>
    </MemoryRouter>
  )
  // The asynchronous act lets effects and settled promises run first, so a caller finds the page
  // after any redirect.
  const { rerender } = await act(async () => render(page()))
  return {
    ...backend,
    refreshed,
    path: () => document.querySelector('address')!.textContent,
    /** What is known of the viewer changes while the page is open. */
    become: (facts: Partial<Viewer>) => act(async () => rerender(page(facts))),
  }
}
