import type { MenuItem } from '../runtime'
import type { ChromiumWindow } from './window'

export const allItems = (menu: MenuItem[]): MenuItem[] =>
  menu.flatMap((item) => [item, ...allItems(item.submenu ?? [])])

/** Does what the item says; a standard item acts on the window that has the focus. */
export function chooseItem({ click, role }: MenuItem, window: ChromiumWindow | null): void {
  if (click) click()
  else if (role === 'reload' || role === 'forceReload') window?.page.reload()
  else if (role === 'toggleDevTools') window?.page.openDevTools()
  else if (role === 'togglefullscreen') void window?.toggleFullScreen()
  else if (role === 'minimize') window?.minimize()
  else if (role === 'close') window?.close()
}
