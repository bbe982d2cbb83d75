/** Where a tile goes that is dragged along its column. All measures are pixels. */
const SCROLL_BAND = 36
const SCROLL_STEP = 14

const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value))

/** The tiles' places: the centres of the first and the last one. */
export interface Places {
  first: number
  last: number
  count: number
}

export const stepOf = ({ first, last, count }: Places): number => (last - first) / (count - 1)

export const placeAt = (y: number, places: Places): number =>
  clamp(Math.round((y - places.first) / stepOf(places)), 0, places.count - 1)

/** How far the dragged tile is from its own place, which never takes it out of the column. */
export const offsetOf = (from: number, distance: number, places: Places): number => {
  const centre = places.first + from * stepOf(places)
  return clamp(distance, places.first - centre, places.last - centre)
}

/** By how many places a tile gives way to the dragged one. */
export const givesWay = (place: number, { from, to }: { from: number; to: number }): -1 | 0 | 1 => {
  if (place > from && place <= to) return -1
  return place < from && place >= to ? 1 : 0
}

/** How far the column scrolls in a frame, faster the nearer the pointer is to its edge. */
export const scrollStep = (y: number, { top, bottom }: { top: number; bottom: number }): number => {
  const speed = (depth: number) => SCROLL_STEP * clamp(depth / SCROLL_BAND, 0, 1)
  return speed(y - (bottom - SCROLL_BAND)) - speed(top + SCROLL_BAND - y)
}

export const moveTo = <Item>(items: readonly Item[], from: number, to: number): Item[] =>
  items.toSpliced(from, 1).toSpliced(to, 0, items[from]!)
