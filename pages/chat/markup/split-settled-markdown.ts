/** Tells which part of a growing markdown text nothing that follows can change any more. */

/** The marks that open the code block in which the text stands after the line, or null outside of one. */
export function fenceAfterLine(line: string, open: string | null): string | null {
  const [whole, marks, rest = ''] = /^\s*(`{3,}|~{3,})([^]*)/.exec(line) ?? []
  if (whole === undefined || marks === undefined) return open
  if (open === null) return marks[0] === '`' && rest.includes('`') ? null : marks
  return marks[0] === open[0] && marks.length >= open.length && rest.trim() === '' ? null : open
}

const isBlank = (line: string): boolean => line.trim() === ''
const isTableLine = (line: string): boolean => /^\s*(?:\||\+[-=+])/.test(line)

/** A marker alone at the end of the text may still become an item's. */
const CONTINUES = /^(?:\s+\S|\s*(?:[-*+]|\d+[.)])\s|\s*>)/
const MAY_CONTINUE = /^\s*(?:[-*+|]|\d+[.)]?)$/

/**
 * The places where the text can be cut without changing how it renders: each the start of a blank line after which
 * a new block begins. Code blocks, lists, tables and containers stay whole.
 */
export function settlePoints(text: string): number[] {
  const points: number[] = []
  let fence: string | null = null
  let containers = 0
  let start = 0
  let blankStart = -1
  let lastFilled = ''
  while (start <= text.length) {
    const lineFeed = text.indexOf('\n', start)
    const end = lineFeed < 0 ? text.length : lineFeed
    const line = text.slice(start, end)
    if (fence === null && isBlank(line)) {
      if (start > 0) blankStart = start
    } else {
      const isUndecided = lineFeed < 0 && MAY_CONTINUE.test(line)
      const continues = isUndecided || CONTINUES.test(line) || (isTableLine(line) && isTableLine(lastFilled))
      if (blankStart >= 0 && containers === 0 && !continues) points.push(blankStart)
      blankStart = -1
      fence = fenceAfterLine(line, fence)
      if (fence === null && /^\s*:::/.test(line)) {
        containers = Math.max(0, containers + (/^\s*:{3,}\s*$/.test(line) ? -1 : 1))
      }
      lastFilled = line
    }
    start = end + 1
  }
  return points
}

export function splitSettledMarkdown(text: string): { settled: string; tail: string } {
  const cut = settlePoints(text).at(-1) ?? 0
  return { settled: text.slice(0, cut), tail: text.slice(cut) }
}
