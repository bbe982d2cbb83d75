/** The code of a markdown text, which every operation on markup leaves as it was typed. */

interface TextPart {
  text: string
  isCode: boolean
}

interface Run {
  at: number
  marks: string
  /** The next run of the same marks. */
  next: Run | undefined
}

function runsOf(text: string): Run[] {
  const runs: Run[] = []
  for (const { 0: marks, index: at } of text.matchAll(/\\[^]|`+|~{3,}/g))
    if (marks[0] !== '\\') runs.push({ at, marks, next: undefined })
  const latest = new Map<string, Run>()
  for (const run of runs.toReversed()) {
    run.next = latest.get(run.marks)
    latest.set(run.marks, run)
  }
  return runs
}

/** A fenced block ends with the text at the latest, a span within its line. */
export function splitCode(text: string): TextPart[] {
  const parts: TextPart[] = []
  let written = 0
  let lineEnd = -1
  const add = (end: number, isCode: boolean) => {
    if (end > written) parts.push({ text: text.slice(written, end), isCode })
    written = Math.max(written, end)
  }
  for (const { at, marks, next } of runsOf(text)) {
    if (at < written) continue
    const isFence = marks.length >= 3
    if (!isFence && lineEnd < at) {
      lineEnd = text.indexOf('\n', at)
      if (lineEnd < 0) lineEnd = text.length
    }
    if (!isFence && !(next && next.at < lineEnd)) continue
    add(at, false)
    add(next ? next.at + next.marks.length : text.length, true)
  }
  add(text.length, false)
  return parts
}

export const outsideCode = (text: string, change: (text: string) => string): string =>
  text.includes('`') || text.includes('~~~')
    ? splitCode(text)
        .map((part) => (part.isCode ? part.text : change(part.text)))
        .join('')
    : change(text)
