/** The steps of a trace, one line each: what ran, on what, for how long and to which end. */
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { Spinner } from '@/ui/spinner'
import { gitProjectStepModel } from '../activity/git-project-step'
import { searchStepModel } from '../engine/steps/search-labels'
import { formatStepDuration, useStepElapsed } from '../activity/step-duration'
import { ThinkingText } from '../activity/thinking-text'
import { ToolStepIcon } from '../activity/tool-icon'
import { bashCommandOf, bashStepTitle, toolStepLabel, toolStepTitle } from '../engine/steps/tool-labels'
import {
  TraceAccordion,
  TraceAccordionContent,
  TraceAccordionItem,
  TraceAccordionTrigger,
} from '../activity/trace-accordion'
import type { AgentTraceStep } from '../engine/message/chat-message'

export interface TrailStepProps {
  step: AgentTraceStep
  animated?: boolean
}

interface TrailChipProps {
  text: string
  title?: string
  mono?: boolean
}

/**
 * The title falls back to the text, so a chip cut off at its greatest width can be read in full on
 * hover. Monospace is the default, and prose such as the title of a pull request has to opt out.
 */
const TrailChip = ({ text, title = text, mono = true }: TrailChipProps) => (
  <span
    title={title}
    className={cn(
      'max-w-72 min-w-0 truncate rounded-md bg-surface-sunken px-1.5 text-xs leading-5',
      mono && 'font-mono',
    )}
  >
    {text}
  </span>
)

/**
 * An empty list draws nothing, not even the wrapper, which would add a gap to the line. Chips have
 * no id and keep no state, so their place will do as key.
 */
const TrailChipList = ({ chips }: { chips: readonly TrailChipProps[] }) =>
  chips.length > 0 && (
    <span className="flex min-w-0 items-center gap-1">
      {chips.map((chip, place) => (
        <TrailChip key={place} {...chip} />
      ))}
    </span>
  )

/**
 * Statuses other than these two draw no dot. The colour alone would tell nothing to a screen
 * reader, hence the label.
 */
const TrailStatusDot = ({ status }: { status: AgentTraceStep['status'] }) =>
  (status === 'failed' || status === 'completed') && (
    <DrawnImage
      label={status === 'failed' ? 'Failed' : 'Completed'}
      className={cn('size-1.5 shrink-0 rounded-full', status === 'failed' ? 'bg-danger' : 'bg-success')}
    />
  )

/**
 * Without a text there is no element, so a step whose time isn't known leaves no gap in the line.
 */
const Elapsed = ({ text }: { text: string | undefined }) =>
  text && <span className="shrink-0 text-xs text-faint-foreground tabular-nums">{text}</span>

/**
 * For a duration that is already fixed. StepElapsed is the one for a step that may still be
 * running.
 */
export const TrailDuration = ({ ms }: { ms: number | undefined }) => <Elapsed text={formatStepDuration(ms)} />

/** How long the step took; counts on while it runs. */
export const StepElapsed = ({ step: { status, startedAt, durationMs } }: { step: AgentTraceStep }) => (
  <Elapsed text={useStepElapsed(status === 'running', startedAt, durationMs)} />
)

export const TrailEnd = ({ status }: { status: AgentTraceStep['status'] }) =>
  status === 'running' ? (
    <Spinner label="Running" className="size-3 text-muted-foreground" />
  ) : (
    <TrailStatusDot status={status} />
  )

/**
 * Both forms must be able to shrink: an item in a flex row doesn't get narrower than its content
 * by itself, and a long label would push the time and the end out of the line.
 */
export const TrailLabel = ({ animated, children }: { animated: boolean; children: string }) =>
  animated ? (
    <ThinkingText className="shrink">{children}</ThinkingText>
  ) : (
    <span className="min-w-0 truncate">{children}</span>
  )

/**
 * className stands after the spread, so one passed in by a caller has no effect; data attributes
 * and the like get through.
 */
export const TrailLine = (props: ComponentProps<'div'>) => (
  <div {...props} className="flex min-w-0 items-center gap-2 py-1 text-sm text-muted-foreground" />
)

interface ToolTrailRowProps extends TrailStepProps {
  label: string
  chips?: ReactNode
  fullTitle?: string | undefined
  testId: string
}

/**
 * The common frame of the four tool steps below, which differ in label, chips and title. The full
 * title becomes a hover text just where it differs from the label, so a step that passes its label
 * twice gets none.
 */
function ToolTrailRow({ step, animated = false, label, chips, fullTitle, testId }: ToolTrailRowProps) {
  return (
    <TrailLine data-testid={testId}>
      <ToolStepIcon name={step.name} fallbackClassName="text-warning" />
      <span title={fullTitle === label ? undefined : fullTitle} className="flex min-w-0 items-center gap-2">
        <TrailLabel animated={animated}>{label}</TrailLabel>
        {chips}
      </span>
      <StepElapsed step={step} />
      <TrailEnd status={step.status} />
    </TrailLine>
  )
}

/**
 * `id` is the value of the accordion item as well as its defaultValue. The two must be equal, or a
 * row meant to start open would stay folded.
 */
interface FoldingTrailRowProps {
  id: string
  testId: string
  /** Told as data attributes. */
  data: Readonly<Record<`data-${string}`, string | undefined>>
  line: ReactNode
  /** Without one, the line stands alone. */
  body: ReactNode
  defaultOpen?: boolean
}

export function FoldingTrailRow({ id, testId, data, line, body, defaultOpen = false }: FoldingTrailRowProps) {
  // Put on the outermost element that belongs to the row in either form, so it is found by the
  // same test id whether or not it has a body.
  const marks = { 'data-testid': testId, ...data }
  // No accordion without a body, as its chevron would open onto nothing.
  if (!body) return <TrailLine {...marks}>{line}</TrailLine>
  // defaultValue is left out altogether unless the row starts open. It sets the beginning and no
  // more; from then on the accordion keeps its own state.
  return (
    <TraceAccordion type="single" collapsible {...(defaultOpen && { defaultValue: id })}>
      <TraceAccordionItem value={id} {...marks}>
        <TraceAccordionTrigger chevronPosition="left" className="gap-2">
          {line}
        </TraceAccordionTrigger>
        <TraceAccordionContent>{body}</TraceAccordionContent>
      </TraceAccordionItem>
    </TraceAccordion>
  )
}

export function BashToolStep({ step, ...props }: TrailStepProps) {
  // With the command 'ls -la' the line reads "$" followed by a chip 'ls -la'. Without a command
  // the "$" stands alone, and the hover text falls back to 'bash' if there is no title either.
  const command = bashCommandOf(step.arguments)
  return (
    <ToolTrailRow
      {...props}
      step={step}
      testId="bash-tool-step"
      label="$"
      chips={command && <TrailChip text={command} />}
      fullTitle={bashStepTitle(step.name, step.arguments) ?? 'bash'}
    />
  )
}

export function GitProjectToolStep({ step, ...props }: TrailStepProps) {
  // May give no model. Each use below allows for that, and the line then reads 'Git project'
  // without chips.
  const model = gitProjectStepModel(step.name, step.arguments, step.content)
  const label = model?.title ?? 'Git project'
  // A pull request is named just where the step was about a single one. For another action this is
  // false, and the spread below adds no chip.
  const pullRequest = model?.action === 'prs.get' && model.rows.find((row) => row.kind === 'pr')
  // Repository, pull request and state, in this order, each left out when missing. Just the
  // repository is set in monospace.
  const chips = [
    ...(model?.repo ? [{ text: model.repo }] : []),
    ...(pullRequest ? [{ text: pullRequest.title, mono: false }] : []),
    ...(model?.state ? [{ text: model.state, mono: false }] : []),
  ]
  return (
    <ToolTrailRow
      {...props}
      step={step}
      testId="git-project-step"
      label={label}
      chips={<TrailChipList chips={chips} />}
      fullTitle={label}
    />
  )
}

export function InspectToolStep({ step, ...props }: TrailStepProps) {
  const model = searchStepModel(step.name, step.arguments)
  // A name made of blanks is trimmed to nothing and gives 'Tool', which is why this is || and not
  // ??.
  const label = model?.action ?? (step.name?.trim() || 'Tool')
  return (
    <ToolTrailRow
      {...props}
      step={step}
      testId="inspect-tool-step"
      label={label}
      chips={model && <TrailChipList chips={model.chips} />}
      fullTitle={model?.fullTitle ?? label}
    />
  )
}

/**
 * The fallback without chips: what there is to tell about the arguments has to fit into the label
 * and its hover text.
 */
export const GenericToolStep = ({ step, ...props }: TrailStepProps) => (
  <ToolTrailRow
    {...props}
    step={step}
    testId="generic-tool-step"
    label={toolStepLabel(step.name, step.arguments)}
    fullTitle={toolStepTitle(step.name, step.arguments)}
  />
)
