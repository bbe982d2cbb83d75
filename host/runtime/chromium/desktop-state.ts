/** What the system would show of the application, as plain data. */
import type { MenuItem, TitleBarOverlay, WindowOptions } from '../runtime'
import type { NotificationCentre } from './notification'
import type { DesktopSystem } from './system'
import type { Windows } from './windows'

export interface DesktopState {
  windows: WindowState[]
  menu: MenuState[]
  tray: { toolTip: string; menu: MenuState[] } | null
  notifications: { title: string; subtitle?: string; body: string; isOpen: boolean }[]
  messageBoxes: { message: string; detail?: string; buttons: string[]; answer: number | null }[]
  badge: number
  beeps: number
  openedUrls: string[]
  protocolClients: { scheme: string; command: string[] }[]
}

interface WindowState {
  id: number
  url: string
  hasCrashed: boolean
  isVisible: boolean
  isMinimized: boolean
  isFocused: boolean
  alwaysOnTop: string | false
  onAllWorkspaces: boolean
  titleBarOverlay: TitleBarOverlay
  options: WindowOptions
}

interface MenuState extends Omit<MenuItem, 'click' | 'submenu'> {
  click?: undefined
  submenu?: MenuState[]
}

export interface Desktop {
  system: DesktopSystem
  windows: Windows
  notifications: NotificationCentre
}

export function readDesktopState({ system, windows, notifications }: Desktop): DesktopState {
  const { badge, beeps, openedUrls, protocolClients, menu, messageBoxes } = system
  const [tray] = system.trays
  return {
    windows: windows.all().map((window) => {
      return {
        id: window.id,
        url: window.page.getURL(),
        hasCrashed: window.page.hasCrashed,
        isVisible: window.isVisible(),
        isMinimized: window.isMinimized(),
        isFocused: windows.focused === window,
        alwaysOnTop: window.alwaysOnTop,
        onAllWorkspaces: window.onAllWorkspaces,
        titleBarOverlay: window.titleBarOverlay,
        options: { ...window.options, icon: undefined },
      }
    }),
    menu: menuState(menu),
    tray: tray ? { toolTip: tray.toolTip, menu: menuState(tray.menu) } : null,
    notifications: notifications.shown.map(({ options: { title, subtitle, body }, isOpen }) => ({
      title,
      subtitle,
      body,
      isOpen,
    })),
    messageBoxes: messageBoxes.map(({ options: { message, detail, buttons }, answer }) => ({
      message,
      detail,
      buttons,
      answer,
    })),
    badge,
    beeps,
    openedUrls,
    protocolClients,
  }
}

const menuState = (menu: MenuItem[]): MenuState[] =>
  menu.map(({ submenu, ...item }) => ({
    ...item,
    click: undefined,
    ...(submenu && { submenu: menuState(submenu) }),
  }))
