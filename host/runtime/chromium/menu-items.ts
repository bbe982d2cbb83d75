/*
 * Flattens a menu and carries out a chosen item. An item's own click goes before its role, and
 * editing goes to the guest in use before the window's own page is considered.
 */
import type { MenuItem, MenuRole } from '../runtime'
import type { ChromiumWindow } from './window'

/**
 * Depth first: an item comes right before the items of its submenu.
 */
export const allItems = (menu: MenuItem[]): MenuItem[] =>
  menu.flatMap((item) => [item, ...allItems(item.submenu ?? [])])

const editCommands = ['undo', 'redo', 'cut', 'copy', 'selectAll'] as const

const isEditCommand = (role: MenuRole | undefined): role is (typeof editCommands)[number] =>
  editCommands.some((command) => command === role)

/** Does what the item says; a standard item acts on the window that has the focus. */
export function chooseItem({ click, role }: MenuItem, window: ChromiumWindow | null): void {
  const guest = window?.contentView.usedPage
  // Reloading and the developer tools fall back to the window's own page when the content view
  // names no `onlyPage`.
  const page = window?.contentView.onlyPage ?? window?.page
  if (click) click()
  else if (guest && isEditCommand(role)) guest.input.edit(role)
  else if (guest && role === 'paste') window?.page.send('view:paste', guest.id)
  else if (role === 'reload' || role === 'forceReload') page?.reload()
  else if (role === 'toggleDevTools') page?.openDevTools()
  else if (role === 'togglefullscreen') void window?.toggleFullScreen()
  else if (role === 'minimize') window?.minimize()
  else if (role === 'close') window?.close()
}
