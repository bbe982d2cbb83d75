/** How the application's windows look, and what all of them share. */
import { join } from 'node:path'

import type { Host } from '../host'
import type {
  DesktopRuntime,
  DesktopWindow,
  NativeImage,
  WebPreferences,
  WindowOptions,
} from '../runtime/runtime'

/** Shown before the pages paint. */
export const WINDOW_BACKGROUND = '#09090b'
export const WINDOWS_TITLEBAR_HEIGHT = 40

/** What it takes to build a window. */
export type WindowHost = Pick<Host, 'runtime' | 'isDev' | 'preload'>

export const sharedWebPreferences = (host: WindowHost): WebPreferences => ({
  preload: host.preload,
  webSecurity: !host.isDev,
})

export const isOnScreen = (window: DesktopWindow | null): boolean =>
  window !== null && window.isVisible() && !window.isMinimized()

export function bringForward(window: DesktopWindow): void {
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
}

/** Empty when the file cannot be loaded: whoever shows an icon leaves an empty one out. */
export function getAppIcon(runtime: DesktopRuntime): NativeImage {
  const { platform, isPackaged, resourcesPath, appRoot } = runtime.facts
  if (platform === 'darwin') return runtime.createImage(join(resourcesPath, 'icon.icns'))
  if (isPackaged) return runtime.createImage(join(resourcesPath, 'icon.ico'))
  return runtime.createImage(join(appRoot, 'public', 'logo-sq-transparent-500.png'))
}

export const aboutPanelIconPath = ({ facts }: DesktopRuntime): string =>
  facts.isPackaged ? join(facts.resourcesPath, 'icon.ico') : join(facts.appRoot, 'public', 'app-icon.png')

/** Whether developer tools are offered: they open with the main window and stand in the View menu. */
export const openRendererDevTools = ({ isDev, env }: Pick<Host, 'isDev' | 'env'>): boolean =>
  isDev || env.ORVEL_DEVTOOLS === '1'

/** A call window, whether the host or a page opens it. */
export const jamPopupWindowOptions = (host: WindowHost): WindowOptions => ({
  width: 960,
  height: 720,
  minWidth: 480,
  minHeight: 360,
  icon: getAppIcon(host.runtime),
  backgroundColor: WINDOW_BACKGROUND,
  show: false,
  autoHideMenuBar: true,
  ...(host.runtime.facts.platform === 'darwin' && macTitleBar),
  // A call window feeds its mini window with video frames while it is not focused.
  webPreferences: { ...sharedWebPreferences(host), backgroundThrottling: false },
})

export const macTitleBar = {
  titleBarStyle: 'hiddenInset',
  trafficLightPosition: { x: 14, y: 14 },
} as const
