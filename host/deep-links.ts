/** Links of the application's own scheme, which the operating system hands to it. */
import type { Host } from './host'

/** Serves the links of this launch, of later launches and of the system, one at a time: the newest waits. */
export function registerDeepLinks(host: Host, commandLine: string[]): void {
  const { app, facts } = host.runtime
  const scheme = host.isDev ? 'orvel-dev' : 'orvel'
  let pendingDeepLink: string | null = null

  const isDeepLink = (text: string) => text.startsWith(`${scheme}://`)

  function handleDeepLink(url: string | undefined) {
    if (!url || !isDeepLink(url)) return
    pendingDeepLink = url
    if (!app.isReady()) return
    host.mainWindow.showMainWindow()
    host.bridge.push(host.mainWindow.current(), 'onDeepLink')
  }

  app.on('second-instance', (arguments_) => {
    // Who starts the application while it ends wants it to run. In the midst of an update the old one must stay away.
    if (host.isQuitting && host.appUpdater?.getState().status !== 'ready') {
      app.relaunch()
      return
    }
    handleDeepLink(arguments_.find(isDeepLink))
    if (app.isReady()) host.mainWindow.showMainWindow()
  })
  if (facts.launcher) {
    app.setAsDefaultProtocolClient(scheme, facts.launcher.executable, [facts.launcher.script])
  } else {
    app.setAsDefaultProtocolClient(scheme)
  }
  app.on('open-url', (event, url) => {
    event.preventDefault()
    handleDeepLink(url)
  })
  handleDeepLink(commandLine.find(isDeepLink))

  host.bridge.trustedHandle('takeDeepLink', () => {
    const taken = pendingDeepLink
    pendingDeepLink = null
    return taken
  })
}
