/*
 * Makes a provider and a hook that share one context, so that the colour theme is stored and shown
 * on the document element.
 */
import { currentColorTheme } from './catalogue'
import { documentSetting } from './document-setting'

const [Provider, useSetting] = documentSetting('orvel-color-theme', 'data-color-theme', currentColorTheme)

export const ColorThemeProvider = Provider

export function useColorTheme() {
  const [colorTheme, setColorTheme] = useSetting()
  return { colorTheme, setColorTheme }
}
