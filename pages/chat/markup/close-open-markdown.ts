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

/** Closes what is open in the one paragraph that the text is. */
function closeInline(text: string): string {
  const lastTicks = new Map<number, number>()
  for (const run of text.matchAll(/`+/g)) lastTicks.set(run[0].length, run.index)

  const lastBracket = text.lastIndexOf(']')

  /** What is open, outermost first: emphasis by its marks, a link by "[". */
  const open: { marks: string; at: number }[] = []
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
  for (let match = token.exec(text); match; match = token.exec(text)) {
    if (open.length > DEEPEST) return text
    const [marks] = match
    const at = match.index
    const end = token.lastIndex
    const before = text[at - 1]
    const after = text[end]
    if (marks === '!') return closed(isWord(before) ? text : text.slice(0, at))
    if (marks[0] === '<') {
      if ('<https://'.startsWith(marks)) return closed(text.slice(0, at))
      if (/^<https?:\/\/./.test(marks)) return closed(`${text}>`)
      token.lastIndex = at + 1
      continue
    }
    if (marks[0] === '\\') {
      if (marks.length === 1) return closed(text.slice(0, at))
      continue
    }
    if (marks[0] === '`') {
      if (lastTicks.get(marks.length)! > at) {
        const closing = new RegExp(`(?<!\`)${marks}(?!\`)`, 'g')
        closing.lastIndex = end
        closing.exec(text)
        token.lastIndex = closing.lastIndex || end
        continue
      }
      const code = text.slice(end).replace(/[\s`]+$/, '')
      return closed(text.slice(0, at) + (code && marks + code + marks))
    }
    if (marks === '![' || marks === '[') {
      const waits = marks === '[' ? SHORT_LABEL.test(text.slice(end)) : lastBracket < end
      if (waits) return closed(text.slice(0, at))
      if (!isWord(before) && !isSpace(after) && after !== ']') open.push({ marks, at })
      continue
    }
    if (marks[0] === ']') {
      const link = open.findLastIndex(({ marks }) => marks.endsWith('['))
      if (link < 0) continue
      const { marks: opening, at: start } = open[link]!
      open.length = link
      const isUndecided = end === text.length
      if (marks === ']') {
        if (isUndecided) return closed(opening === '![' ? text.slice(0, start) : `${text.slice(0, at)}]()`)
        continue
      }
      const destination = /^[^\s()]*(?:\([^\s()]*\)[^\s()]*)*(?:\s[^)]*)?\)/.exec(text.slice(end, end + 4000))
      if (destination) token.lastIndex = end + destination[0].length
      else if (opening === '![') return closed(text.slice(0, start))
      else if (!/\n/.test(text.slice(end))) return closed(`${text.slice(0, at)}]()`)
      continue
    }
    const top = open.findLastIndex((entry) => entry.marks[0] === marks[0])
    const isInWord = marks[0] === '_' && isWord(before) && isWord(after)
    if (isInWord) continue
    if (end === text.length) {
      // Half of a closing pair, or marks that open what has not begun.
      return closed(text.slice(0, at))
    }
    if (top >= 0 && !isSpace(before)) open.length = top
    else if (!isSpace(after)) open.push({ marks, at })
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
