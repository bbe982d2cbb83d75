/** One step of a trace, drawn as what it is. */
import { useContext } from 'react'
import type { MentionLookups } from '@/core/markup/mention-labels'
import { type PiiValues, revealPiiPlaceholders } from '@/core/markup/pii'
import { fileStepModel } from '../activity/file-step'
import { isFlowTool } from '../engine/steps/flow-results'
import { isPolicyLive } from '../engine/message/policy'
import type { PolicyCallbacks } from './policy-decisions'
import { searchStepModel } from '../engine/steps/search-labels'
import { isDispatchSubagentsTool } from '../engine/message/subagents'
import { parseRunToolArguments } from '../engine/steps/tool-arguments'
import { ToolStepIcon } from '../activity/tool-icon'
import { isRunTool, normalizeToolName } from '../engine/steps/tool-names'
import { MessageTraceRow, ThoughtTraceRow } from '../activity/trace-view'
import { useMentionDisplayLookups } from '../mentions/mention-lookups'
import type { AgentTraceStep, RunToolCall, ToolCallPolicy } from '../engine/message/chat-message'
import { resolveSubagents } from '../engine/rows/subagent-runs'
import { PiiValuesContext } from '../mentions/use-pii-reveal'
import { FileToolStep } from './file-tool-step'
import { FlowToolStep } from './flow-tool-step'
import { RunToolCard, type StepStatus } from './run-tool-card'
import { SubagentProgressCard } from './subagent-progress-card'
import { BashToolStep, GenericToolStep, GitProjectToolStep, InspectToolStep } from './tool-trail'

const runToolFromPolicy = (policy: ToolCallPolicy | undefined): RunToolCall | undefined => {
  const provider = policy?.integration_provider?.trim()
  const actionName = policy?.integration_action_name?.trim()
  if (!provider || !actionName) return undefined
  const connectionId = policy?.connection_id
  return { provider, actionName, ...(connectionId && { connectionId }) }
}

/** The backend's own failures come as a result that says so. */
export const runToolStepStatus = ({ status, content }: AgentTraceStep): StepStatus => {
  if (status === 'failed' || status === 'running') return status
  const result = content?.trim() ?? ''
  if (result.toLowerCase().startsWith('toolset error')) return 'failed'
  return status === 'completed' || result ? 'completed' : 'running'
}

interface TraceStepRowProps extends PolicyCallbacks {
  step: AgentTraceStep
  animated?: boolean
  defaultOpen?: boolean | undefined
  /** Off for what is long past: nothing can be decided there. */
  interactivePolicy?: boolean
  subagentBackLabel?: string | undefined
  mentionLookups?: MentionLookups | undefined
}

export function AgentTraceStepRow(props: TraceStepRowProps) {
  return props.mentionLookups ? <StepRow {...props} /> : <StepRowWithLookups {...props} />
}

function StepRowWithLookups(props: TraceStepRowProps) {
  return <StepRow {...props} mentionLookups={useMentionDisplayLookups()} />
}

const revealed = (step: AgentTraceStep, values: PiiValues): AgentTraceStep => ({
  ...step,
  ...(step.arguments !== undefined && { arguments: revealPiiPlaceholders(step.arguments, values) }),
  ...(step.content !== undefined && { content: revealPiiPlaceholders(step.content, values) }),
})

function StepRow({ step: told, defaultOpen, mentionLookups, ...props }: TraceStepRowProps) {
  const step = revealed(told, useContext(PiiValuesContext))
  const { animated = false } = props
  const { id, content, type } = step
  const text = { id, content, animated, mentionLookups }
  if (type === 'thought') return <ThoughtTraceRow {...text} defaultOpen={defaultOpen ?? animated} />
  if (type === 'message') return <MessageTraceRow {...text} defaultOpen={defaultOpen ?? true} />
  return <ToolStepRow {...props} step={step} defaultOpen={defaultOpen} />
}

function ToolStepRow({
  step,
  animated = false,
  defaultOpen,
  interactivePolicy = true,
  subagentBackLabel,
  onToolCallUpdated,
  onDecisionSubmitted,
}: Omit<TraceStepRowProps, 'mentionLookups'>) {
  const { id, name, arguments: argumentsText, content, status, durationMs, policy } = step
  if (isDispatchSubagentsTool(name)) return <DispatchStep step={step} backLabel={subagentBackLabel} />

  const file = fileStepModel(name, argumentsText, content)
  if (file) {
    const isRunningEdit = file.kind === 'edit' && file.diffLines.length > 0 && status === 'running'
    return (
      <FileToolStep step={step} model={file} animated={animated} defaultOpen={defaultOpen ?? isRunningEdit} />
    )
  }
  if (isFlowTool(name))
    return <FlowToolStep step={step} animated={animated} defaultOpen={defaultOpen ?? false} />

  const runTool =
    (isRunTool(name) ? parseRunToolArguments(argumentsText) : undefined) ?? runToolFromPolicy(policy)
  if (runTool || isPolicyLive(policy)) {
    return (
      <RunToolCard
        variant="thread"
        runTool={runTool ?? { provider: '', actionName: '' }}
        output={content}
        status={runToolStepStatus(step)}
        accordionValue={id}
        {...{ durationMs, policy, animated, interactivePolicy, onToolCallUpdated, onDecisionSubmitted }}
      />
    )
  }
  const tool = normalizeToolName(name)
  if (tool === 'bash') return <BashToolStep step={step} animated={animated} />
  if (tool === 'git_project') return <GitProjectToolStep step={step} animated={animated} />
  if (searchStepModel(name, argumentsText)) return <InspectToolStep step={step} animated={animated} />
  return <GenericToolStep step={step} animated={animated} />
}

/** The tool that sends out subagents: each of them, as soon as it is known. */
function DispatchStep({ step, backLabel = 'Back to trace' }: { step: AgentTraceStep; backLabel?: string }) {
  const runs = resolveSubagents(undefined, undefined, [step])
  if (runs) return <SubagentProgressCard runs={runs} showBack backLabel={backLabel} />
  const isDispatching = step.status === 'running' || !step.content?.trim()
  return (
    <p
      data-testid="subagent-dispatch-step"
      className="flex items-center gap-2 py-1 text-sm text-muted-foreground"
    >
      <ToolStepIcon name={step.name} />
      <span>Subagents</span>
      <span>{isDispatching ? 'Dispatching…' : 'No children recorded'}</span>
    </p>
  )
}
