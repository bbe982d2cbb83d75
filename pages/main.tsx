/** Starts the pages, in every window of the desktop and in a browser tab alike. */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { BrowserRouter, HashRouter } from 'react-router'
import { syncSignedInCookie } from './core/accounts/sessions'
import { setSigningInMarker } from './core/accounts/signing-in-marker'
import { keepOffDisk } from './core/api/unstored-reads'
import { deployment } from './core/config'
import { loadConversionTag } from './core/conversion-tag'
import { isDesktopApp } from './core/desktop/bridge'
import { reportRenderError } from './core/error-reports'
import { ROUTES } from './core/paths'
import { refuseStrayFiles } from './core/stray-files'
import { AppProviders } from './routes/app-providers'
import { CrashBoundary } from './routes/crash-boundary'
import { desktopOAuthReturnUrl } from './routes/oauth-return'
import { TooltipProvider } from './ui/tooltip'

function mount(root: HTMLElement) {
  // The host serves the pages from a scheme of its own, where only the fragment can hold the route.
  const Router = isDesktopApp() ? HashRouter : BrowserRouter
  createRoot(root, {
    onUncaughtError: reportRenderError,
    onCaughtError: reportRenderError,
    onRecoverableError: reportRenderError,
  }).render(
    <StrictMode>
      <CrashBoundary>
        <TooltipProvider>
          {/* The shell answers a click at once; what is fetched meanwhile is waited for where it shows. */}
          <Router useTransitions={false}>
            <AppProviders />
          </Router>
        </TooltipProvider>
      </CrashBoundary>
    </StrictMode>,
  )
}

/** This tab only passes a flow's return on to the desktop application, which finishes it. */
function handOver(root: HTMLElement, deepLink: string) {
  location.replace(deepLink)
  root.style.cssText = 'font: 15px system-ui, sans-serif; margin: 64px 16px; text-align: center'
  root.textContent = 'Opening the Orvel app… You can close this tab.'
}

if ((location.pathname + location.hash).includes(ROUTES.AUTH_CALLBACK)) setSigningInMarker()
syncSignedInCookie()
loadConversionTag()
refuseStrayFiles()
if (deployment.inboxApiUrl) keepOffDisk(deployment.inboxApiUrl)

const root = document.getElementById('root')!
const deepLink = isDesktopApp() ? null : desktopOAuthReturnUrl(location.pathname, location.search)
if (deepLink) handOver(root, deepLink)
else mount(root)
