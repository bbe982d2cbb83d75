/** What stands in the application menu. Its paths are routes of the pages. */
import type { AppCommand, AppUpdaterState } from '../bridge'
import type { MenuItem, Platform } from '../runtime/runtime'
import { SUPPORT_URL } from '../settings'
import { describeUpdateMenuItem } from '../updates/update-state'

/**
 * The tray's menu opens this path as well.
 */
export const SETTINGS_PATH = '/settings/account'
export const NEW_TOPIC_PATH = '/topics/new'
export const GETTING_STARTED_PATH = '/getting-started'

/**
 * The order sets the shortcuts: Home gets CmdOrCtrl+1 and Integrations CmdOrCtrl+6. An item put in
 * between moves the keys of those after it, and from the tenth on an item would have no shortcut.
 */
export const GO_MENU_ITEMS = [
  { label: 'Home', path: '/' },
  { label: 'Notifications', path: '/notifications' },
  { label: 'Flows', path: '/flows' },
  { label: 'Schedules', path: '/schedules' },
  { label: 'Skills', path: '/skills' },
  { label: 'Integrations', path: '/app/integrations' },
]

/**
 * Shared by the application menu and the tray's. buildUpdateMenuItem picks one of the three, or
 * none, from the state of the update.
 */
export interface UpdateCallbacks {
  checkForUpdates: () => void
  installUpdate: () => void
  openUpdateDownload: () => void
}

interface AppMenuInput {
  platform: Platform
  appName: string
  /**
   * Null while the host has no updater; the update item is still built then.
   */
  update: AppUpdaterState | null
  /**
   * Adds the forced reload and the developer tools at the end of the View menu.
   */
  showDevTools: boolean
  callbacks: UpdateCallbacks & {
    navigate: (path: string) => void
    command: (command: AppCommand) => void
    openExternal: (url: string) => void
    quit: () => void
  }
}

/**
 * One object stands in many places of the template, so changing it in one place would change it in
 * all of them.
 */
const separator: MenuItem = { type: 'separator' }

/**
 * Builds a fresh template and installs nothing; the caller hands it to the runtime. macOS gets an
 * application menu in front, while elsewhere Settings and Quit stand in File, and About and the
 * update item in Help.
 */
export function buildAppMenuTemplate({
  platform,
  appName,
  update,
  showDevTools,
  callbacks,
}: AppMenuInput): MenuItem[] {
  const { navigate, command, openExternal, quit } = callbacks
  const isMac = platform === 'darwin'
  // These two answer arrays to be spread into a menu. On the wrong platform the array is empty, so
  // the separators passed along disappear with their items and no gap stays behind.
  const onMac = (...items: MenuItem[]) => (isMac ? items : [])
  const elsewhere = (...items: MenuItem[]) => (isMac ? [] : items)
  const about: MenuItem = { role: 'about', label: `About ${appName}` }
  const updateItem = buildUpdateMenuItem(update, callbacks)
  // Carries no label, since macOS writes "Settings…" and the others "Settings". Key and click are
  // the same in both.
  const settings: MenuItem = { accelerator: 'CmdOrCtrl+,', click: () => navigate(SETTINGS_PATH) }

  return [
    ...onMac({
      label: appName,
      submenu: [
        about,
        updateItem,
        separator,
        { ...settings, label: 'Settings…' },
        separator,
        { role: 'services' },
        separator,
        { role: 'hide', label: `Hide ${appName}` },
        { role: 'hideOthers' },
        { role: 'unhide' },
        separator,
        { label: `Quit ${appName}`, accelerator: 'Cmd+Q', click: quit },
      ],
    }),
    {
      label: 'File',
      submenu: [
        { label: 'New Channel', accelerator: 'CmdOrCtrl+N', click: () => navigate(NEW_TOPIC_PATH) },
        { label: 'Search…', ...leftToThePages('CmdOrCtrl+K'), click: () => command('search') },
        separator,
        { role: 'close', label: 'Close Window' },
        ...elsewhere(separator, { ...settings, label: 'Settings' }, separator, {
          label: 'Quit',
          accelerator: 'Ctrl+Q',
          click: quit,
        }),
      ],
    },
    {
      label: 'Edit',
      submenu: [
        { role: 'undo' },
        { role: 'redo' },
        separator,
        { role: 'cut' },
        { role: 'copy' },
        { role: 'paste' },
        ...onMac({ role: 'pasteAndMatchStyle' }),
        { role: 'delete' },
        { role: 'selectAll' },
      ],
    },
    {
      label: 'View',
      submenu: [
        { label: 'Back', accelerator: 'CmdOrCtrl+[', click: () => command('go-back') },
        { label: 'Forward', accelerator: 'CmdOrCtrl+]', click: () => command('go-forward') },
        separator,
        {
          label: 'Toggle Sidebar',
          ...leftToThePages('CmdOrCtrl+\\'),
          click: () => command('toggle-sidebar'),
        },
        { label: 'Toggle Browser', click: () => command('toggle-browser') },
        separator,
        { role: 'resetZoom' },
        { role: 'zoomIn' },
        { role: 'zoomOut' },
        separator,
        { role: 'togglefullscreen' },
        separator,
        { role: 'reload' },
        ...(showDevTools ? [{ role: 'forceReload' } as const, { role: 'toggleDevTools' } as const] : []),
      ],
    },
    {
      label: 'Go',
      submenu: GO_MENU_ITEMS.map(({ label, path }, index) => ({
        label,
        ...(index < 9 && { accelerator: `CmdOrCtrl+${index + 1}` }),
        click: () => navigate(path),
      })),
    },
    { role: 'windowMenu' },
    {
      role: 'help',
      label: 'Help',
      submenu: [
        { label: 'Getting Started', click: () => navigate(GETTING_STARTED_PATH) },
        { label: 'Contact Support', click: () => openExternal(SUPPORT_URL) },
        ...elsewhere(separator, about, updateItem),
      ],
    },
  ]
}

/** The menu shows the shortcut but does not claim its key: the pages handle it themselves. */
const leftToThePages = (accelerator: string) => ({ accelerator, registerAccelerator: false })

/**
 * Used for both menus, so that the same state gives the same label and the same click. The state
 * decides the action, and the action decides which callback runs: "install" leads to
 * installUpdate, for example, while "none" leaves the item without a click.
 */
export function buildUpdateMenuItem(update: AppUpdaterState | null, callbacks: UpdateCallbacks): MenuItem {
  const { label, enabled, action } = describeUpdateMenuItem(update)
  const clicks = {
    check: callbacks.checkForUpdates,
    install: callbacks.installUpdate,
    download: callbacks.openUpdateDownload,
    none: undefined,
  }
  return { id: 'app-update', label, enabled, click: clicks[action] }
}
