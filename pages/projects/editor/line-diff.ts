/** Which lines of a text are new, changed or gone against an older one. */

export type LineDiffOp =
  | { type: 'equal'; oldLine: string; newLine: string }
  | { type: 'insert'; newLine: string }
  | { type: 'delete'; oldLine: string }

/** Line numbers are those of the new text, from 1. */
export type ChangeMarker =
  | { type: 'added' | 'modified'; startLine: number; endLine: number }
  /** The lines stood after `afterLine`; 0 is the top. */
  | { type: 'deleted'; afterLine: number; deletedLines: string[] }

export type DeletedMarker = Extract<ChangeMarker, { type: 'deleted' }>

const CHANGE_MARKER_MAX_CHARS = 2_000_000
const CHANGE_MARKER_MAX_LINES = 20_000
/** Beyond this product of the line counts, the exact diff takes too long. */
const LCS_CELL_LIMIT = 4_000_000

/** A last line end begins no line. */
function splitDiffLines(text: string): string[] {
  if (text === '') return []
  const lines = (text.includes('\r') ? text.replaceAll(/\r\n?/g, '\n') : text).split('\n')
  if (lines.at(-1) === '') lines.pop()
  return lines
}

type Lines = readonly string[]

const inserted = (newLine: string): LineDiffOp => ({ type: 'insert', newLine })
const deleted = (oldLine: string): LineDiffOp => ({ type: 'delete', oldLine })
const equal = (line: string): LineDiffOp => ({ type: 'equal', oldLine: line, newLine: line })

/** Numbers in place of the lines, the same for equal ones: they compare faster. */
function numberLines(oldLines: Lines, newLines: Lines): [Int32Array, Int32Array] {
  const numbers = new Map<string, number>()
  const numberOf = (line: string): number => {
    const known = numbers.get(line)
    if (known !== undefined) return known
    numbers.set(line, numbers.size)
    return numbers.size - 1
  }
  return [Int32Array.from(oldLines, numberOf), Int32Array.from(newLines, numberOf)]
}

/** The longest common part. Where there are several, lines match as late as possible, and deletions come first. */
export function diffLinesLcs(oldLines: Lines, newLines: Lines): LineDiffOp[] {
  const [before, after] = numberLines(oldLines, newLines)
  const width = after.length + 1
  const lengths = new Uint32Array((before.length + 1) * width)
  for (let i = 1; i <= before.length; i++)
    for (let j = 1, cell = i * width + 1; j <= after.length; j++, cell++)
      lengths[cell] =
        before[i - 1] === after[j - 1]
          ? lengths[cell - width - 1]! + 1
          : Math.max(lengths[cell - width]!, lengths[cell - 1]!)

  const ops: LineDiffOp[] = []
  let i = before.length
  let j = after.length
  while (i > 0 || j > 0)
    if (i > 0 && j > 0 && before[i - 1] === after[j - 1]) {
      ops.push(equal(oldLines[--i]!))
      j--
    } else if (j > 0 && (i === 0 || lengths[i * width + j - 1]! >= lengths[(i - 1) * width + j]!))
      ops.push(inserted(newLines[--j]!))
    else ops.push(deleted(oldLines[--i]!))
  return ops.toReversed()
}

/** Each old line matches the first equal new one that is still free, if that stands behind the last match. */
export function diffLinesGreedy(oldLines: Lines, newLines: Lines): LineDiffOp[] {
  // By line, the first place that is free; from each place on, the next one of the same line.
  const first = new Map<string, number>()
  const next = new Int32Array(newLines.length)
  for (let place = newLines.length - 1; place >= 0; place--) {
    const line = newLines[place]!
    next[place] = first.get(line) ?? -1
    first.set(line, place)
  }
  const ops: LineDiffOp[] = []
  let cursor = 0
  for (const line of oldLines) {
    const place = first.get(line) ?? -1
    if (place < cursor) {
      ops.push(deleted(line))
      continue
    }
    while (cursor < place) ops.push(inserted(newLines[cursor++]!))
    ops.push(equal(line))
    first.set(line, next[place]!)
    cursor++
  }
  while (cursor < newLines.length) ops.push(inserted(newLines[cursor++]!))
  return ops
}

export function diffLines(oldLines: Lines, newLines: Lines): LineDiffOp[] {
  if (oldLines.length === 0) return newLines.map(inserted)
  if (newLines.length === 0) return oldLines.map(deleted)
  return oldLines.length * newLines.length <= LCS_CELL_LIMIT
    ? diffLinesLcs(oldLines, newLines)
    : diffLinesGreedy(oldLines, newLines)
}

function diffHunks(ops: readonly LineDiffOp[]): ChangeMarker[] {
  const markers: ChangeMarker[] = []
  let passed = 0
  let deletedLines: string[] = []
  let insertions = 0
  const endRun = () => {
    const [startLine, endLine] = [passed - insertions + 1, passed]
    if (insertions > 0)
      markers.push({ type: deletedLines.length > 0 ? 'modified' : 'added', startLine, endLine })
    if (deletedLines.length > 0)
      markers.push({ type: 'deleted', afterLine: insertions > 0 ? startLine : passed, deletedLines })
    deletedLines = []
    insertions = 0
  }
  for (const op of ops)
    if (op.type === 'delete') deletedLines.push(op.oldLine)
    else {
      if (op.type === 'equal') endRun()
      else insertions++
      passed++
    }
  endRun()
  return markers
}

/** None for texts that are too large to compare while the user types. */
export function computeChangeMarkers(oldText: string, newText: string): ChangeMarker[] {
  if (oldText === newText || Math.max(oldText.length, newText.length) > CHANGE_MARKER_MAX_CHARS) return []
  const [oldLines, newLines] = [splitDiffLines(oldText), splitDiffLines(newText)]
  if (Math.max(oldLines.length, newLines.length) > CHANGE_MARKER_MAX_LINES) return []
  return diffHunks(diffLines(oldLines, newLines))
}

/** Knows a deletion again after the text around it has changed. */
export const deletedMarkerKey = ({ afterLine, deletedLines }: DeletedMarker): string =>
  `${afterLine}:${deletedLines.length}:${deletedLines[0]}:${deletedLines.at(-1)}`
