import { createContext, type ReactNode, useMemo } from 'react'
import { useProvided } from '../provided'
import { type ColorThemeId, currentColorTheme } from './catalogue'
import { useDocumentSetting } from './stored-setting'

interface ColorThemeValue {
  colorTheme: ColorThemeId
  setColorTheme: (id: ColorThemeId) => void
}

const ColorThemeContext = createContext<ColorThemeValue | null>(null)

export function ColorThemeProvider({ children }: { children: ReactNode }) {
  const [colorTheme, setColorTheme] = useDocumentSetting(
    'orvel-color-theme',
    'data-color-theme',
    currentColorTheme,
  )
  const value = useMemo(() => ({ colorTheme, setColorTheme }), [colorTheme, setColorTheme])
  return <ColorThemeContext value={value}>{children}</ColorThemeContext>
}

export const useColorTheme = (): ColorThemeValue =>
  useProvided(ColorThemeContext, 'useColorTheme must be used within a ColorThemeProvider')
