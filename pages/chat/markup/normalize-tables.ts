/** Repairs the tables that agents write: grid borders, rows apart, no separator below the header. */
import { fenceAfterLine } from './split-settled-markdown'

type TableLine = 'border' | 'separator' | 'row'

/**
 * Null stands for blank lines and for ordinary text alike; callers that care look at the line
 * itself.
 */
const kindOf = (line: string): TableLine | null => {
  const text = line.trim()
  if (/^\+[-=+| :\\]+\+$/.test(text)) return 'border'
  if (/^\|[-:\s|]+\|$/.test(text)) return 'separator'
  return text[0] === '|' && text.includes('|', 1) ? 'row' : null
}

/**
 * Splits at bars without a backslash before them: "| a \| b | c |" gives "a \| b" and "c". The
 * closing bar leaves an empty last cell, which is dropped.
 */
const cellsOf = (row: string): string[] => {
  const cells = row
    .trim()
    .slice(1)
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim())
  return cells.at(-1) === '' ? cells.slice(0, -1) : cells
}

const rowOf = (cells: readonly string[]): string => `| ${cells.join(' | ')} |`

function rewrite(block: readonly string[]): readonly string[] {
  const lines = block.filter((line) => !['border', null].includes(kindOf(line)))
  if (lines.length < 2) return block
  // With a separator the rows stay as they were typed; only borders and blank lines are gone.
  if (lines.some((line) => kindOf(line) === 'separator')) return lines
  // The first row becomes the header, and its number of cells sets the width of the separator.
  const [header = [], ...rows] = lines.map(cellsOf)
  return [rowOf(header), rowOf(header.map(() => '---')), ...rows.map(rowOf)]
}

/** Where the table that begins at the line ends. Blank lines between its lines belong to it, a second header doesn't. */
function tableEnd(lines: readonly string[], start: number): number {
  // One past the last line taken. Blank lines don't move it, so those after the table stay in the
  // text.
  let end = start + 1
  let hasHeader = false
  for (let at = start; at < lines.length; at++) {
    const kind = kindOf(lines[at]!)
    if (kind === null && lines[at]!.trim() !== '') break
    if (kind === null) continue
    const isAfterGap = at > end
    const isHeader = kind === 'row' && kindOf(lines[at + 1] ?? '') === 'separator'
    const isSecondBorder = kind === 'border' && kindOf(lines[end - 1]!) === 'border'
    if (isAfterGap && ((hasHeader && isHeader) || isSecondBorder)) break
    hasHeader ||= kind === 'separator'
    end = at + 1
  }
  return end
}

const needsRewrite = (block: readonly string[]): boolean => {
  const kinds = block.map(kindOf)
  const rows = kinds.filter((kind) => kind === 'row' || kind === 'separator').length
  return rows >= 2 || (kinds.includes('border') && rows >= 1)
}

export function normalizeMarkdownTables(text: string): string {
  if (!/^[ \t]*[|+]/m.test(text)) return text
  const lines = text.split('\n')
  const result: string[] = []
  let fence: string | null = null
  for (let at = 0; at < lines.length;) {
    const line = lines[at]!
    // Must come before the look for a table, so that bars within fenced code are left alone.
    fence = fenceAfterLine(line, fence)
    const end = fence === null && kindOf(line) ? tableEnd(lines, at) : at + 1
    const block = lines.slice(at, end)
    result.push(...(end > at + 1 && needsRewrite(block) ? rewrite(block) : block))
    // The lines jumped over are table lines or blank, so none of them could have opened a fence.
    at = end
  }
  return result.join('\n')
}
