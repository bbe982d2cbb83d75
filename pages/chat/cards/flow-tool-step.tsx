/** A step that looked at flows or changed them, and the flows that it touched. */
import { useEffect } from 'react'
import { lookUp } from '@/core/look-up'
import { Badge } from '@/ui/badge'
import {
  flowDisplayNameFromArguments,
  flowIdFromArguments,
  type FlowResult,
  flowToolAction,
  parseFlowResultBlocks,
} from '../engine/steps/flow-results'
import { FlowMentionChip } from '../mentions/flow-chip'
import { ToolStepIcon } from '../activity/tool-icon'
import { rememberFlowName, useFlowName } from '../place/flow-names'
import { FoldingTrailRow, StepElapsed, TrailEnd, TrailLabel, type TrailStepProps } from './tool-trail'

/**
 * Keyed by the action named in the arguments, for a tool that does several things under one name.
 */
const ACTION_LABELS = {
  create: 'Create flow',
  update: 'Update flow',
  get: 'Get flow',
  list: 'List flows',
  catalog: 'Check connected apps',
  test_trigger: 'Test trigger',
}

/**
 * Keyed by the tool's name, for tools that do one thing each.
 */
const TOOL_LABELS = {
  create_flow: 'Create flow',
  update_flow: 'Update flow',
  get_flow: 'Get flow',
  list_flows: 'List flows',
}

/**
 * The action wins over the name: arguments with the action 'list' give "List flows" whatever the
 * tool is called. Without a known action, ' get_flow ' is trimmed and gives "Get flow". Failing
 * both, it is plain "Flow".
 */
const flowToolActionLabel = (name: string | undefined, argumentsText: string | undefined): string =>
  lookUp(ACTION_LABELS, flowToolAction(argumentsText) ?? '') ??
  lookUp(TOOL_LABELS, name?.trim() ?? '') ??
  'Flow'

const FlowToolBadge = ({ label, tone }: { label: string; tone: 'success' | 'muted' }) => (
  <Badge tone={tone === 'success' ? 'success' : 'neutral'}>{label}</Badge>
)

/**
 * `published` has three states: true shows "Published", false shows "Draft", and undefined shows
 * no badge, as the result then says nothing about it.
 */
function FlowToolResultItem({ result }: { result: FlowResult }) {
  const { flowId, flowName, applied, published, status } = result
  return (
    <li className="flex flex-wrap items-center gap-1.5 py-0.5">
      <FlowMentionChip flowId={flowId} label={flowName} />
      {applied && <FlowToolBadge label="Applied" tone="success" />}
      {published !== undefined && (
        <FlowToolBadge label={published ? 'Published' : 'Draft'} tone={published ? 'success' : 'muted'} />
      )}
      {status && <FlowToolBadge label={status.toLowerCase()} tone="muted" />}
    </li>
  )
}

/**
 * Reads the flows out of the step's output for the body, and looks for one name to show in the
 * line. Names found on the way are remembered, so that steps which know only an id can show them
 * too.
 */
export function FlowToolStep({ step, animated = false }: TrailStepProps) {
  const results = parseFlowResultBlocks(step.content)
  // Remembering is a side effect and so waits until after the render. The text is parsed again
  // because `results` is a new array on each render; as a dependency it would run the effect every
  // time.
  useEffect(() => {
    for (const { flowId, flowName } of parseFlowResultBlocks(step.content)) rememberFlowName(flowId, flowName)
  }, [step.content])
  // The line has room for one name, so only the first flow counts; the others appear in the body.
  // It is undefined while there is no result yet.
  const [first] = results
  // The name in the arguments comes first, which also gives a running step its name before any
  // result exists.
  const knownName = flowDisplayNameFromArguments(step.arguments) ?? first?.flowName
  // The other way round from the name: the id in the result is preferred, and the one in the
  // arguments is the fallback.
  const flowId = first?.flowId ?? flowIdFromArguments(step.arguments)
  // A hook has to be called on every render, so a name that is already known is handled by passing
  // undefined instead of skipping the call.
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
  // `false` without results, so a step that is still running or found no flows has only its line.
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
      line={line}
      body={body}
    />
  )
}
