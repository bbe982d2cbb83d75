/** The keys that the application menu claims. There is no menu bar to claim them, so the pages watch for them. */
import type { MenuItem, MenuRole, Platform } from '../runtime'

/** Keys as a page's keyboard event names them. */
export interface Shortcut {
  accelerator: string
  key: string
  ctrl: boolean
  alt: boolean
  shift: boolean
  meta: boolean
}

/** Standard items whose keys the engine doesn't serve by itself, or not as the host needs it. */
const roleAccelerators: Partial<Record<MenuRole, string>> = {
  reload: 'CmdOrCtrl+R',
  forceReload: 'CmdOrCtrl+Shift+R',
  toggleDevTools: 'Ctrl+Shift+I',
  togglefullscreen: 'F11',
  minimize: 'CmdOrCtrl+M',
  close: 'CmdOrCtrl+W',
}

const standardMenus: Partial<Record<MenuRole, MenuItem[]>> = {
  windowMenu: [{ role: 'minimize' }, { role: 'close' }],
}

/** The items that answer to keys, each with its accelerator. */
export function claimedItems(menu: MenuItem[]): { accelerator: string; item: MenuItem }[] {
  return menu.flatMap((item) => {
    const inside = claimedItems(item.submenu ?? (item.role && standardMenus[item.role]) ?? [])
    const accelerator = item.accelerator ?? (item.role && roleAccelerators[item.role])
    const claims = accelerator && item.enabled !== false && item.registerAccelerator !== false
    return claims ? [{ accelerator, item }, ...inside] : inside
  })
}

const namedKeys: Record<string, string> = {
  plus: '+',
  space: ' ',
  esc: 'escape',
  return: 'enter',
  up: 'arrowup',
  down: 'arrowdown',
  left: 'arrowleft',
  right: 'arrowright',
}

export function parseAccelerator(accelerator: string, platform: Platform): Shortcut {
  const parts = accelerator.toLowerCase().split('+')
  const key = parts.pop() ?? ''
  const has = (...names: string[]) => names.some((name) => parts.includes(name))
  const command = has('cmdorctrl', 'commandorcontrol')
  const isMac = platform === 'darwin'
  return {
    accelerator,
    key: namedKeys[key] ?? key,
    ctrl: has('ctrl', 'control') || (command && !isMac),
    alt: has('alt', 'option'),
    shift: has('shift'),
    meta: has('cmd', 'command', 'super', 'meta') || (command && isMac),
  }
}
