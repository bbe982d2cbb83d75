/** The tool calls of a message: what waits for somebody, who was sent out, and what was used. */
import { ChevronRight, Wrench } from 'lucide-react'
import { useId, useMemo, useState } from 'react'
import { formatTime } from '@/core/time-text'
import { cn } from '@/ui/cn'
import { isToolCallWaiting } from '../engine/message/message-status'
import { hasLiveOrStoppedSubagents, isDispatchSubagentsTool } from '../engine/message/subagents'
import { StepStatusIcon } from '../activity/policy-status-icon'
import { ToolStepIcon } from '../activity/tool-icon'
import { toolsSummary, toolStepLabel, toolStepTitle } from '../engine/steps/tool-labels'
import type { ToolDetail } from '../engine/message/chat-message'
import { resolveSubagents } from '../engine/rows/subagent-runs'
import { BulkToolApprovalCard, groupToolCallsByAccessRun } from './bulk-tool-approval-card'
import { RunToolCard } from './run-tool-card'
import { SubagentProgressCard } from './subagent-progress-card'
import { ToolPolicyCard } from './tool-policy-card'

/** One for each held call: the one with the newest record. Those that can't be told apart stand last. */
function latestPolicyDetails(details: readonly ToolDetail[]): ToolDetail[] {
  // A Map keeps a key where it was first set, so a newer record takes the place of the older one
  // and the cards don't change order. With revisions 3 and then 2, the test 2 >= 3 fails and 3
  // stays; of two equal revisions the later in the list wins.
  const latest = new Map<string, ToolDetail>()
  const unnamed: ToolDetail[] = []
  for (const detail of details) {
    const { policy } = detail
    if (!policy) continue
    // The id of the detail steps in where the policy has no call id. With neither, the detail goes
    // to `unnamed`, where nothing is merged, since two such calls may be different ones.
    const key = policy.tool_call_id || detail.id
    const known = key ? latest.get(key)?.policy : undefined
    if (!key) unnamed.push(detail)
    else if (!known || policy.revision >= known.revision) latest.set(key, detail)
  }
  return [...latest.values(), ...unnamed]
}

const keyOf = ({ id, name, arguments: argumentsText = '' }: ToolDetail): string =>
  id || `${name}-${argumentsText}`

/**
 * An error counts before a result, so a failed call with output is still 'failed'. Without either,
 * an empty result included, the call is taken to be running.
 */
const runStatusOf = ({ isError, result }: ToolDetail) => {
  if (isError) return 'failed'
  return result ? 'completed' : 'running'
}

function ToolDetailRow({ detail }: { detail: ToolDetail }) {
  const { name, arguments: argumentsText, result, isError } = detail
  const label = toolStepLabel(name, argumentsText)
  // Given as a hover text just where it says more than the label. The icon for the end waits for a
  // result, while an error colours the label even without one.
  const title = toolStepTitle(name, argumentsText)
  return (
    <div className="flex min-w-0 items-center gap-1.5 py-1 text-sm text-muted-foreground">
      <ToolStepIcon name={name} />
      <span title={title === label ? undefined : title} className={cn('truncate', isError && 'text-danger')}>
        {label}
      </span>
      {result && <StepStatusIcon status={runStatusOf(detail)} />}
    </div>
  )
}

interface UsedToolsProps {
  details: readonly ToolDetail[]
  open: boolean
  /** Shown also while folded. */
  isHeldOpen: boolean
  onToggle: () => void
  timestamp: Date | undefined
}

/**
 * The caller must pass at least one detail, because a list of one takes its icon from `only!`. The
 * body element stays in the page while folded, so that aria-controls points at something, but its
 * rows are built just while they are shown.
 */
function UsedTools({ details, open, isHeldOpen, onToggle, timestamp }: UsedToolsProps) {
  const id = useId()
  const [only, ...others] = details
  // One failure marks the whole list at once, even if other calls still run. 'completed' waits
  // until each call has a result: with one done and one running there is no icon yet.
  const hasError = details.some(({ isError }) => isError)
  const isShown = open || isHeldOpen
  return (
    <div>
      <button
        type="button"
        aria-expanded={isShown}
        aria-controls={id}
        onClick={onToggle}
        className="flex max-w-full min-w-0 items-center gap-1.5 rounded-md py-1 text-sm text-muted-foreground hover:text-foreground"
      >
        {others.length === 0 ? (
          <ToolStepIcon name={only!.name} />
        ) : (
          <Wrench aria-hidden className="size-3.5" />
        )}
        <ChevronRight aria-hidden className={cn('size-3.5 transition-transform', open && 'rotate-90')} />
        <span className="truncate">used {toolsSummary(details)}</span>
        {(hasError || details.every(({ result }) => result)) && (
          <StepStatusIcon status={hasError ? 'failed' : 'completed'} />
        )}
        {timestamp && (
          <span className="ml-1 shrink-0 text-xs text-faint-foreground">{formatTime(timestamp)}</span>
        )}
      </button>
      <div id={id} hidden={!isShown} className="pl-5">
        {isShown &&
          details.map((detail) =>
            detail.runTool ? (
              <RunToolCard key={keyOf(detail)} runTool={detail.runTool} status={runStatusOf(detail)} />
            ) : (
              <ToolDetailRow key={keyOf(detail)} detail={detail} />
            ),
          )}
      </div>
    </div>
  )
}

interface ToolDetailsPanelProps {
  toolDetails: readonly ToolDetail[]
  timestamp?: Date | undefined
}

/**
 * Sorts the calls by what they need: those with a policy get a card, in bulk or alone, dispatched
 * subagents share a progress card, and the rest are listed as used tools.
 */
export function ToolDetailsPanel({ toolDetails, timestamp }: ToolDetailsPanelProps) {
  const policyDetails = latestPolicyDetails(toolDetails)
  // The run that was last decided in bulk. The grouping is told of it, so that an action which
  // failed and is left alone stays under the same buttons instead of moving to a card of its own.
  const [decidedRun, setDecidedRun] = useState<string>()
  const { groups, rest } = groupToolCallsByAccessRun(policyDetails, decidedRun)
  const runs = useMemo(() => {
    const dispatched = toolDetails.filter(({ name }) => isDispatchSubagentsTool(name))
    return resolveSubagents(undefined, dispatched, undefined)
  }, [toolDetails])
  // Calls with a policy and dispatches are left out, as they would otherwise appear a second time
  // in the list of used tools.
  const plain = toolDetails.filter(({ name, policy }) => !policy && !isDispatchSubagentsTool(name))

  const isWaiting = toolDetails.some(isToolCallWaiting)
  const hasPoliciesOnly = policyDetails.length > 0 && plain.length === 0
  // Open at first if somebody is waited for or if there is more than cards to show. Plain tools
  // without any policy therefore start open.
  const [open, setOpen] = useState(isWaiting || !hasPoliciesOnly)
  const [wasWaiting, setWasWaiting] = useState(isWaiting)
  // Adjusts state during the render, which React repeats at once, so no frame shows the old fold
  // as an effect would. Setting wasWaiting first is what ends the repetition. It acts just when
  // waiting begins or ends, and leaves a fold made by hand alone in between.
  if (wasWaiting !== isWaiting) {
    setWasWaiting(isWaiting)
    if (isWaiting) setOpen(true)
    else if (!hasPoliciesOnly) setOpen(false)
  }
  return (
    <div className="flex min-w-0 flex-col">
      {groups.map((group) => {
        // The calls of a group share one run, so the first speaks for them all. The run is the key
        // too, which lets the card keep its state while its calls are decided one after another.
        const run = group[0]!.policy!.tool_access_run_id ?? undefined
        return <BulkToolApprovalCard key={run} toolDetails={group} onDecide={() => setDecidedRun(run)} />
      })}
      {rest.map((detail) => (
        <ToolPolicyCard key={detail.policy!.tool_call_id || keyOf(detail)} policy={detail.policy!} />
      ))}
      {runs && hasLiveOrStoppedSubagents(runs) && (
        <div className="not-first:mt-2">
          <SubagentProgressCard runs={runs} />
        </div>
      )}
      {plain.length > 0 && (
        <UsedTools
          details={plain}
          open={open}
          isHeldOpen={isWaiting}
          onToggle={() => setOpen(!open)}
          timestamp={timestamp}
        />
      )}
    </div>
  )
}
