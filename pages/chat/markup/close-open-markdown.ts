/**
 * Half-written markup at the end of a growing text, drawn as what it is about to be: code and emphasis end where the
 * text does, a link is its label so far, and marks that mean nothing yet wait.
 */
import { fenceAfterLine, isTableLine } from './split-settled-markdown'

/** The code block that is open at the end of the text, and where the last one that isn't ended. */
const openFence = (text: string): { marks: string | null; start: number; closedAt: number } => {
  let marks: string | null = null
  let start = 0
  let closedAt = 0
  for (let from = 0; from <= text.length;) {
    const lineFeed = text.indexOf('\n', from)
    const end = lineFeed < 0 ? text.length : lineFeed
    const before = marks
    marks = fenceAfterLine(text.slice(from, end), marks)
    if (before === null && marks !== null) start = from
    from = end + 1
    if (before !== null && marks === null) closedAt = from
  }
  return { marks, start, closedAt }
}

/** Code, up to a closing fence of which only a part is there. */
const closeFence = (text: string, marks: string): string => {
  const lastLine = text.slice(text.lastIndexOf('\n') + 1)
  const isHalfFence = /^\s*[`~]+$/.test(lastLine) && lastLine.trim()[0] === marks[0]
  const code = isHalfFence ? text.slice(0, text.length - lastLine.length - 1) : text
  return `${code}${code.includes('\n') ? '' : '\n'}\n${marks}`
}

const MARKS_ALONE =
  /^\s*(?:(?:[-+*_=>#`~|]|\d+[.)])\s*)+$|^\s*\d{1,3}$|^\s*:(?::|$)|^\s*[-*+] \[[ x]?\]?\s*$/i

/** Without a last line that holds nothing but marks, and without a table whose second line is not complete. */
const withoutLooseMarks = (text: string): string => {
  const lastStart = text.lastIndexOf('\n') + 1
  let tableStart = text.length
  let tableLines = 0
  for (let end = text.length; end >= 0;) {
    const start = text.lastIndexOf('\n', end - 1) + 1
    const line = text.slice(start, end)
    if (!isTableLine(line) && !(end === text.length && line.trim() === '')) break
    tableLines += 1
    tableStart = start
    if (start === 0 || tableLines > 2) break
    end = start - 1
  }
  if (tableStart < lastStart && tableLines <= 2) return text.slice(0, tableStart)
  if (tableStart === lastStart && tableLines === 1 && text.length > lastStart) return text.slice(0, lastStart)
  return MARKS_ALONE.test(text.slice(lastStart)) ? text.slice(0, lastStart) : text
}

/** From the last line that begins a paragraph, an item, a heading, a quote or a table row. */
const lastLeafStart = (text: string): number => {
  for (let end = text.length; ;) {
    const start = text.lastIndexOf('\n', end - 1) + 1
    const line = text.slice(start, end)
    if (start === 0 || /^\s*(?:[-*+>|]|#+|\d+[.)])\s/.test(line)) return start
    if (line.trim() === '') return Math.min(end + 1, text.length)
    end = start - 1
  }
}

const isSpace = (character: string | undefined): boolean => character === undefined || /\s/.test(character)
const isWord = (character: string | undefined): boolean =>
  character !== undefined && /[\p{L}\p{N}]/u.test(character)

/** At the end of the text it may still be a link's, or as it stands: "[1]", "[x]". */
const SHORT_LABEL = /^[^\]\n]{0,3}\]?$/
const LONGEST_LABEL = 200
/** Nobody writes more; a text made to be slow stays as it stands. */
const DEEPEST = 50

/** Characters that may be markup, and what stands beside them. */
interface Mark {
  marks: string
  at: number
  end: number
  before: string | undefined
  after: string | undefined
}

/** Closes what is open in the one paragraph that the text is. */
function closeInline(text: string): string {
  const lastTicks = new Map<number, number>()
  for (const run of text.matchAll(/`+/g)) lastTicks.set(run[0].length, run.index)
  const lastBracket = text.lastIndexOf(']')
  const lastLineFeed = text.lastIndexOf('\n')

  /** What is open, outermost first: emphasis by its marks, a link by "[". */
  const open: Pick<Mark, 'marks' | 'at'>[] = []
  const closed = (body: string): string => {
    let shown = body.trimEnd()
    let ends = ''
    for (const { marks, at } of open.toReversed()) {
      // Marks around nothing would show as they are.
      if (shown.length <= at + marks.length) shown = shown.slice(0, at).trimEnd()
      else ends += marks === '[' ? ']()' : marks
    }
    return shown + ends
  }

  const token = /\\(?:[^]|$)|`+|!?\[|\]\(?|\*+|_+|~+|!$|<[^\s<>]*$/g

  // Each of these reads one mark, and answers what to show when the text ends before that mark has a meaning.

  const readAddress = ({ marks, at }: Mark) => {
    if ('<https://'.startsWith(marks)) return text.slice(0, at)
    if (/^<https?:\/\/./.test(marks)) return `${text}>`
    token.lastIndex = at + 1
    return undefined
  }
  const readCode = ({ marks, at, end }: Mark) => {
    if (lastTicks.get(marks.length)! > at) {
      const closing = new RegExp(`(?<!\`)${marks}(?!\`)`, 'g')
      closing.lastIndex = end
      closing.exec(text)
      token.lastIndex = closing.lastIndex || end
      return undefined
    }
    let codeEnd = text.length
    while (codeEnd > end && /[\s`]/.test(text[codeEnd - 1]!)) codeEnd -= 1
    return text.slice(0, codeEnd > end ? codeEnd : at) + (codeEnd > end ? marks : '')
  }
  const readLabelStart = ({ marks, at, end, before, after }: Mark) => {
    const waits = marks === '[' ? SHORT_LABEL.test(text.slice(end)) : lastBracket < end
    if (waits) return text.slice(0, at)
    if (!isWord(before) && !isSpace(after) && after !== ']') open.push({ marks, at })
    return undefined
  }
  const readLabelEnd = ({ marks, at, end }: Mark) => {
    const link = open.findLastIndex((entry) => entry.marks.endsWith('['))
    if (link < 0) return undefined
    const { marks: opening, at: start } = open[link]!
    open.length = link
    const isPicture = opening === '!['
    let isUndecided = end === text.length
    if (marks === '](') {
      const destination = /^[^\s()]*(?:\([^\s()]*\)[^\s()]*)*(?:\s[^)]*)?\)/.exec(text.slice(end, end + 4000))
      if (destination) token.lastIndex = end + destination[0].length
      isUndecided = !destination && (isPicture || lastLineFeed < end)
    }
    if (!isUndecided) return undefined
    return isPicture ? text.slice(0, start) : `${text.slice(0, at)}]()`
  }
  const readEmphasis = ({ marks, at, end, before, after }: Mark) => {
    if (marks[0] === '_' && isWord(before) && isWord(after)) return undefined
    // Half of a closing pair, or marks that open what has not begun.
    if (end === text.length) return text.slice(0, at)
    const top = open.findLastIndex((entry) => entry.marks[0] === marks[0])
    if (top >= 0 && !isSpace(before)) open.length = top
    else if (!isSpace(after)) open.push({ marks, at })
    return undefined
  }
  const read = (mark: Mark): string | undefined => {
    const { marks, at, before } = mark
    if (marks === '!') return isWord(before) ? text : text.slice(0, at)
    if (marks[0] === '\\') return marks.length === 1 ? text.slice(0, at) : undefined
    if (marks[0] === '<') return readAddress(mark)
    if (marks[0] === '`') return readCode(mark)
    if (marks.endsWith('[')) return readLabelStart(mark)
    return marks[0] === ']' ? readLabelEnd(mark) : readEmphasis(mark)
  }

  for (let match = token.exec(text); match; match = token.exec(text)) {
    if (open.length > DEEPEST) return text
    const [marks] = match
    const at = match.index
    const end = token.lastIndex
    const shown = read({ marks, at, end, before: text[at - 1], after: text[end] })
    if (shown !== undefined) return closed(shown)
  }
  const label = open.findIndex(({ marks, at }) => marks === '[' && text.length - at > LONGEST_LABEL)
  if (label >= 0) open.splice(label, 1)
  return closed(text)
}

export function closeOpenMarkdown(tail: string): string {
  const fence = openFence(tail)
  if (fence.marks !== null) {
    // The language is still being named.
    return tail.includes('\n', fence.start) ? closeFence(tail, fence.marks) : tail.slice(0, fence.start)
  }
  if (fence.closedAt >= tail.length) return tail
  const text = withoutLooseMarks(tail)
  const start = Math.max(fence.closedAt, lastLeafStart(text))
  return text.slice(0, start) + closeInline(text.slice(start))
}
