/**
 * A markdown text as the pieces that it can be drawn in one by one, and the rule by which a piece has settled:
 * nothing that follows can change it any more.
 */

/** The item of a list. Items that follow each other with like marks are one list. */
interface ListMark {
  /** "-", "*" or "+", or what stands after a number. */
  mark: string
  start: number
}

export interface MarkdownPiece {
  text: string
  item: ListMark | null
}

/** The marks that open the code block in which the text stands after the line, or null outside of one. */
export function fenceAfterLine(line: string, open: string | null): string | null {
  const [, marks, rest = ''] = /^\s*(`{3,}|~{3,})([^]*)/.exec(line) ?? []
  if (marks === undefined) return open
  if (open === null) return marks[0] === '`' && rest.includes('`') ? null : marks
  return marks[0] === open[0] && marks.length >= open.length && rest.trim() === '' ? null : open
}

export const isTableLine = (line: string): boolean => /^\s*(?:\||\+[-=+]|\+$)/.test(line)

/** In columns: a tab goes on to the next fourth. */
const indentOf = (line: string): number => {
  let columns = 0
  for (const character of /^\s*/.exec(line)![0]) columns += character === '\t' ? 4 - (columns % 4) : 1
  return columns
}
const isRule = (line: string): boolean => /^\s*([-*_])(?:\s*\1){2,}\s*$/.test(line)

const isHeading = (line: string): boolean => /^ {0,3}#{1,6}(?:\s|$)/.test(line)

/** Whether a line ends the paragraph above it without a blank line between them. */
const interrupts = (line: string): boolean =>
  isHeading(line) || isRule(line) || /^ {0,3}(?:>|::\S)/.test(line) || fenceAfterLine(line, null) !== null

interface Item extends ListMark {
  /** How far a line is indented that belongs to the item. */
  indent: number
}

const itemOf = (line: string): Item | null => {
  const [lead = '', digits = '', mark = ''] = /^ {0,3}(?:(\d{1,9})([.)])|[-*+]) {1,4}(?=\S)/.exec(line) ?? []
  if (lead === '' || isRule(line)) return null
  return { mark: mark || lead.trim(), start: Number(digits || 1), indent: lead.length }
}

/** Where pieces begin in a text that begins with one. */
function pieceStarts(text: string): number[] {
  const starts = [0]
  let item: Item | null = null
  let fence: string | null = null
  let containers = 0
  let isInParagraph = false
  let lastFilled = ''
  for (let start = 0; start < text.length;) {
    const lineFeed = text.indexOf('\n', start)
    const end = lineFeed < 0 ? text.length : lineFeed
    const line = text.slice(start, end)
    if (fence === null && line.trim() === '') {
      isInParagraph = false
    } else {
      if (fence === null && containers === 0) {
        const next = itemOf(line)
        const isInItem = item !== null && indentOf(line) >= item.indent
        // A number other than 1 begins no list inside a paragraph.
        const beginsItem = next !== null && !isInItem && (!isInParagraph || item !== null || next.start === 1)
        const continues =
          isInItem || (item === null && indentOf(line) > 0) || (isTableLine(line) && isTableLine(lastFilled))
        const goesOn = isInParagraph && !(item !== null && interrupts(line))
        if (beginsItem || !(goesOn || continues)) {
          if (lastFilled !== '') starts.push(start)
          item = next
        }
      }
      isInParagraph = fence === null && !isHeading(line) && !isRule(line)
      fence = fenceAfterLine(line, fence)
      if (fence === null && /^\s*:::/.test(line)) {
        containers = Math.max(0, containers + (/^\s*:{3,}\s*$/.test(line) ? -1 : 1))
      }
      lastFilled = line
    }
    start = end + 1
  }
  return starts
}

const pieceOf = (text: string): MarkdownPiece => {
  const item = itemOf(text.slice(text.search(/^.*\S/m)))
  return { text, item: item && { mark: item.mark, start: item.start } }
}

/** The text up to where it has settled, in pieces, and the one that may still change. */
export function splitSettledMarkdown(text: string): { settled: MarkdownPiece[]; tail: MarkdownPiece } {
  const starts = pieceStarts(text)
  const pieces = starts.map((start, index) => pieceOf(text.slice(start, starts[index + 1])))
  return { tail: pieces.pop()!, settled: pieces }
}

/** What is drawn together: one piece, or the items of one list. */
export interface PieceGroup {
  item: ListMark | null
  pieces: readonly MarkdownPiece[]
}

/** What stands under one heading. While a text grows, only its last section is laid out again. */
export type MarkdownSection = readonly PieceGroup[]

const LONGEST_SECTION = 16

const isSameList = (group: PieceGroup, { item }: PieceGroup | MarkdownPiece): boolean =>
  group.item !== null && group.item.mark === item?.mark

function groupsOf(pieces: readonly MarkdownPiece[]): PieceGroup[] {
  const groups: { item: ListMark | null; pieces: MarkdownPiece[] }[] = []
  for (const piece of pieces) {
    const last = groups.at(-1)
    if (last && isSameList(last, piece)) last.pieces.push(piece)
    else groups.push({ item: piece.item, pieces: [piece] })
  }
  return groups
}

const beginsSection = ({ item, pieces }: PieceGroup, section: MarkdownSection): boolean =>
  item === null && (/^\s*#/.test(pieces[0]!.text) || section.length >= LONGEST_SECTION)

const withPieces = (
  sections: readonly MarkdownSection[],
  pieces: readonly MarkdownPiece[],
): readonly MarkdownSection[] => {
  const result = [...sections]
  for (const group of groupsOf(pieces)) {
    const section = result.pop() ?? []
    const last = section.at(-1)
    if (last && isSameList(last, group)) {
      result.push([...section.slice(0, -1), { item: last.item, pieces: [...last.pieces, ...group.pieces] }])
    } else if (section.length > 0 && beginsSection(group, section)) {
      result.push(section, [group])
    } else {
      result.push([...section, group])
    }
  }
  return result
}

/** Splits one text again and again while it grows, each time from where it had settled. */
export function markdownSplitter(): (text: string) => readonly MarkdownSection[] {
  let settledText = ''
  let settledSections: readonly MarkdownSection[] = []
  return (text) => {
    // In a long text, "startsWith" takes ten times as long.
    if (text.slice(0, settledText.length) !== settledText) {
      settledText = ''
      settledSections = []
    }
    const { settled, tail } = splitSettledMarkdown(text.slice(settledText.length))
    if (settled.length > 0) {
      settledText = text.slice(0, text.length - tail.text.length)
      settledSections = withPieces(settledSections, settled)
    }
    return withPieces(settledSections, [tail])
  }
}
