/** How the rail fits into its window. All measures are pixels. */
export const COLUMN_WIDTH = 72
export const TWO_COLUMNS_WIDTH = 128

/** A navigation tile and the gap to the next one. */
const TILE_PITCH = 48
const SEPARATOR = 13
const AIR = 32
/** Above and below the navigation when it has a column of its own. */
const NAVIGATION_PADDING = 12

interface Measures {
  height: number
  /** The workspaces in full height, however much of them shows. */
  workspaces: number
  bottom: number
}

/** Without room for everything below one another, the navigation gets a column of its own. */
export function railLayout(
  { height, workspaces, bottom }: Measures,
  itemCount: number,
): { hasTwoColumns: boolean; shownCount: number } {
  const navigation = TILE_PITCH * itemCount
  const hasTwoColumns = workspaces + AIR + SEPARATOR + navigation + bottom > height + 1
  if (!hasTwoColumns || navigation + NAVIGATION_PADDING <= height + 1)
    return { hasTwoColumns, shownCount: itemCount }
  // One place goes to the tile that holds the rest.
  const places = Math.floor((height - NAVIGATION_PADDING) / TILE_PITCH)
  return { hasTwoColumns, shownCount: Math.max(0, places - 1) }
}
