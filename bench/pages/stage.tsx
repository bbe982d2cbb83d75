/** Shows parts of the application with nothing around them. */
import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { MemoryRouter } from 'react-router'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { ColorThemeProvider } from '@/core/theme/color-theme'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import './page.css'
import { TooltipProvider } from '@/ui/tooltip'

export const host = document.getElementById('root')!
let root = createRoot(host)

const account = { activeWorkspaceId: 'W', dbUser: null } as AuthContextValue

/**
 * Renders at once: the content is in the document when this returns, though not yet painted.
 */
export function show(content: ReactNode): void {
  flushSync(() =>
    root.render(
      <MemoryRouter>
        <AtomRegistryProvider>
          <ThemeModeProvider>
            <ColorThemeProvider>
              <AuthContext value={account}>
                <TooltipProvider>
                  <div className="flex h-screen flex-col">{content}</div>
                </TooltipProvider>
              </AuthContext>
            </ColorThemeProvider>
          </ThemeModeProvider>
        </AtomRegistryProvider>
      </MemoryRouter>,
    ),
  )
}

/**
 * A root that was unmounted cannot render again, hence the new one. The children are removed as
 * well, for those that were added without React.
 */
export function clear(): void {
  root.unmount()
  host.replaceChildren()
  root = createRoot(host)
}

/**
 * A message comes without the least delay that browsers put on nested timers. The port has to be
 * started by hand, as `addEventListener` does not do so.
 */
export const nextTask = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', () => resolve())
    port1.start()
    port2.postMessage(null)
  })

/**
 * An animation frame's callback runs before its frame is painted; the task after it gives the
 * browser the chance to paint first.
 */
export const painted = () =>
  new Promise<void>((resolve) => requestAnimationFrame(() => void nextTask().then(resolve)))
