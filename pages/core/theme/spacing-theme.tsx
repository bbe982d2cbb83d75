import { createContext, type ReactNode, useMemo } from 'react'
import { useProvided } from '../provided'
import { currentSpacingTheme, type SpacingThemeId } from './catalogue'
import { useDocumentSetting } from './stored-setting'

interface SpacingThemeValue {
  spacingTheme: SpacingThemeId
  setSpacingTheme: (id: SpacingThemeId) => void
}

const SpacingThemeContext = createContext<SpacingThemeValue | null>(null)

export function SpacingThemeProvider({ children }: { children: ReactNode }) {
  const [spacingTheme, setSpacingTheme] = useDocumentSetting(
    'orvel-spacing-theme',
    'data-spacing',
    currentSpacingTheme,
  )
  const value = useMemo(() => ({ spacingTheme, setSpacingTheme }), [spacingTheme, setSpacingTheme])
  return <SpacingThemeContext value={value}>{children}</SpacingThemeContext>
}

export const useSpacingTheme = (): SpacingThemeValue =>
  useProvided(SpacingThemeContext, 'useSpacingTheme must be used within a SpacingThemeProvider')
