/**
 * The editor ends all lines of a text alike. This keeps how each line of a file ended, so that saving one changes
 * no line that the user has left alone.
 */

export interface LineChange {
  range: { startLineNumber: number; endLineNumber: number }
  text: string
}

const BREAKS = /\r\n|\r|\n/g

export interface LineEndings {
  /** The changes of one edit, the last place first, as the editor reports them. */
  follow: (changes: readonly LineChange[], usual: string) => void
  join: (lines: readonly string[]) => string
}

/** Undefined for a text whose lines end alike, as nearly all do. */
export function mixedLineEndings(text: string): LineEndings | undefined {
  if (!text.includes('\r')) return undefined
  let endings: string[] = text.match(BREAKS) ?? []
  if (endings.every((ending) => ending === endings[0] && ending !== '\r')) return undefined
  return {
    follow(changes, usual) {
      for (const { range, text: typed } of changes) {
        const typedEndings = Array.from(typed.match(BREAKS) ?? [], () => usual)
        endings = [
          ...endings.slice(0, range.startLineNumber - 1),
          ...typedEndings,
          ...endings.slice(range.endLineNumber - 1),
        ]
      }
    },
    join: (lines) => lines.map((line, index) => line + (endings[index] ?? '')).join(''),
  }
}
