import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { type ColorThemeId, currentColorTheme } from './catalogue'
import { useDocumentSetting } from './document-setting'

export interface ColorThemeValue {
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

export const useColorTheme = (): ColorThemeValue => {
  const value = useContext(ColorThemeContext)
  if (!value) throw new Error('useColorTheme must be used within a ColorThemeProvider')
  return value
}
