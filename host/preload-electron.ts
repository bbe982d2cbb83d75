/** The same bridge where Electron runs the preload script. */
import { createDesktopBridge } from './bridge-client'
import { createElectronTransport } from './runtime/electron-transport'

const transport = createElectronTransport()
transport.expose('desktopBridge', createDesktopBridge(transport))
