/** Which rows of a long list are in the page: those near the view, and as many around them as cost nothing. */

/** The end is the first row after them. */
export interface RowRange {
  start: number
  end: number
}

/** The rows that a stretch of the list covers, given each row's height. */
export function rowsWithin(heights: readonly number[], top: number, bottom: number): RowRange {
  let start = 0
  let position = 0
  while (start < heights.length - 1 && position + heights[start]! <= top) position += heights[start++]!
  let end = start
  while (end < heights.length && (position < bottom || end === start)) position += heights[end++]!
  return { start, end }
}

export const lastRowsWithin = (heights: readonly number[], height: number): RowRange => {
  let start = heights.length
  for (let left = height; start > 0 && left > 0; left -= heights[start]!) start -= 1
  return { start, end: heights.length }
}

/** Rows stay once they are drawn, up to that many; then the ones farthest from the needed go. */
export function extendRange(drawn: RowRange, needed: RowRange, most: number): RowRange {
  if (needed.start >= drawn.start && needed.end <= drawn.end && drawn.end - drawn.start <= most) return drawn
  if (needed.start > drawn.end || needed.end < drawn.start) return needed
  const start = Math.min(drawn.start, needed.start)
  const end = Math.max(drawn.end, needed.end)
  const spare = Math.max(0, most - (needed.end - needed.start))
  const above = needed.start - start
  const below = end - needed.end
  if (above + below <= spare) return { start, end }
  const keptAbove = Math.min(above, Math.max(spare - below, Math.floor(spare / 2)))
  return { start: needed.start - keptAbove, end: needed.end + Math.min(below, spare - keptAbove) }
}

/** The drawn ones of the wanted rows, and so many more beside them as make a stretch of that height. */
export function nextRows(
  drawn: RowRange,
  wanted: RowRange,
  heights: readonly number[],
  height: number,
): RowRange {
  let start = Math.max(drawn.start, wanted.start)
  let end = Math.min(drawn.end, wanted.end)
  let left = height
  while (left > 0 && start > wanted.start) left -= heights[--start]!
  while (left > 0 && end < wanted.end) left -= heights[end++]!
  return { start, end }
}
