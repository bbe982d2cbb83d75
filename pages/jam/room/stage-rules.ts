/** Who stands where on the stage. */

const STRIP_TILE_WIDTH = 128
const STRIP_GAP = 8

/** Who shares a screen, in the order in which they began. */
export const presenterOrder = (before: readonly string[], sharing: readonly string[]): string[] => [
  ...before.filter((identity) => sharing.includes(identity)),
  ...sharing.filter((identity) => !before.includes(identity)),
]

/**
 * What a strip of this width shows of its tiles, and how many it leaves out; their number takes the last place. All,
 * while the width isn't known.
 */
export function fillStrip<Tile>(
  tiles: readonly Tile[],
  width: number | undefined,
): { shown: readonly Tile[]; hidden: number } {
  const capacity =
    width === undefined
      ? tiles.length
      : Math.max(1, Math.floor((width + STRIP_GAP) / (STRIP_TILE_WIDTH + STRIP_GAP)))
  const shown = tiles.length > capacity ? tiles.slice(0, capacity - 1) : tiles
  return { shown, hidden: tiles.length - shown.length }
}
