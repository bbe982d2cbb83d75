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
  /** The windows that the host opened, by the route that they began with: it names the call, and whose it is. */
  const callWindows = new Map<string, DesktopWindow>()
  const callWindowKey = (anchorType: JamAnchorType, anchorId: string, place = '') =>
    `/jam/${anchorType === 'dm' ? 'dms' : 'topics'}/${anchorId}/call${place && `?${place}`}`

  bridge.trustedHandle('openJamCallWindow', (_, anchorType, anchorId, place) => {
    if (!anchorId) return
    const route = callWindowKey(anchorType, anchorId, place)
    const open = callWindows.get(route)
    if (open) {
      bringForward(open)
      return
    }
    const window = runtime.createWindow(jamPopupWindowOptions(host))
    // It rings by itself: whoever is writing elsewhere goes on there.
    window.showInactive()
    callWindows.set(route, window)
    window.on('closed', () => {
      callWindows.delete(route)
      bridge.push(mainWindow.current(), 'onJamCallWindowClosed', anchorType, anchorId)
    })
    attachWindowOpenHandler(host, window.page)
    attachRendererLoadLogging(window.page)
    loadRenderer(host, window, route)
  })

  bridge.trustedHandle('closeJamCallWindow', (_, ...call) => callWindows.get(callWindowKey(...call))?.close())

  registerJamMiniWindows(host)
}
