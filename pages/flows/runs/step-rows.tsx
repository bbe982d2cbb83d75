/** The rows of steps in what a run has left behind: each opens to what the step has handed on. */
import { ChevronRight } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { FlowStepResult } from '@/core/endpoints/flows'
import { cn } from '@/ui/cn'
import type { StepRunState } from './node-run-status'
import { agentStepOutput } from './step-output'
import { StepOutputView } from './step-output-view'
import { StepRunStatusIcon } from './step-run-status-icon'

/**
 * Shared by both row components below; what differs between them is the icon, the word beside the
 * name and the content.
 */
interface ExpandingRowProps {
  icon: ReactNode
  name: string
  /**
   * Sits between the name and the arrow. RunStepResultRow leaves it out, so there the icon alone
   * tells how the step went.
   */
  word?: ReactNode
  isOpenAtFirst?: boolean
  children: ReactNode
}

/**
 * The content is mounted while the row is open and dropped when it closes, so state held inside
 * it, such as a scroll position, is lost on closing.
 */
function ExpandingRow({ icon, name, word, isOpenAtFirst = false, children }: ExpandingRowProps) {
  // The prop counts at mounting alone. A row that appears as idle stays closed when its step
  // starts to run, and one closed by hand stays closed when its step fails.
  const [isOpen, setOpen] = useState(isOpenAtFirst)
  return (
    <>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="group/step flex min-h-8 w-full items-center gap-2 rounded-md px-2 text-left text-sm hover:bg-hover"
      >
        {icon}
        <span title={name} className="min-w-0 flex-1 truncate">
          {name}
        </span>
        {word}
        <ChevronRight
          className={cn(
            'size-3.5 text-faint-foreground transition',
            isOpen
              ? 'rotate-90'
              : 'opacity-0 group-hover/step:opacity-100 group-focus-visible/step:opacity-100',
          )}
        />
      </button>
      {isOpen && <div className="flex min-w-0 flex-col gap-2 pt-1 pr-2 pb-3 pl-8">{children}</div>}
    </>
  )
}

/**
 * Takes plain text: line breaks in it are kept, and a long word without spaces wraps instead of
 * widening the panel.
 */
export const RunError = ({ children }: { children: string }) => (
  <p className="rounded-lg bg-danger/8 px-2.5 py-2 text-sm wrap-anywhere whitespace-pre-wrap text-danger">
    {children}
  </p>
)

const Quiet = ({ children }: { children: string }) => (
  <p className="text-xs text-muted-foreground">{children}</p>
)

/** In the place of a whole panel. */
export const PanelHint = ({ children }: { children: string }) => (
  <p className="m-auto max-w-60 p-6 text-center text-sm text-muted-foreground">{children}</p>
)

/** One that a run hasn't come to is "idle". */
const STEP_STATUS_WORDS: Readonly<Record<StepRunState, string | undefined>> = {
  running: 'Running',
  idle: 'Waiting',
  failed: 'Failed',
  skipped: 'Not reached',
  success: undefined,
}

/**
 * A status without an entry is shown in the muted tone, which RunStepRow puts in at the lookup.
 */
const STEP_STATUS_TONES: Partial<Record<StepRunState, string>> = {
  running: 'text-primary',
  failed: 'text-danger',
}

/**
 * Said when a step has handed on nothing. Other statuses fall back to "No output.", as with a
 * success whose output is null.
 */
const WITHOUT_OUTPUT: Partial<Record<StepRunState, string>> = {
  skipped: 'Not reached on this run.',
  running: 'Running…',
}

interface RunStepRowProps {
  name: string
  isAgent: boolean
  status: StepRunState
  result: FlowStepResult | undefined
  /**
   * Leaves out the line that leads down to the next step.
   */
  isLast: boolean
}

/** A step of the flow, in the light of a run. */
export function RunStepRow({ name, isAgent, status, result, isLast }: RunStepRowProps) {
  // A step without a result yet leaves both undefined, and the row is drawn from its status alone.
  const { output, error } = result ?? {}
  // Read for other steps too, not just agents: a log is shown wherever one is found, while the
  // session line needs isAgent as well.
  const { log, sessionId, agentStatus, isLogOnly } = agentStepOutput(output)
  // Just null and undefined count as no output. A step that hands on 0, false or an empty text has
  // an output, so a truth test here would hide it.
  const hasOutput = output !== undefined && output !== null
  // The more special text wins: a running agent has its own, then comes the one for the status,
  // then "No output.".
  const withoutOutput =
    isAgent && status === 'running'
      ? 'Agent session started… waiting for harness output.'
      : (WITHOUT_OUTPUT[status] ?? 'No output.')
  // The idle ring is drawn here because StepRunStatusIcon gives null for "idle". An error takes
  // the place of both the output and the quiet line, but the session and the log stay, as they may
  // tell what led to it. With isLogOnly the output view is left out, since the log has shown that
  // output already.
  return (
    <li className="relative">
      {!isLast && <span aria-hidden className="absolute top-7 -bottom-2 left-[0.96875rem] w-px bg-border" />}
      <ExpandingRow
        icon={
          status === 'idle' ? (
            <span className="size-4 shrink-0 rounded-full ring-1 ring-border-control ring-inset" />
          ) : (
            <StepRunStatusIcon status={status} />
          )
        }
        name={name}
        word={
          <span className={cn('text-xs', STEP_STATUS_TONES[status] ?? 'text-muted-foreground')}>
            {STEP_STATUS_WORDS[status]}
          </span>
        }
        isOpenAtFirst={status === 'running' || status === 'failed'}
      >
        {error && <RunError>{error}</RunError>}
        {isAgent && sessionId && (
          <p className="font-mono text-xs wrap-anywhere text-muted-foreground">
            session {[sessionId, agentStatus].filter(Boolean).join(' · ')}
          </p>
        )}
        {log && (
          <section className="flex flex-col gap-1 rounded-lg border bg-surface-sunken p-2">
            <h4 className="text-xs font-medium text-muted-foreground">
              {status === 'running' ? 'Live agent log' : 'Agent output'}
            </h4>
            <pre className="max-h-64 overflow-y-auto font-mono text-xs wrap-anywhere whitespace-pre-wrap">
              {log}
            </pre>
          </section>
        )}
        {!error && hasOutput && !isLogOnly && <StepOutputView value={output} />}
        {!error && !hasOutput && <Quiet>{withoutOutput}</Quiet>}
      </ExpandingRow>
    </li>
  )
}

/** A step as the run itself has recorded it. */
export function RunStepResultRow({ result }: { result: FlowStepResult }) {
  // `success` picks the icon and nothing else. The content goes by what is there: a filled error
  // first, then the output, then the quiet line. With an empty error text the output is shown.
  const { step_name, success, error, output } = result
  const hasOutput = output !== undefined && output !== null
  return (
    <li>
      <ExpandingRow icon={<StepRunStatusIcon status={success ? 'success' : 'failed'} />} name={step_name}>
        {error ? (
          <RunError>{error}</RunError>
        ) : hasOutput ? (
          <StepOutputView value={output} />
        ) : (
          <Quiet>No output.</Quiet>
        )}
      </ExpandingRow>
    </li>
  )
}
