/*
 * Keeps the spacing choice in local storage and on the document element, where a missing or
 * unknown id becomes `cozy`.
 */
import { currentSpacingTheme } from './catalogue'
import { documentSetting } from './document-setting'

const [Provider, useSetting] = documentSetting('orvel-spacing-theme', 'data-spacing', currentSpacingTheme)

export const SpacingThemeProvider = Provider

export function useSpacingTheme() {
  const [spacingTheme, setSpacingTheme] = useSetting()
  return { spacingTheme, setSpacingTheme }
}
