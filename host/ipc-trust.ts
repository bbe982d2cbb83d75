/** Only the application's own pages may use the bridge: every message is judged by the frame that sent it. */
import type { NoticeArgs, RequestArgs } from './bridge'
import type { Host, HostBridge } from './host'
import { loggedSite } from './main-log'
import { isRendererUrl } from './renderer-protocol'
import type { DesktopWindow, Frame, Sender } from './runtime/runtime'

/** Judged anew for each message: a frame may have navigated since the last one. */
const isTrustedSender = ({ frame }: Sender, allowDev: boolean): boolean =>
  frame !== null && isRendererUrl(frame.url, allowDev)

/**
 * Both kinds of handler are wrapped, so that none runs before its sender has been judged. `isDev`
 * is taken once, here; the frame is looked at per message.
 */
export function createHostBridge({ runtime, isDev }: Pick<Host, 'runtime' | 'isDev'>): HostBridge {
  // Logs the refusal and leaves its form to the caller, since a request must be answered and a
  // notice can't be.
  function isRefused(name: string, sender: Sender): boolean {
    if (isTrustedSender(sender, isDev)) return false
    console.warn(`[ipc] rejected ${name} from ${sender.frame ? loggedSite(sender.frame.url) : '(gone)'}`)
    return true
  }

  // Told apart by shape: a frame has a `url` of its own, a window has not.
  const isWindow = (target: DesktopWindow | Frame): target is DesktopWindow => !('url' in target)

  const bridge: HostBridge = {
    trustedHandle(name, handler) {
      runtime.ipc.handle(name, (sender, ...args) => {
        // The throw reaches the page as a rejected promise, so that it doesn't wait for ever.
        if (isRefused(name, sender)) throw new Error(`untrusted sender for ${name}`)
        return handler(sender, ...(args as RequestArgs<typeof name>))
      })
    },
    trustedOn(name, handler) {
      runtime.ipc.on(name, (sender, ...args) => {
        if (isRefused(name, sender)) return
        handler(sender, ...(args as NoticeArgs<typeof name>))
      })
    },
    push(target, name, ...values) {
      if (!target) return
      // A window is asked whether it is destroyed before its `page` is touched.
      if (!isWindow(target)) target.send(name, ...values)
      else if (!target.isDestroyed()) target.page.send(name, ...values)
    },
    pushToAll(name, ...values) {
      for (const window of runtime.windows()) bridge.push(window, name, ...values)
    },
  }
  return bridge
}
