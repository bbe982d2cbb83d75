/** What a turn has brought so far: what the agent says, the step that waits for somebody, and whom it sent out. */
import { type ReactNode, useMemo } from 'react'
import { cn } from '@/ui/cn'
import { isToolCallAwaitingApproval } from '../engine/message/message-status'
import { hasLiveOrStoppedSubagents, isDispatchSubagentsTool } from '../engine/message/subagents'
import { segmentTurnTrace, splitActiveTraceStep, type TurnSegment } from '../activity/trace-segments'
import { type RenderNarration, TurnTimeline } from '../activity/trace-view'
import type { AgentTraceStep, SubagentRun, ToolDetail } from '../engine/message/chat-message'
import { resolveSubagents } from '../engine/rows/subagent-runs'
import { AgentTraceStepRow } from './agent-trace-step-row'
import { CardPlace } from './card-place'
import { SubagentProgressCard, type SubagentSelection } from './subagent-progress-card'

interface AgentStepsPanelProps extends SubagentSelection {
  /** The message is being written. */
  isActive: boolean
  trace?: readonly AgentTraceStep[] | undefined
  hasMessageContent?: boolean
  /** What the agent is writing, or has written: the text stays in its place when the turn ends. */
  tailText?: string | undefined
  renderNarration?: RenderNarration | undefined
  /** Narration that has left the text while a tool runs. */
  streamStatus?: string | undefined
  subagents?: readonly SubagentRun[] | undefined
  toolDetails?: readonly ToolDetail[] | undefined
  /** Below the text. */
  children?: ReactNode
}

const NO_STEPS: readonly AgentTraceStep[] = []
const NO_DETAILS: readonly ToolDetail[] = []

/** The step that waits for somebody or has just been allowed, unless a card of the message shows it already. */
function activePolicyStep(
  trace: readonly AgentTraceStep[],
  toolDetails: readonly ToolDetail[],
): AgentTraceStep | undefined {
  const { active } = splitActiveTraceStep(trace.filter(({ type }) => type !== 'message'))
  if (!active?.policy || isDispatchSubagentsTool(active.name)) return undefined
  const id = active.policy.tool_call_id
  const isShown = toolDetails.some(
    (detail) => isToolCallAwaitingApproval(detail) && detail.policy?.tool_call_id === id,
  )
  return isShown ? undefined : active
}

const withStreamStatus = (segments: TurnSegment[], status: string): TurnSegment[] =>
  !status || segments.some((segment) => segment.kind === 'narration' && segment.text.includes(status))
    ? segments
    : [...segments, { kind: 'narration', id: 'stream-status', text: status }]

/**
 * One element from the first step to long after the last: whoever reads the answer, or what a subagent says, goes on
 * reading, and a long text needs no new layout when it is complete.
 */
export function AgentStepsPanel({
  subagents,
  openSubagent,
  onOpenSubagentChange,
  children,
  ...props
}: AgentStepsPanelProps) {
  const { isActive, trace = NO_STEPS, toolDetails = NO_DETAILS, hasMessageContent = false } = props
  const runs = useMemo(() => resolveSubagents(subagents, toolDetails, trace), [subagents, toolDetails, trace])
  const hasCard = runs && (hasLiveOrStoppedSubagents(runs) || openSubagent !== undefined)
  if (!isActive && !hasCard && !hasMessageContent && !children) return null
  return (
    <div
      data-testid={isActive ? 'agent-steps-panel' : undefined}
      className={cn('flex min-w-0 flex-col', isActive ? 'gap-3' : 'gap-2')}
    >
      <TurnSteps {...props} />
      {children}
      {hasCard && (
        <div data-testid={isActive ? undefined : 'agent-steps-subagents'}>
          <CardPlace embedded>
            <SubagentProgressCard runs={runs} {...{ openSubagent, onOpenSubagentChange }} />
          </CardPlace>
        </div>
      )}
    </div>
  )
}

function TurnSteps({
  isActive,
  trace = NO_STEPS,
  hasMessageContent = false,
  tailText = '',
  renderNarration,
  streamStatus = '',
  toolDetails = NO_DETAILS,
}: Omit<AgentStepsPanelProps, keyof SubagentSelection | 'subagents' | 'children'>) {
  const tail = hasMessageContent ? tailText : ''
  const segments = isActive ? segmentTurnTrace(trace, tail) : []
  const active = isActive && activePolicyStep(trace, toolDetails)
  return (
    <>
      <TurnTimeline
        live={isActive}
        segments={tail.trim() || !isActive ? segments : withStreamStatus(segments, streamStatus.trim())}
        renderNarration={renderNarration}
        tailText={tail}
      />
      {active && (
        // As far below the text as the cards of an answer that waits.
        <div data-testid="agent-steps-active" className="mt-1">
          <AgentTraceStepRow key={active.id} step={active} isLive />
        </div>
      )}
    </>
  )
}
