const REPLACEMENTS: [RegExp, string][] = [
  [/\*\*(.+?)\*\*/g, '$1'],
  [/(?<!\w)__(.+?)__(?!\w)/g, '$1'],
  [/\*(.+?)\*/g, '$1'],
  [/(?<!\w)_(.+?)_(?!\w)/g, '$1'],
  [/~~(.+?)~~/g, '$1'],
  [/`([^`\n]+)`/g, '$1'],
  [/^#{1,6}\s+/gm, ''],
  [/\[([^[\]\n]+)\]\([^)\n]+\)/g, '$1'],
]

/** Plain text for previews of one line. Lists, quotes and code fences stay as they are. */
export const stripMarkdown = (text: string): string =>
  REPLACEMENTS.reduce((plain, [pattern, replacement]) => plain.replace(pattern, replacement), text)

/** No preview shows more, and a text made to be slow stays cheap. */
const LONGEST = 10_000

/** A cell's contents, without what only draws: dashes below a table's head, an empty cell. */
const cellsOf = (row: string): string[] =>
  row
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim())
    .filter((cell) => /[^-:=+\s]/.test(cell))

/** Nothing for a line that only draws: a fence, a rule, a part of a table's frame. */
function plainLine(line: string): string | null {
  const text = line.trim()
  if (/^(?:`{3}[^`]*|~{3}.*|(?=.*-{3})[-:|\s]+|\*{3,}|_{3,}|\+[-=+]+)$/.test(text)) return null
  // The last row may have been cut off.
  if (/^\|(?:$|\s|.*\|$|[-:])/.test(text)) return cellsOf(text).join(' · ') || null
  return line.replace(/^\s*(?:>\s?)+/, '')
}

/** What is left of a span or a link that was cut off before its end. */
const CUT_OFF = /\*\*(?=\w[^*\n]*$)|`(?=[^`\n]+$)|\[([^[\]\n]+)\]\([^()\s]*$/g

/** The beginning of a message or a result as people read it, without the marks of its tables, quotes and code. */
export const previewText = (markdown: string): string =>
  stripMarkdown(
    markdown
      .slice(0, LONGEST)
      .replace(/<br\s*\/?>/gi, ' ')
      .replace(/(?<!<)<(https?:\/\/[^\s<>]+)>/g, '$1')
      .split('\n')
      .map(plainLine)
      .filter((line) => line !== null)
      .join('\n'),
  ).replace(CUT_OFF, '$1')
