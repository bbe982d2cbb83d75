/** Calls have windows of their own. A page can't open one unasked when somebody rings, so the host does. */
import { bringForward, jamPopupWindowOptions } from './app-windows'
import type { JamAnchorType } from '../bridge'
import type { Host } from '../host'
import { registerJamMiniWindows } from './jam-mini-window'
import { attachWindowOpenHandler } from './navigation'
import { attachRendererLoadLogging, loadRenderer } from '../renderer-protocol'
import type { DesktopWindow } from '../runtime/runtime'

export function registerCallWindows(host: Host): void {
  const { runtime, bridge, mainWindow } = host
  /** The windows that the host opened, by the channel or direct message of their call. */
  const callWindows = new Map<string, DesktopWindow>()
  const callWindowKey = (anchorType: JamAnchorType, anchorId: string) => `${anchorType}:${anchorId}`

  bridge.trustedHandle('openJamCallWindow', (_, anchorType, anchorId) => {
    if (!anchorId) return
    const key = callWindowKey(anchorType, anchorId)
    const open = callWindows.get(key)
    if (open) {
      bringForward(open)
      return
    }
    const window = runtime.createWindow(jamPopupWindowOptions(host))
    // It rings by itself: whoever is writing elsewhere goes on there.
    window.showInactive()
    callWindows.set(key, window)
    window.on('closed', () => {
      callWindows.delete(key)
      bridge.push(mainWindow.current(), 'onJamCallWindowClosed', anchorType, anchorId)
    })
    attachWindowOpenHandler(host, window.page)
    attachRendererLoadLogging(window.page)
    loadRenderer(host, window, `/jam/${anchorType === 'dm' ? 'dms' : 'topics'}/${anchorId}/call`)
  })

  bridge.trustedHandle('closeJamCallWindow', (_, anchorType, anchorId) =>
    callWindows.get(callWindowKey(anchorType, anchorId))?.close(),
  )

  registerJamMiniWindows(host)
}
