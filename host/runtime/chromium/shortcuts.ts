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

export function parseAccelerator(accelerator: string, platform: Platform): Shortcut {
  const modifiers = accelerator.toLowerCase().split('+')
  const key = modifiers.pop() ?? ''
  const isMac = platform === 'darwin'
  const has = (name: string) => modifiers.includes(name)
  return {
    accelerator,
    key,
    ctrl: has('ctrl') || (has('cmdorctrl') && !isMac),
    alt: has('alt'),
    shift: has('shift'),
    meta: has('cmd') || (has('cmdorctrl') && isMac),
  }
}
