/** One step of a trace, drawn as what it is. */
import { useContext } from 'react'
import type { MentionLookups } from '@/core/markup/mention-labels'
import { type PiiValues, revealPiiPlaceholders } from '@/core/markup/pii'
import { fileStepModel } from '../activity/file-step'
import { isFlowTool } from '../engine/steps/flow-results'
import { isPolicyLive } from '../engine/message/policy'
import { searchStepModel } from '../engine/steps/search-labels'
import { isDispatchSubagentsTool } from '../engine/message/subagents'
import { parseRunToolArguments } from '../engine/steps/tool-arguments'
import type { StepStatus } from '../activity/policy-status-icon'
import { ToolStepIcon } from '../activity/tool-icon'
import { isRunTool, normalizeToolName } from '../engine/steps/tool-names'
import { MessageTraceRow, ThoughtTraceRow } from '../activity/trace-view'
import type { AgentTraceStep, RunToolCall, ToolCallPolicy } from '../engine/message/chat-message'
import { resolveSubagents } from '../engine/rows/subagent-runs'
import { PiiValuesContext } from '../mentions/use-pii-reveal'
import { FileToolStep } from './file-tool-step'
import { FlowToolStep } from './flow-tool-step'
import { RunToolCard } from './run-tool-card'
import { SubagentProgressCard } from './subagent-progress-card'
import { BashToolStep, GenericToolStep, GitProjectToolStep, InspectToolStep, TrailLine } from './tool-trail'

/**
 * Both names are needed, and one of only blanks counts as missing. An empty connection id is left
 * out altogether.
 */
const runToolFromPolicy = (policy: ToolCallPolicy | undefined): RunToolCall | undefined => {
  const provider = policy?.integration_provider?.trim()
  const actionName = policy?.integration_action_name?.trim()
  if (!provider || !actionName) return undefined
  const connectionId = policy?.connection_id
  return { provider, actionName, ...(connectionId && { connectionId }) }
}

/** The backend's own failures come as a result that says so. */
export const runToolStepStatus = ({ status, content }: AgentTraceStep): StepStatus => {
  // These two are taken at their word, whatever the content says.
  if (status === 'failed' || status === 'running') return status
  const result = content?.trim() ?? ''
  if (result.toLowerCase().startsWith('toolset error')) return 'failed'
  // Without a status, a result is the sign of completion: '12 issues' gives 'completed', blank
  // content gives 'running'.
  return status === 'completed' || result ? 'completed' : 'running'
}

interface TraceStepRowProps {
  step: AgentTraceStep
  /** The agent is at it: what waits can be decided here. */
  isLive?: boolean
  mentionLookups?: MentionLookups | undefined
}

/**
 * Makes a copy and leaves the told step as it is. Fields that were absent stay absent, so later
 * checks for undefined still hold.
 */
const revealed = (step: AgentTraceStep, values: PiiValues): AgentTraceStep => ({
  ...step,
  ...(step.arguments !== undefined && { arguments: revealPiiPlaceholders(step.arguments, values) }),
  ...(step.content !== undefined && { content: revealPiiPlaceholders(step.content, values) }),
})

/**
 * The first kind that fits wins, so the order matters: thoughts and messages by type, then
 * subagents, files and flows, then service actions and live policies, and the plain tools last.
 */
export function AgentTraceStepRow({ step: told, isLive = false, mentionLookups }: TraceStepRowProps) {
  // Done before anything reads the step, so the models parsed from arguments and content hold the
  // revealed values as well.
  const step = revealed(told, useContext(PiiValuesContext))
  const { id, type, name, arguments: argumentsText, content, status, durationMs, policy } = step
  // A live thought or message is animated and starts open. In a past trace it starts closed.
  const text = { id, content, mentionLookups, animated: isLive, defaultOpen: isLive }
  if (type === 'thought') return <ThoughtTraceRow {...text} />
  if (type === 'message') return <MessageTraceRow {...text} />
  if (isDispatchSubagentsTool(name)) return <DispatchStep step={step} />

  const toolStep = { step, animated: isLive }
  const file = fileStepModel(name, argumentsText, content)
  if (file) {
    // Only an edit that is running in a live turn opens by itself. Reads and finished edits wait
    // for a click.
    const isRunningEdit = file.kind === 'edit' && status === 'running'
    return <FileToolStep {...toolStep} model={file} defaultOpen={isLive && isRunningEdit} />
  }
  if (isFlowTool(name)) return <FlowToolStep {...toolStep} />

  // The arguments come first. The policy fills in when the tool is another one or its arguments
  // yield no call.
  const runTool =
    (isRunTool(name) ? parseRunToolArguments(argumentsText) : undefined) ?? runToolFromPolicy(policy)
  // A live policy is enough for the card even if no service action is known, so `runTool` may be
  // undefined there.
  if (runTool || isPolicyLive(policy)) {
    return <RunToolCard status={runToolStepStatus(step)} {...{ runTool, durationMs, policy, isLive }} />
  }
  // The comparisons below need the normalized name, while the helpers above are given the name as
  // it was told.
  const tool = normalizeToolName(name)
  if (tool === 'bash') return <BashToolStep {...toolStep} />
  if (tool === 'git_project') return <GitProjectToolStep {...toolStep} />
  return searchStepModel(name, argumentsText) ? (
    <InspectToolStep {...toolStep} />
  ) : (
    <GenericToolStep {...toolStep} />
  )
}

/** The tool that sends out subagents: each of them, as soon as it is known. */
function DispatchStep({ step }: { step: AgentTraceStep }) {
  // Only this one step is at hand here, so the runs are worked out from it alone.
  const runs = resolveSubagents(undefined, undefined, [step])
  if (runs) return <SubagentProgressCard runs={runs} backLabel="Back to trace" />
  // Blank content counts as still dispatching, even if the status is 'completed'. Content that
  // yields no runs, such as 'none' on a completed step, leads to 'No children recorded'.
  const isDispatching = step.status === 'running' || !step.content?.trim()
  return (
    <TrailLine data-testid="subagent-dispatch-step">
      <ToolStepIcon name={step.name} />
      <span>Subagents</span>
      <span>{isDispatching ? 'Dispatching…' : 'No children recorded'}</span>
    </TrailLine>
  )
}
