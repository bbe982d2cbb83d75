/** The display mode: light, dark, or as the operating system asks. */
import { createContext, type ReactNode, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { desktopBridge } from '../desktop/bridge'
import { isCallPath } from '../paths'
import { useProvided } from '../provided'
import { useMatches } from '../use-matches'
import { useStoredSetting } from './stored-setting'

export type ThemeMode = 'light' | 'dark' | 'system'

interface ThemeModeValue {
  theme: ThemeMode
  resolvedTheme: 'light' | 'dark'
  setTheme: (mode: ThemeMode) => void
}

const asMode = (stored: string | null): ThemeMode =>
  stored === 'light' || stored === 'dark' ? stored : 'system'

/** Puts the class in place without letting anything fade from one palette into the other. */
const showMode = (dark: boolean) => {
  const { classList } = document.documentElement
  if (classList.contains('dark') === dark) return
  const still = document.createElement('style')
  still.textContent = '*, *::before, *::after { transition: none !important }'
  document.head.append(still)
  classList.toggle('dark', dark)
  // Reading a style applies the new palette now, while the transitions are off.
  getComputedStyle(document.body).getPropertyValue('color')
  still.remove()
}

/** Windows of calls are dark in every mode, as faces show best there. */
const isCallWindow = (): boolean => isCallPath(location.hash.slice(1) || location.pathname)

const ThemeModeContext = createContext<ThemeModeValue | null>(null)
const DarkWindowContext = createContext<((isDark: boolean) => void) | null>(null)

/** Keeps the window dark while a screen shows, whatever mode the user has chosen. */
export function useDarkWindow(isWanted: boolean): void {
  const keepDark = useProvided(DarkWindowContext, 'useDarkWindow must be used within a ThemeModeProvider')
  useLayoutEffect(() => {
    if (!isWanted) return undefined
    keepDark(true)
    return () => keepDark(isCallWindow())
  }, [isWanted, keepDark])
}

export function ThemeModeProvider({ children }: { children: ReactNode }) {
  const [theme, setTheme] = useStoredSetting('theme', asMode)
  const systemIsDark = useMatches('(prefers-color-scheme: dark)')
  const [isKeptDark, keepDark] = useState(isCallWindow)
  const dark = isKeptDark || theme === 'dark' || (theme === 'system' && systemIsDark)

  useLayoutEffect(() => showMode(dark), [dark])

  const value = useMemo<ThemeModeValue>(
    () => ({ theme, resolvedTheme: dark ? 'dark' : 'light', setTheme }),
    [theme, dark, setTheme],
  )
  return (
    <DarkWindowContext value={keepDark}>
      <ThemeModeContext value={value}>{children}</ThemeModeContext>
    </DarkWindowContext>
  )
}

export const useThemeMode = (): ThemeModeValue =>
  useProvided(ThemeModeContext, 'useThemeMode must be used within a ThemeModeProvider')

/** Keeps the host's new-tab pages in the same mode; "system" lets them follow the system by themselves. */
export const useNewTabThemeSync = (): void => {
  const { theme } = useThemeMode()
  useEffect(() => void desktopBridge()?.browser?.setNewTabTheme?.({ theme }), [theme])
}
