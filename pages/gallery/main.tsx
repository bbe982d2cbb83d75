/** Every piece of the interface kit in every state. Served at /gallery/ by the development server alone. */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { MemoryRouter } from 'react-router'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { ColorThemeProvider } from '@/core/theme/color-theme'
import { SpacingThemeProvider } from '@/core/theme/spacing-theme'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { Toaster } from '@/ui/toaster'
import { TooltipProvider } from '@/ui/tooltip'
import { Choices } from './choices'
import { Controls } from './controls'
import { Feedback } from './feedback'
import { Look } from './look'
import { Overlays } from './overlays'
import { People } from './people'
import { Rows } from './rows'
import { Settings } from './settings'
import { Switchboard } from './switchboard'
import { Texts } from './texts'

// The page has to hold an element with the id "root"; the `!` only quiets the type checker, and
// `createRoot` throws on null. `MemoryRouter` keeps the location in memory, so moving about in a
// sample leaves the browser's address alone. The switchboard and the chapters stand under the same
// providers and so share one theme state. `Toaster` is there once, beside the chapters, for the
// toasts that any of them raises. `StrictMode` runs effects twice in development, so each
// chapter's effects must clean up after themselves.
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <AtomRegistryProvider>
      <ThemeModeProvider>
        <ColorThemeProvider>
          <SpacingThemeProvider>
            <MemoryRouter>
              <TooltipProvider>
                <Switchboard />
                <main className="mx-auto flex max-w-6xl flex-col gap-10 p-6">
                  <Look />
                  <Controls />
                  <Choices />
                  <Overlays />
                  <Rows />
                  <Settings />
                  <People />
                  <Feedback />
                  <Texts />
                </main>
                <Toaster />
              </TooltipProvider>
            </MemoryRouter>
          </SpacingThemeProvider>
        </ColorThemeProvider>
      </ThemeModeProvider>
    </AtomRegistryProvider>
  </StrictMode>,
)
