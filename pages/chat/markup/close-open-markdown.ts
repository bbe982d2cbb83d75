/**
 * Half-written markup at the end of a growing text, drawn as what it is about to be: code and emphasis end where the
 * text does, a link is its label so far, and marks that mean nothing yet wait.
 */
import { fenceAfterLine } from './split-settled-markdown'

const openFence = (text: string): { marks: string | null; start: number } => {
  let marks: string | null = null
  let start = 0
  for (let from = 0; from <= text.length;) {
    const lineFeed = text.indexOf('\n', from)
    const end = lineFeed < 0 ? text.length : lineFeed
    const before = marks
    marks = fenceAfterLine(text.slice(from, end), marks)
    if (before === null && marks !== null) start = from
    from = end + 1
  }
  return { marks, start }
}

/** Code, up to a closing fence of which only a part is there. */
const closeFence = (text: string, marks: string): string => {
  const lastLine = text.slice(text.lastIndexOf('\n') + 1)
  const isHalfFence = /^\s*[`~]+$/.test(lastLine) && lastLine.trim()[0] === marks[0]
  const code = isHalfFence ? text.slice(0, text.length - lastLine.length - 1) : text
  return `${code}\n${marks}`
}

const MARKS_ALONE = /^\s*(?:(?:[-+*_=>#`~|]|\d+[.)])\s*)+$|^\s*\d{1,3}$|^\s*:(?::|$)/

/** Without a last line that holds nothing but marks, and without a table of which no row is there. */
const withoutLooseMarks = (text: string): string => {
  const lastStart = text.lastIndexOf('\n') + 1
  if (MARKS_ALONE.test(text.slice(lastStart))) return text.slice(0, lastStart)
  const table = /(?:^|\n)\s*(?:\||\+[-=+])[^\n]*(?:\n[^\n]*)?$/.exec(text.slice(text.lastIndexOf('\n\n') + 1))
  return table ? text.slice(0, text.length - table[0].trimStart().length) : text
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

const LONGEST_LABEL = 200

/** Closes what is open in the one paragraph that the text is. */
function closeInline(text: string): string {
  const lastTicks = new Map<number, number>()
  for (const run of text.matchAll(/`+/g)) lastTicks.set(run[0].length, run.index)

  /** What is open, outermost first: emphasis by its marks, a link by "[". */
  const open: { marks: string; at: number }[] = []
  const closed = (body: string): string =>
    body.trimEnd() +
    open
      .toReversed()
      .map(({ marks }) => (marks === '[' ? ']()' : marks))
      .join('')

  const token = /\\[^]|`+|!?\[|\]\(?|\*+|_+|~~+/g
  for (let match = token.exec(text); match; match = token.exec(text)) {
    const [marks] = match
    const at = match.index
    const end = token.lastIndex
    const before = text[at - 1]
    const after = text[end]
    if (marks[0] === '\\') continue
    if (marks[0] === '`') {
      if (lastTicks.get(marks.length)! > at) {
        const closing = new RegExp(`(?<!\`)${marks}(?!\`)`, 'g')
        closing.lastIndex = end
        closing.exec(text)
        token.lastIndex = closing.lastIndex || end
        continue
      }
      const code = text.slice(end).replace(/`+$/, '')
      return closed(text.slice(0, at) + (code.trim() === '' ? '' : marks + code.trimEnd() + marks))
    }
    if (marks === '![' || marks === '[') {
      if (marks === '![' && !text.includes(']', end)) return closed(text.slice(0, at))
      if (!isWord(before) && !isSpace(after) && after !== ']') open.push({ marks, at })
      continue
    }
    if (marks[0] === ']') {
      const link = open.findLastIndex(({ marks }) => marks.endsWith('['))
      if (link < 0) continue
      const { marks: opening, at: start } = open[link]!
      open.length = link
      const label = text.slice(start + opening.length, at)
      const isUndecided = end === text.length
      if (marks === ']') {
        if (isUndecided && !/^[\dx]+$/i.test(label)) return closed(`${text.slice(0, at)}]()`)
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
  const text = withoutLooseMarks(tail)
  const start = lastLeafStart(text)
  return text.slice(0, start) + closeInline(text.slice(start))
}
