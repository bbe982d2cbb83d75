/*
 * Nests the app's contexts around its routes. The order matters: a layer can read only the
 * contexts above it, so LocalAgentLayer, which calls `useAuth`, has to stand below AuthProvider.
 * Route reporter, routes and notices are siblings in the innermost layer, so notices don't belong
 * to a page and stay mounted when the route changes.
 */
import type { ReactNode } from 'react'
import { AuthProvider, useAuth } from '@/core/accounts/auth-provider'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { useBrowserAccount, useBrowserPanelOpenListener } from '@/core/browser-panel'
import { LocalAgentProvider } from '@/core/desktop/local-agent-provider'
import { PermissionsProvider } from '@/core/permissions'
import { WebSocketProvider } from '@/core/realtime/web-socket-provider'
import { ColorThemeProvider } from '@/core/theme/color-theme'
import { SpacingThemeProvider } from '@/core/theme/spacing-theme'
import { ThemeModeProvider, useNewTabThemeSync } from '@/core/theme/theme-mode'
import { VoiceHighlightProvider } from '@/core/voice-highlight'
import { Toaster } from '@/ui/toaster'
import { besideAtRight, useBrowserWidth } from '@/workspace/panel-place'
import { AppRoutesView } from './app-routes-view'
import { RouteChangeReporter } from './route-change-reporter'

/** What follows the account on the desktop: the local agent, and what the host asks of this window. */
function LocalAgentLayer({ children }: { children: ReactNode }) {
  // These hooks run here and not in AppProviders, which renders the providers itself and so stands
  // above their contexts.
  const { activeWorkspaceId, isAuthenticated } = useAuth()
  useNewTabThemeSync()
  useBrowserAccount()
  useBrowserPanelOpenListener()
  return (
    <LocalAgentProvider activeWorkspaceId={activeWorkspaceId} isAuthenticated={isAuthenticated}>
      {children}
    </LocalAgentProvider>
  )
}

/**
 * A component of its own, so that the width is read below the providers, and a new width renders
 * the notices again without the whole tree.
 */
const Notices = () => <Toaster right={besideAtRight(useBrowserWidth())} />

/** The root layers. The appearance belongs to the device, so it stands outside the account. */
export function AppProviders() {
  return (
    <AtomRegistryProvider>
      <ThemeModeProvider>
        <ColorThemeProvider>
          <SpacingThemeProvider>
            <AuthProvider>
              <PermissionsProvider>
                <VoiceHighlightProvider>
                  <WebSocketProvider>
                    <LocalAgentLayer>
                      <RouteChangeReporter />
                      <AppRoutesView />
                      <Notices />
                    </LocalAgentLayer>
                  </WebSocketProvider>
                </VoiceHighlightProvider>
              </PermissionsProvider>
            </AuthProvider>
          </SpacingThemeProvider>
        </ColorThemeProvider>
      </ThemeModeProvider>
    </AtomRegistryProvider>
  )
}
