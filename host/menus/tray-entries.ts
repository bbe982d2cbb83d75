/** How many agents, and how many projects, the tray's menu names. The pages send no more. */
export const TRAY_ENTRIES = 5
