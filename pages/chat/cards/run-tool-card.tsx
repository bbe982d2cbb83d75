/** An action of a connected service: its row, or the card with which a person decides about it. */
import { MessageCircleQuestionMark, Plug } from 'lucide-react'
import { useIntegrationConnections } from '@/integrations/use-integration-connections'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { isAskPolicy, isClientToolPolicy, isPolicyLive, policyStepStatus } from '../engine/message/policy'
import { PolicyStatusIcon, type StepStatus, StepStatusIcon } from '../activity/policy-status-icon'
import { titleWords } from '../engine/steps/step-text'
import { runToolLabel } from '../engine/steps/tool-labels'
import type { RunToolCall, ToolCallPolicy } from '../engine/message/chat-message'
import { ToolPolicyCard } from './tool-policy-card'
import { TrailDuration, TrailLabel, TrailLine } from './tool-trail'

/**
 * Without a logo a plug stands in its place, hidden from screen readers. The empty `alt` marks a
 * logo as decoration where the caller gives no name for it.
 */
const ServiceLogo = ({ src, alt = '' }: { src: string | undefined; alt?: string }) =>
  src ? (
    <img src={src} alt={alt} className="size-3.5 rounded-sm bg-white object-contain p-px" />
  ) : (
    <Plug aria-hidden className="size-3.5 text-muted-foreground" />
  )

interface HeaderProps {
  durationMs: number | undefined
  animated: boolean
}

interface RunToolHeaderProps extends HeaderProps {
  runTool: RunToolCall
  status: StepStatus
}

/**
 * The row of a call about which nothing is to be decided. The logo is named after the connection,
 * or after the provider when the connection has no label.
 */
function RunToolHeader({ runTool, status, durationMs, animated }: RunToolHeaderProps) {
  const { getLogo } = useIntegrationLogos()
  const { getConnectionLabel } = useIntegrationConnections()
  const { provider, connectionId } = runTool
  return (
    <TrailLine>
      <ServiceLogo src={getLogo(provider, connectionId)} alt={getConnectionLabel(connectionId) ?? provider} />
      <TrailLabel animated={animated}>{runToolLabel(runTool)}</TrailLabel>
      <TrailDuration ms={durationMs} />
      <StepStatusIcon status={status} />
    </TrailLine>
  )
}

/**
 * The first text that isn't empty wins: the summary of a question, the label of the run tool, the
 * action's name in words, the provider, and at last "Tool". A summary of spaces alone is trimmed
 * to nothing and passed over.
 */
const policyToolLabel = (policy: ToolCallPolicy, runTool: RunToolCall | undefined): string => {
  const summary = isAskPolicy(policy) && policy.summary?.trim()
  if (summary) return summary
  if (runTool) return runToolLabel(runTool)
  return titleWords(policy.integration_action_name ?? '') || policy.integration_provider || 'Tool'
}

interface PolicyToolHeaderProps extends HeaderProps {
  policy: ToolCallPolicy
  runTool: RunToolCall | undefined
}

function PolicyToolHeader({ policy, runTool, durationMs, animated }: PolicyToolHeaderProps) {
  const { getLogo } = useIntegrationLogos()
  const { getConnectionLabel } = useIntegrationConnections()
  // A held call may come without a run tool; the policy's own label then names the connection. It
  // is shown as the tooltip of the row.
  const connection = runTool ? getConnectionLabel(runTool.connectionId) : policy.connection_label
  return (
    <TrailLine title={connection ?? undefined}>
      {isAskPolicy(policy) ? (
        <MessageCircleQuestionMark aria-hidden className="size-3.5 text-primary" />
      ) : (
        <ServiceLogo src={getLogo(runTool?.provider, runTool?.connectionId)} />
      )}
      <TrailLabel animated={animated}>{policyToolLabel(policy, runTool)}</TrailLabel>
      <TrailDuration ms={durationMs} />
      <PolicyStatusIcon status={policyStepStatus(policy)} />
    </TrailLine>
  )
}

/**
 * `status` counts only while the plain row is drawn. A call with a live policy takes its status
 * from the policy instead.
 */
interface RunToolCardProps {
  /** None for a call that is held and names no service. */
  runTool: RunToolCall | undefined
  status: StepStatus
  durationMs?: number | undefined
  policy?: ToolCallPolicy | undefined
  /** The agent is at it. Otherwise another card on the screen carries the decision, or it is long past. */
  isLive?: boolean
}

/**
 * Draws one of three things: the plain row when there is no live policy, a row that can't be acted
 * on when the decision is made elsewhere, or the card that takes the decision.
 */
export function RunToolCard({ runTool, status, durationMs, policy, isLive = false }: RunToolCardProps) {
  const shared = { durationMs, animated: isLive }
  // With neither a live policy nor a run tool there is nothing to name, and nothing is drawn.
  if (!policy || !isPolicyLive(policy)) {
    return runTool && <RunToolHeader runTool={runTool} status={status} {...shared} />
  }
  const isOnChrome = isClientToolPolicy(policy)
  const header = <PolicyToolHeader policy={policy} runTool={runTool} {...shared} />
  // No buttons here, just a word on where the call is waiting, so that one decision isn't offered
  // in two places.
  if (!isLive) {
    return (
      <div data-testid="policy-trace-readonly" className="flex min-w-0 items-center gap-2">
        {header}
        <span className="ml-auto shrink-0 text-xs text-muted-foreground">
          {isOnChrome ? 'Waiting on Chrome' : 'Answer in chat'}
        </span>
      </div>
    )
  }
  // A client tool keeps its header, and the card is indented beneath it. For the others the card
  // stands alone, without the row above it.
  return (
    <div data-testid="policy-trace-pending" className="min-w-0">
      {/* A card for a decision stands where it stood before the decision, and says itself what it is about. */}
      {isOnChrome && header}
      <div className={isOnChrome ? 'mt-1.5 pl-5.5' : undefined}>
        <ToolPolicyCard policy={policy} embedded />
      </div>
    </div>
  )
}
