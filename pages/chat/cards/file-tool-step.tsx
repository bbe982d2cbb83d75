/** A step that read or changed a file, with the lines that it changed. */
import { File } from 'lucide-react'
import { Spinner } from '@/ui/spinner'
import type { FileStepModel, StepDiffLine } from '../activity/file-step'
import { capitalize } from '@/core/capitalize'
import { ToolStepIcon } from '../activity/tool-icon'
import { FoldingTrailRow, StepElapsed, TrailLabel, type TrailStepProps } from './tool-trail'

/**
 * The label is cut off when space is short, so the title keeps the path readable on hover.
 */
const FileToolPathChip = ({ pathLabel, pathTitle }: { pathLabel: string; pathTitle: string }) => (
  <span
    data-testid="file-tool-path"
    title={pathTitle}
    className="flex min-w-0 items-center gap-1 rounded-md bg-surface-sunken px-1.5 font-mono text-xs leading-5"
  >
    <File aria-hidden className="size-3" />
    <span className="truncate">{pathLabel}</span>
  </span>
)

/**
 * Typed by the kinds of line, so a new kind doesn't compile until it has a look. The marker of
 * 'context' is a space, kept by `whitespace-pre`, while 'meta' has none at all.
 */
const LINE_LOOK: Readonly<Record<StepDiffLine['kind'], { marker: string; tint: string }>> = {
  add: { marker: '+', tint: 'bg-success/10' },
  del: { marker: '−', tint: 'bg-danger/10' },
  meta: { marker: '', tint: 'bg-muted text-muted-foreground' },
  context: { marker: ' ', tint: '' },
}

/**
 * The marker sits in a cell of its own that can't be selected, so copied lines come without the
 * plus and minus signs. Long lines wrap, with their spaces kept.
 */
function FileToolDiffRow({ line: { kind, text } }: { line: StepDiffLine }) {
  const { marker, tint } = LINE_LOOK[kind]
  return (
    <tr data-kind={kind} className={tint}>
      <td className="w-5 pl-2 align-top whitespace-pre text-muted-foreground select-none">{marker}</td>
      <td className="pr-2 wrap-anywhere whitespace-pre-wrap">{text}</td>
    </tr>
  )
}

/** An agent may write a whole book in one step. */
const MOST_LINES = 400

/**
 * Renders at most `MOST_LINES` rows and tells how many were left out; no button brings in the
 * rest. The index can serve as the key because the rows hold no state of their own.
 */
function FileToolDiff({ lines }: { lines: readonly StepDiffLine[] }) {
  // With 1000 lines this is 600. It goes negative for a short diff, 10 lines giving -390, hence
  // the check for more than 0 below.
  const hidden = lines.length - MOST_LINES
  return (
    <section aria-label="File diff" data-testid="file-tool-diff">
      <table className="w-full border-collapse font-mono text-xs leading-5 text-foreground">
        <tbody>
          {lines.slice(0, MOST_LINES).map((line, place) => (
            <FileToolDiffRow key={place} line={line} />
          ))}
        </tbody>
      </table>
      {hidden > 0 && <p className="px-2 py-1 text-xs text-muted-foreground">and {hidden} more lines</p>}
    </section>
  )
}

interface FileToolStepProps extends TrailStepProps {
  model: FileStepModel
  /**
   * Whether the diff starts unfolded; closed unless the caller says otherwise.
   */
  defaultOpen?: boolean
}

/**
 * Builds the two parts that `FoldingTrailRow` takes: the line that sums the step up, and the diff
 * as the body.
 */
export function FileToolStep({ step, model, animated = false, defaultOpen = false }: FileToolStepProps) {
  const { kind, paths, pathLabel, pathTitle, diffLines } = model
  // The kind itself, capitalized, is the label; only 'other' would say nothing to a reader and
  // becomes "File". The path chip is left out when the model has no paths, and the spinner shows
  // only while the step is running.
  const line = (
    <>
      <ToolStepIcon name={step.name} fallbackClassName="text-hue-sky" />
      <TrailLabel animated={animated}>{kind === 'other' ? 'File' : capitalize(kind)}</TrailLabel>
      {paths.length > 0 && <FileToolPathChip pathLabel={pathLabel} pathTitle={pathTitle} />}
      <StepElapsed step={step} />
      {step.status === 'running' && <Spinner label="Running" className="size-3" />}
    </>
  )
  // Becomes `false` when no lines changed, as for a step that only read a file. The path is
  // repeated here in full, since the chip may have cut it off. The box has a limited height and
  // scrolls, and `tabIndex` lets the keyboard reach it.
  const body = diffLines.length > 0 && (
    <>
      {paths.length > 0 && (
        <p className="mb-1 text-xs wrap-anywhere text-muted-foreground">
          File <span data-testid="file-tool-expanded-path">{pathTitle}</span>
        </p>
      )}
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls */}
      <div tabIndex={0} className="max-h-72 overflow-auto rounded-lg border border-border">
        <FileToolDiff lines={diffLines} />
      </div>
    </>
  )
  // `data-kind` puts the raw kind on the row, unlike the label, which hides 'other' behind "File".
  return (
    <FoldingTrailRow
      id={step.id}
      testId="file-tool-step"
      data={{ 'data-kind': kind }}
      {...{ line, body, defaultOpen }}
    />
  )
}
