/** The measures of the shell's columns, in pixels, and the keys under which the layout is remembered. */

export const SIDEBAR_DEFAULT_WIDTH = 272
export const SIDEBAR_MIN_WIDTH = 240
export const SIDEBAR_MAX_WIDTH = 440
export const SIDEBAR_COLLAPSED_WIDTH = 0
/** A drag that ends below it collapses the sidebar. */
const SIDEBAR_COLLAPSE_THRESHOLD = 208
/** What a collapsed sidebar keeps on the settings pages. */
export const SIDEBAR_ICON_STRIP_WIDTH = 62

export const RIGHT_PANEL_MIN_WIDTH = 280
const RIGHT_PANEL_MAX_WIDTH = 560
const RIGHT_PANEL_COLLAPSE_THRESHOLD = 248
/** The page keeps at least this much beside a panel. */
export const MAIN_AREA_RESERVE = 360

export const FILE_VIEWER_DEFAULT_WIDTH = 600
export const FILE_VIEWER_MIN_WIDTH = 280
export const FILE_VIEWER_MAX_WIDTH = 1000

export const ARTIFACT_PANEL_MIN_WIDTH = 320

/** How far an arrow key moves the edge of a panel. */
export const RESIZE_KEY_STEP = 12

export const SIDEBAR_WIDTH_KEY = 'orvel:dashboard-sidebar-width'
export const SIDEBAR_COLLAPSED_KEY = 'orvel:dashboard-sidebar-collapsed'
export const FILE_VIEWER_WIDTH_KEY = 'orvel:dashboard-file-viewer-width'
export const NAV_HISTORY_KEY = 'orvel:dashboard-nav-history'
export const PROJECT_TABS_KEY = 'orvel:dashboard-project-tabs'
export const PINNED_THREADS_KEY = 'orvel:dashboard-pinned-threads'

const clamp = (min: number, max: number) => (width: number) => Math.min(max, Math.max(min, width))

export const clampSidebarWidth = clamp(SIDEBAR_MIN_WIDTH, SIDEBAR_MAX_WIDTH)
export const clampRightPanelWidth = clamp(RIGHT_PANEL_MIN_WIDTH, RIGHT_PANEL_MAX_WIDTH)

export const isSidebarCollapseWidth = (width: number): boolean => width < SIDEBAR_COLLAPSE_THRESHOLD
export const isRightPanelCollapseWidth = (width: number): boolean => width < RIGHT_PANEL_COLLAPSE_THRESHOLD

/** The page begins at `leadWidth`, after the rail and the sidebar. */
export const rightPanelMaxWidth = (windowWidth: number, leadWidth: number): number =>
  clampRightPanelWidth(windowWidth - leadWidth - MAIN_AREA_RESERVE)

const commandKey = /mac/i.test(globalThis.navigator?.platform ?? '') ? '⌘' : 'Ctrl+'
export const SIDEBAR_TOGGLE_SHORTCUT_LABEL = `${commandKey}\\`
export const SEARCH_SHORTCUT_LABEL = `${commandKey}K`
