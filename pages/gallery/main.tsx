import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { ColorThemeProvider } from '@/core/theme/color-theme'
import { SpacingThemeProvider } from '@/core/theme/spacing-theme'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { TooltipProvider } from '@/ui/tooltip'
import { Controls } from './controls'

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <ThemeModeProvider>
      <ColorThemeProvider>
        <SpacingThemeProvider>
          <TooltipProvider>
            <main className="mx-auto flex max-w-5xl flex-col gap-10 p-6">
              <Controls />
            </main>
          </TooltipProvider>
        </SpacingThemeProvider>
      </ColorThemeProvider>
    </ThemeModeProvider>
  </StrictMode>,
)
