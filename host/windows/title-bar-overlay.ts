/** On Windows the system draws the window buttons over the page: they take the colours of the theme. */
import { WINDOWS_TITLEBAR_HEIGHT } from './app-windows'
import type { Host } from '../host'

const isColor = (value: unknown): value is string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)

export function registerTitleBarOverlay({ runtime, bridge, mainWindow }: Host): void {
  bridge.trustedHandle('setTitleBarOverlay', (sender, { color, symbolColor }) => {
    const window = mainWindow.current()
    if (runtime.facts.platform !== 'win32' || window?.page !== sender.page) return
    window.setTitleBarOverlay({
      ...(isColor(color) && { color }),
      ...(isColor(symbolColor) && { symbolColor }),
      height: WINDOWS_TITLEBAR_HEIGHT,
    })
  })
}
