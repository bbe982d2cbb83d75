/** A step that looked at flows or changed them, and the flows that it touched. */
import { Workflow } from 'lucide-react'
import { useEffect } from 'react'
import { shortId } from '@/core/markup/mention-labels'
import { lookUp } from '@/core/look-up'
import { Badge } from '@/ui/badge'
import { linkChipClass } from '@/ui/text-styles'
import {
  flowDisplayNameFromArguments,
  flowIdFromArguments,
  type FlowResult,
  flowToolAction,
  openFlowArtifact,
  parseFlowResultBlocks,
  rememberFlowName,
} from '../activity/flow-artifacts'
import { ToolStepIcon } from '../activity/tool-icon'
import { useFlowName } from './flow-names'
import { FoldingTrailRow, StepElapsed, TrailEnd, TrailLabel, type TrailStepProps } from './tool-trail'

const ACTION_LABELS = {
  create: 'Create flow',
  update: 'Update flow',
  get: 'Get flow',
  list: 'List flows',
  catalog: 'Check connected apps',
  test_trigger: 'Test trigger',
}

const TOOL_LABELS = {
  create_flow: 'Create flow',
  update_flow: 'Update flow',
  get_flow: 'Get flow',
  list_flows: 'List flows',
}

export const flowToolActionLabel = (name: string | undefined, argumentsText: string | undefined): string =>
  lookUp(ACTION_LABELS, flowToolAction(argumentsText) ?? '') ??
  lookUp(TOOL_LABELS, name?.trim() ?? '') ??
  'Flow'

const LONGEST_ID = 12

interface FlowMentionChipProps {
  flowId: string
  label?: string | undefined
  onClick: () => void
  /** Opens the flow beside the conversation as soon as the chip shows. */
  autoOpen?: boolean
}

export function FlowMentionChip({ flowId, label, onClick, autoOpen = false }: FlowMentionChipProps) {
  const name = useFlowName(flowId)
  useEffect(() => {
    if (autoOpen) openFlowArtifact(flowId, name, { isAsked: false })
  }, [autoOpen, flowId, name])
  const idLabel = `flow:${flowId.length > LONGEST_ID ? shortId(flowId) : flowId}`
  return (
    <button
      type="button"
      title={name ? `${name} · Click to preview` : flowId}
      onClick={onClick}
      className={linkChipClass}
    >
      <Workflow aria-hidden className="size-3" />
      <span className="truncate">{label?.trim() || name || idLabel}</span>
    </button>
  )
}

export const FlowToolBadge = ({ label, tone }: { label: string; tone: 'success' | 'muted' }) => (
  <Badge tone={tone === 'success' ? 'success' : 'neutral'}>{label}</Badge>
)

export function FlowToolResultItem({ result }: { result: FlowResult }) {
  const { flowId, flowName, applied, published, status } = result
  return (
    <li className="flex flex-wrap items-center gap-1.5 py-0.5">
      <FlowMentionChip flowId={flowId} label={flowName} onClick={() => openFlowArtifact(flowId, flowName)} />
      {applied && <FlowToolBadge label="Applied" tone="success" />}
      {published !== undefined && (
        <FlowToolBadge label={published ? 'Published' : 'Draft'} tone={published ? 'success' : 'muted'} />
      )}
      {status && <FlowToolBadge label={status.toLowerCase()} tone="muted" />}
    </li>
  )
}

export function FlowToolStep({
  step,
  animated = false,
  defaultOpen = false,
}: TrailStepProps & { defaultOpen?: boolean }) {
  const results = parseFlowResultBlocks(step.content)
  useEffect(() => {
    for (const { flowId, flowName } of parseFlowResultBlocks(step.content)) rememberFlowName(flowId, flowName)
  }, [step.content])
  const [first] = results
  const knownName = flowDisplayNameFromArguments(step.arguments) ?? first?.flowName
  const flowId = first?.flowId ?? flowIdFromArguments(step.arguments)
  const foundName = useFlowName(knownName ? undefined : flowId)
  const name = knownName ?? foundName
  const line = (
    <>
      <ToolStepIcon name={step.name} fallbackClassName="text-hue-violet" />
      <TrailLabel animated={animated}>{flowToolActionLabel(step.name, step.arguments)}</TrailLabel>
      {name && (
        <span title={name} className="min-w-0 truncate text-hue-violet">
          {name}
        </span>
      )}
      <StepElapsed step={step} />
      <TrailEnd status={step.status} />
    </>
  )
  const body = results.length > 0 && (
    <ul>
      {results.map((result) => (
        <FlowToolResultItem key={result.flowId} result={result} />
      ))}
    </ul>
  )
  return (
    <FoldingTrailRow
      id={step.id}
      testId="flow-tool-step"
      data={{ 'data-tool': step.name }}
      {...{ line, body, defaultOpen }}
    />
  )
}
