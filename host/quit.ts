/** How the application ends: every path stops the same services, and stopping them twice does no harm. */
import { disposeBrowserIpc } from './browser/browser-ipc'
import { disposeChromeNativeIpc } from './chrome-native/chrome-native-ipc'
import type { Host } from './host'
import { withinLimit } from './time-limit'

const COMPUTER_USE_SHUTDOWN_LIMIT_MS = 3_000

/** The quit of the tray and of the application menu. */
export function requestQuit(host: Host): void {
  host.isQuitting = true
  stopServices(host)
  host.runtime.app.quit()
}

export function stopServices(host: Host): void {
  host.novuBackground?.stop()
  host.novuBackground = null
  host.localAgents?.stopAllLocalAgents()
  host.trayController?.destroy()
  host.trayController = null
}

export function registerQuitSequence(host: Host): void {
  const { app } = host.runtime

  app.on('before-quit', (event) => {
    host.isQuitting = true
    if (host.computerUseShutdownStarted) return
    host.computerUseShutdownStarted = true
    event.preventDefault()
    void endComputerUse(host).then(() => app.quit())
  })
  // Without a quit under way the application lives on in the tray.
  app.on('window-all-closed', () => {
    if (host.isQuitting) host.localAgents?.stopAllLocalAgents()
  })
  app.on('will-quit', () => {
    disposeChromeNativeIpc(host)
    disposeBrowserIpc(host)
    stopServices(host)
  })
  quitWithStarter(host)
}

/** `npm start` keeps the workspace service too: once it has been killed, there is nothing left to show. */
function quitWithStarter({ env, runtime }: Host): void {
  const starter = Number(env.ORVEL_STARTER)
  if (process.ppid !== starter) return
  const watch = setInterval(() => {
    if (process.ppid === starter) return
    clearInterval(watch)
    runtime.app.quit()
  }, 1000).unref()
}

/** Never fails, and never takes longer than the limit. */
export async function endComputerUse({ computerUse }: Host): Promise<void> {
  const shutdown = computerUse?.shutdownComputerUse() ?? Promise.resolve()
  await withinLimit(shutdown, COMPUTER_USE_SHUTDOWN_LIMIT_MS, 'It does not end').catch((error) =>
    console.warn('[computer-use] shutdown failed', error),
  )
}
