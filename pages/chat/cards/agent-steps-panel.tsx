/** What a turn has brought so far: what the agent says, the step that waits for somebody, and whom it sent out. */
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { isToolCallAwaitingApproval } from '../engine/message/message-status'
import { hasLiveOrStoppedSubagents, isDispatchSubagentsTool } from '../engine/message/subagents'
import { splitActiveTraceStep, type TurnSegment } from '../activity/trace-segments'
import { type RenderNarration, TurnTimeline } from '../activity/trace-view'
import type { AgentTraceStep, SubagentRun, ToolDetail } from '../engine/message/chat-message'
import { AgentTraceStepRow } from './agent-trace-step-row'
import { CardPlace } from './card-place'
import { SubagentProgressCard, type SubagentSelection } from './subagent-progress-card'

interface AgentStepsPanelProps extends SubagentSelection {
  /** The message is being written. */
  isActive: boolean
  trace?: readonly AgentTraceStep[] | undefined
  /** What stands above the text. */
  segments?: readonly TurnSegment[]
  /** What the agent is writing, or has written: the text stays in its place when the turn ends. */
  tailText?: string | undefined
  renderNarration?: RenderNarration | undefined
  renderDecisions?: (details: readonly ToolDetail[]) => ReactNode
  /** Narration that has left the text while a tool runs. */
  streamStatus?: string | undefined
  subagents?: readonly SubagentRun[]
  toolDetails?: readonly ToolDetail[] | undefined
  /** Below the text. */
  children?: ReactNode
}

const NO_STEPS: readonly AgentTraceStep[] = []
const NO_SEGMENTS: readonly TurnSegment[] = []
const NO_DETAILS: readonly ToolDetail[] = []
const NO_RUNS: readonly SubagentRun[] = []

/** The step that waits for somebody or has just been allowed, unless a card of the message shows it already. */
function activePolicyStep(
  trace: readonly AgentTraceStep[],
  toolDetails: readonly ToolDetail[],
  segments: readonly TurnSegment[],
): AgentTraceStep | undefined {
  const { active } = splitActiveTraceStep(trace.filter(({ type }) => type !== 'message'))
  if (!active?.policy || isDispatchSubagentsTool(active.name)) return undefined
  const id = active.policy.tool_call_id
  const cards = [
    ...toolDetails.filter(isToolCallAwaitingApproval),
    ...segments.flatMap((segment) => (segment.kind === 'decisions' ? segment.details : [])),
  ]
  const isShown = cards.some(({ policy }) => policy?.tool_call_id === id)
  return isShown ? undefined : active
}

const withStreamStatus = (segments: readonly TurnSegment[], status: string): readonly TurnSegment[] =>
  !status || segments.some((segment) => segment.kind === 'narration' && segment.text.includes(status))
    ? segments
    : [...segments, { kind: 'narration', id: 'stream-status', text: status }]

/**
 * One element from the first step to long after the last: whoever reads the answer, or what a subagent says, goes on
 * reading, and a long text needs no new layout when it is complete.
 */
export function AgentStepsPanel({
  isActive,
  trace = NO_STEPS,
  segments = NO_SEGMENTS,
  tailText = '',
  renderNarration,
  renderDecisions,
  streamStatus = '',
  toolDetails = NO_DETAILS,
  subagents = NO_RUNS,
  openSubagent,
  onOpenSubagentChange,
  children,
}: AgentStepsPanelProps) {
  const hasMessageContent = tailText.trim() !== ''
  const hasCard = hasLiveOrStoppedSubagents(subagents) || openSubagent !== undefined
  if (!isActive && !hasCard && !hasMessageContent && segments.length === 0 && !children) return null

  const waiting = isActive && activePolicyStep(trace, toolDetails, segments)
  return (
    <div
      data-testid={isActive ? 'agent-steps-panel' : undefined}
      className={cn('flex min-w-0 flex-col', isActive ? 'gap-3' : 'gap-2')}
    >
      <TurnTimeline
        segments={hasMessageContent || !isActive ? segments : withStreamStatus(segments, streamStatus.trim())}
        {...{ renderNarration, renderDecisions, tailText }}
      />
      {waiting && (
        // As far below the text as the cards of an answer that waits.
        <div data-testid="agent-steps-active" className="mt-1">
          <AgentTraceStepRow key={waiting.id} step={waiting} isLive />
        </div>
      )}
      {children}
      {hasCard && (
        <div data-testid={isActive ? undefined : 'agent-steps-subagents'}>
          <CardPlace embedded>
            <SubagentProgressCard runs={subagents} {...{ openSubagent, onOpenSubagentChange }} />
          </CardPlace>
        </div>
      )}
    </div>
  )
}
