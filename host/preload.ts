/** Runs in the top frame of each window of the application, before any script of the page. */
import { createDesktopBridge } from './bridge-client'
import type { PageTransport } from './runtime/page-transport'

/** In scope wherever the runtime runs this script. */
declare const pageTransport: PageTransport

pageTransport.expose('desktopBridge', createDesktopBridge(pageTransport))
