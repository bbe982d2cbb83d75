/*
 * Draws the patch of one file as a table with the old number, the new number and the text of each
 * line. The parsed lines are memoised by the patch's text and go to `LongTableRows`, along with a
 * made-up row that stands for the widest one. An empty or missing patch gets a note instead of a
 * table.
 */
import { type CSSProperties, useMemo } from 'react'
import { LongTableRows } from '../previews/long-table-rows'
import { parseUnifiedDiff, type UnifiedDiffLine } from './unified-diff'

/**
 * The parser takes the mark off added, deleted and context lines, so it is put back here. A hunk
 * line still has its own `@@`.
 */
const MARKS = { hunk: '', meta: ' ', add: '+', del: '−', context: ' ' }

const TINTS = {
  hunk: 'bg-hue-blue/10 text-hue-blue',
  meta: 'text-muted-foreground',
  add: 'bg-success/12',
  del: 'bg-danger/12',
  context: '',
}

const numberClass = 'w-px px-2 text-right text-muted-foreground tabular-nums select-none'

const UnifiedDiffRow = ({ kind, text, oldNo, newNo }: UnifiedDiffLine) => (
  <tr className={TINTS[kind]}>
    <td className={numberClass}>{oldNo}</td>
    <td className={numberClass}>{newNo}</td>
    <td className="pr-4 pl-1 whitespace-pre">
      {MARKS[kind]}
      {text}
    </td>
  </tr>
)

/** The longest line, with the largest numbers. */
function widestOf(lines: readonly UnifiedDiffLine[]): UnifiedDiffLine {
  let [text, width, oldNo, newNo] = ['', 0, 0, 0]
  for (const line of lines) {
    const tabs = line.text.split('\t').length - 1
    // A tab is counted as eight characters, the most that it takes at the default tab size: '\ta'
    // has a length of 2 and a width of 9.
    const lineWidth = line.text.length + tabs * 7
    if (lineWidth > width) [text, width] = [line.text, lineWidth]
    oldNo = Math.max(oldNo, line.oldNo ?? 0)
    newNo = Math.max(newNo, line.newNo ?? 0)
  }
  // The text and the two numbers may come from three different lines, as each column has its own
  // largest value.
  return { kind: 'context', text, oldNo, newNo }
}

interface UnifiedDiffViewProps {
  /** Missing for a binary or very large file. */
  patch: string | null | undefined
  style?: CSSProperties
}

export function UnifiedDiffView({ patch, style }: UnifiedDiffViewProps) {
  // Without the trim, a newline at the end of the patch would be parsed as one more context line.
  const text = patch?.trim() ?? ''
  const { lines, widest } = useMemo(() => {
    const lines = parseUnifiedDiff(text)
    return { lines, widest: widestOf(lines) }
  }, [text])
  // Stands after `useMemo`, since hooks have to run in the same order in each render.
  if (!text)
    return <p className="p-4 text-center text-muted-foreground">No patch available (binary or too large).</p>
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the arrow keys scroll it
    <section tabIndex={0} aria-label="File diff" style={style} className="overflow-auto font-mono text-xs">
      <table className="w-full border-collapse">
        <LongTableRows
          rows={lines}
          widest={widest}
          columns={3}
          rowHeight="(1lh)"
          textOf={({ kind, text }) => MARKS[kind] + text}
        >
          {(line, index) => <UnifiedDiffRow key={index} {...line} />}
        </LongTableRows>
      </table>
    </section>
  )
}
