/** The application menu. */
import type { Host } from './host'

export function refreshAppMenu({ runtime }: Host): void {
  // On macOS the first menu belongs to the application itself; other platforms have no such menu.
  const appMenu = runtime.facts.platform === 'darwin' ? [{ role: 'appMenu' as const }] : []
  runtime.app.setApplicationMenu([...appMenu, { role: 'editMenu' }, { role: 'windowMenu' }])
}
