/** What stands in the tray's menu: the newest agents and projects, and a way back to the window. */
import { cutText } from '../cut-text'
import { buildUpdateMenuItem, SETTINGS_PATH, type UpdateCallbacks } from './app-menu-template'
import type { AppUpdaterState, TrayMenuData } from '../bridge'
import type { MenuItem } from '../runtime/runtime'
import { TRAY_ENTRIES } from './tray-entries'

/**
 * Counts UTF-16 units, as string length does, and includes the ellipsis.
 */
const LABEL_LIMIT = 48

export interface TrayCallbacks {
  showMainWindow: () => void
  navigate: (path: string) => void
  quit: () => void
  /** Without them the menu offers no updates. */
  updates?: UpdateCallbacks
}

interface TrayMenuInput {
  data: TrayMenuData
  callbacks: TrayCallbacks
  update: AppUpdaterState | null
}

export function buildTrayMenuTemplate({ data, callbacks, update }: TrayMenuInput): MenuItem[] {
  // A page may send fewer items than exist and give the totals separately. Without a total, the
  // length of the list counts.
  const { agents, projects, agentTotal = agents.length, projectTotal = projects.length } = data
  const { showMainWindow, navigate, quit, updates } = callbacks
  const open = (path: string) => () => {
    navigate(path)
    showMainWindow() // afterwards: where there is no window, the new one starts on the path
  }

  // An empty title gets the fallback text too, not just a missing one. The cap applies even when
  // the pages send more.
  const agentRows = agents.slice(0, TRAY_ENTRIES).map(({ id, projectId, title }) => ({
    label: truncateLabel(title || 'Untitled agent'),
    click: open(`/p/${projectId}/${id}`),
  }))
  const projectRows = projects.slice(0, TRAY_ENTRIES).map(({ id, name }) => ({
    label: truncateLabel(name || 'Untitled project'),
    click: open(`/p/${id}/main`),
  }))
  // Counts what exists beyond the rows shown, not beyond those sent: a total of 12 with five rows
  // gives "View More (7)". At zero or below there is no row. A total of 3 with an empty list gives
  // "View More (3)" below "No recent agents".
  const viewMore = (hidden: number) =>
    hidden > 0 ? [{ label: `View More (${hidden})`, click: open('/') }] : []

  return [
    { label: 'Recent Agents', enabled: false },
    ...(agentRows.length > 0 ? agentRows : [{ label: 'No recent agents', enabled: false }]),
    ...viewMore(agentTotal - agentRows.length),
    { type: 'separator' },
    { label: 'Recent Projects', enabled: false },
    ...(projectRows.length > 0 ? projectRows : [{ label: 'No projects', enabled: false }]),
    ...viewMore(projectTotal - projectRows.length),
    { type: 'separator' },
    { label: 'Open Orvel', click: showMainWindow },
    { label: 'Settings', click: open(SETTINGS_PATH) },
    ...(updates ? [buildUpdateMenuItem(update, updates)] : []),
    { label: 'Quit', click: quit },
  ]
}

/** At most 48 characters. */
export function truncateLabel(label: string): string {
  // Trimmed before measuring, so spaces at the ends cost no room. A text of 48 stays whole; one of
  // 60 keeps at most 47, which leaves one place for the ellipsis.
  const text = label.trim()
  return text.length <= LABEL_LIMIT ? text : `${cutText(text, LABEL_LIMIT - 1)}…`
}
