/** Reads the patch of one file, with the line numbers of both sides. */

export interface UnifiedDiffLine {
  kind: 'hunk' | 'meta' | 'add' | 'del' | 'context'
  text: string
  /**
   * Only on lines that this side has: an added line has no `oldNo`, a deleted one no `newNo`, and
   * hunk and meta lines have neither.
   */
  oldNo?: number
  newNo?: number
}

/**
 * Captures the two start numbers. The counts may be left out, as in `@@ -1 +1 @@`.
 */
const HUNK = /^@@\s+-(\d+)(?:,\d+)?\s+\+(\d+)(?:,\d+)?\s+@@/
const META = /^(?:\+\+\+|---|diff |index |\\)/

export function parseUnifiedDiff(patch: string): UnifiedDiffLine[] {
  let oldNo = 0
  let newNo = 0
  return patch
    .replaceAll('\r\n', '\n')
    .split('\n')
    .map((line): UnifiedDiffLine => {
      if (line.startsWith('@@')) {
        const [, oldStart, newStart] = HUNK.exec(line) ?? []
        // A header that doesn't match leaves both counters as they were.
        if (oldStart && newStart) [oldNo, newNo] = [Number(oldStart), Number(newStart)]
        return { kind: 'hunk', text: line }
      }
      if (META.test(line)) return { kind: 'meta', text: line }
      if (line.startsWith('+')) return { kind: 'add', text: line.slice(1), newNo: newNo++ }
      if (line.startsWith('-')) return { kind: 'del', text: line.slice(1), oldNo: oldNo++ }
      // Takes off one space at most, so that the indentation stays.
      return { kind: 'context', text: line.replace(/^ /, ''), oldNo: oldNo++, newNo: newNo++ }
    })
}
