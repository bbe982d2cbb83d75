/** The change of one file as a unified diff with a single hunk: from the first line that differs to the last. */
export interface LineDiff {
  additions: number
  deletions: number
  patch: string
}

const CONTEXT = 3

/**
 * A final line break ends the last line and doesn't begin another: "a\nb\n" and "a\nb" both give
 * two lines, so a change of that break alone shows no difference.
 */
const linesOf = (content: string): string[] => (content === '' ? [] : content.replace(/\n$/, '').split('\n'))

export function diffLines(before: string, after: string): LineDiff {
  const [old, now] = [linesOf(before), linesOf(after)]
  const shortest = Math.min(old.length, now.length)
  let start = 0
  while (start < shortest && old[start] === now[start]) start++
  let tail = 0
  // The limit keeps the tail from counting lines that the head already has. From "a" to "a\na" the
  // head takes the one old line, the tail stays 0, and one line is added.
  while (tail < shortest - start && old.at(-1 - tail) === now.at(-1 - tail)) tail++
  const removed = old.slice(start, old.length - tail)
  const added = now.slice(start, now.length - tail)
  const lead = old.slice(Math.max(0, start - CONTEXT), start)
  const trail = old.slice(old.length - tail).slice(0, CONTEXT)
  const range = (changed: string[]) => {
    const length = lead.length + changed.length + trail.length
    return `${length === 0 ? 0 : start - lead.length + 1},${length}`
  }
  const mark = (sign: string, lines: string[]) => lines.map((line) => sign + line)
  const hunk = [...mark(' ', lead), ...mark('-', removed), ...mark('+', added), ...mark(' ', trail)]
  return {
    additions: added.length,
    deletions: removed.length,
    patch: [`@@ -${range(removed)} +${range(added)} @@`, ...hunk].join('\n'),
  }
}
