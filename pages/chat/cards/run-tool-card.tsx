/** An action of a connected service: its row, or the card with which a person decides about it. */
import { CircleCheck, CircleX, MessageCircleQuestionMark, Plug } from 'lucide-react'
import type { ReactNode } from 'react'
import type { OrgUser } from '@/core/records'
import { useIntegrationConnections } from '@/integrations/use-integration-connections'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { Spinner } from '@/ui/spinner'
import { isAskPolicy, isClientToolPolicy, isPolicyLive, policyStepStatus } from '../engine/message/policy'
import type { PolicyCallbacks } from './policy-decisions'
import { PolicyStatusIcon } from '../activity/policy-status-icon'
import { formatStepDuration } from '../activity/step-duration'
import { titleWords } from '../engine/steps/step-text'
import { ThinkingText } from '../activity/thinking-text'
import { runToolLabel } from '../engine/steps/tool-labels'
import { TraceAccordion, TraceAccordionItem, TraceAccordionTrigger } from '../activity/trace-accordion'
import type { RunToolCall, ToolCallPolicy } from '../engine/message/chat-message'
import { AskCard } from './ask-card'
import { ClientToolWaitingNote } from './client-tool-waiting-note'
import { ToolApprovalCard } from './tool-approval-card'

export type StepStatus = ReturnType<typeof policyStepStatus>

const END_ICONS = {
  failed: <CircleX className="size-3.5 text-danger" />,
  completed: <CircleCheck className="size-3.5 text-success" />,
}

function EndIcon({ status }: { status: StepStatus }) {
  if (status === 'running') return <Spinner label="Running" className="size-3.5 text-muted-foreground" />
  return (
    <DrawnImage label={status === 'failed' ? 'Failed' : 'Completed'} className="inline-flex">
      {END_ICONS[status]}
    </DrawnImage>
  )
}

const Duration = ({ ms }: { ms: number | undefined }) => {
  const text = formatStepDuration(ms)
  return text && <span className="shrink-0 text-xs text-faint-foreground tabular-nums">{text}</span>
}

const Label = ({ animated, children }: { animated: boolean; children: string }) =>
  animated ? <ThinkingText>{children}</ThinkingText> : <span className="truncate">{children}</span>

function ServiceLogo({ src, alt, className }: { src: string | undefined; alt?: string; className: string }) {
  return src ? (
    <img src={src} alt={alt ?? ''} className={cn('rounded-sm bg-white object-contain p-px', className)} />
  ) : (
    <Plug aria-hidden className={cn('text-muted-foreground', className)} />
  )
}

interface HeaderProps {
  status: StepStatus
  durationMs?: number | undefined
  animated?: boolean
}

interface RunToolHeaderProps extends HeaderProps {
  runTool: RunToolCall
  /** One line, as in a trace. */
  thread?: boolean
}

function RunToolHeader({
  runTool,
  status,
  thread = false,
  durationMs,
  animated = false,
}: RunToolHeaderProps) {
  const { getLogo } = useIntegrationLogos()
  const { getConnectionLabel } = useIntegrationConnections()
  const { provider, actionName, connectionId } = runTool
  const connection = getConnectionLabel(connectionId)
  const logo = getLogo(provider, connectionId)
  const alt = connection ?? provider
  return (
    <span className="flex min-w-0 flex-1 items-center gap-2">
      {thread ? (
        <>
          <ServiceLogo src={logo} alt={alt} className="size-3.5" />
          <Label animated={animated}>{runToolLabel(runTool)}</Label>
        </>
      ) : (
        <>
          <span className="grid size-8 shrink-0 place-items-center rounded-lg border border-border">
            <ServiceLogo src={logo} alt={alt} className="size-4.5" />
          </span>
          <span className="min-w-0 flex-1">
            <span className="block truncate font-medium text-foreground">
              {titleWords(actionName) || 'Tool'}
            </span>
            {connection && <span className="block truncate text-xs">{connection}</span>}
          </span>
        </>
      )}
      <Duration ms={durationMs} />
      <EndIcon status={status} />
    </span>
  )
}

interface PolicyToolHeaderProps extends HeaderProps {
  policy: ToolCallPolicy
  runTool?: RunToolCall | undefined
}

const policyToolLabel = (policy: ToolCallPolicy, runTool: RunToolCall | undefined): string => {
  const summary = isAskPolicy(policy) && policy.summary?.trim()
  if (summary) return summary
  if (runTool) return runToolLabel(runTool)
  return titleWords(policy.integration_action_name ?? '') || policy.integration_provider || 'Tool'
}

function PolicyToolHeader({ policy, runTool, status, durationMs, animated = false }: PolicyToolHeaderProps) {
  const { getLogo } = useIntegrationLogos()
  const { getConnectionLabel } = useIntegrationConnections()
  const connection = runTool ? getConnectionLabel(runTool.connectionId) : policy.connection_label
  const logo = runTool && getLogo(runTool.provider, runTool.connectionId)
  return (
    <span title={connection ?? undefined} className="flex min-w-0 flex-1 items-center gap-2 text-sm">
      {isAskPolicy(policy) ? (
        <MessageCircleQuestionMark aria-hidden className="size-3.5 text-primary" />
      ) : (
        <ServiceLogo src={logo} className="size-3.5" />
      )}
      <Label animated={animated}>{policyToolLabel(policy, runTool)}</Label>
      <Duration ms={durationMs} />
      <PolicyStatusIcon status={status} />
    </span>
  )
}

interface RunToolCardProps extends PolicyCallbacks {
  runTool: RunToolCall
  output?: string | undefined
  status?: StepStatus | undefined
  /** An item of the caller's own accordion. */
  compact?: boolean
  accordionValue?: string | undefined
  variant?: 'card' | 'thread'
  durationMs?: number | undefined
  policy?: ToolCallPolicy | undefined
  orgUsers?: readonly OrgUser[] | undefined
  animated?: boolean
  /** Off where another card on the screen carries the decision, and for what is long past. */
  interactivePolicy?: boolean
}

export function RunToolCard({ policy, ...props }: RunToolCardProps) {
  if (!policy || !isPolicyLive(policy)) return <PlainCard {...props} />
  return <LiveCard policy={policy} {...props} />
}

type LiveCardProps = RunToolCardProps & { policy: ToolCallPolicy }

function LiveCard({
  policy,
  runTool,
  durationMs,
  animated,
  interactivePolicy = true,
  variant = 'card',
  ...props
}: LiveCardProps) {
  const header = (
    <PolicyToolHeader
      policy={policy}
      runTool={runTool.provider ? runTool : undefined}
      status={policyStepStatus(policy)}
      durationMs={durationMs}
      animated={animated}
    />
  )
  if (!interactivePolicy) {
    return (
      <div
        data-testid="policy-trace-readonly"
        className="flex min-w-0 items-center gap-2 py-1 text-muted-foreground"
      >
        {header}
        <span className="shrink-0 text-xs">
          {isClientToolPolicy(policy) ? 'Waiting on Chrome' : 'Answer in chat'}
        </span>
      </div>
    )
  }
  const card = <LivePolicyCard policy={policy} compact={variant === 'thread'} {...props} />
  if (variant === 'card') return card
  // A card for a decision stands where it stood before the decision, and says itself what it is about.
  const isOwnCard = !isClientToolPolicy(policy)
  return (
    <div data-testid="policy-trace-pending" className="min-w-0 text-muted-foreground">
      {!isOwnCard && header}
      <div className={cn('text-foreground', !isOwnCard && 'mt-1.5 pl-5.5')}>{card}</div>
    </div>
  )
}

function LivePolicyCard({
  policy,
  orgUsers,
  compact,
  onToolCallUpdated,
  onDecisionSubmitted,
}: Pick<LiveCardProps, 'policy' | 'orgUsers' | 'compact' | keyof PolicyCallbacks>) {
  const { connections } = useIntegrationConnections()
  const { getLogo } = useIntegrationLogos()
  const props = { policy, orgUsers, onToolCallUpdated, onDecisionSubmitted, embedded: true }
  if (isClientToolPolicy(policy)) return <ClientToolWaitingNote policy={policy} embedded />
  if (!isAskPolicy(policy)) return <ToolApprovalCard {...props} />
  return (
    <AskCard
      {...props}
      compact={compact}
      integrationConnections={connections}
      connectionLogoLookup={getLogo}
    />
  )
}

function PlainCard({
  runTool,
  output,
  status = output ? 'completed' : 'running',
  compact = false,
  accordionValue,
  variant = 'card',
  durationMs,
  animated,
}: RunToolCardProps) {
  const isThread = variant === 'thread'
  const item: ReactNode = (
    <TraceAccordionItem
      value={accordionValue ?? `${runTool.provider}-${runTool.actionName || 'tool'}`}
      className={cn(!isThread && 'rounded-lg border border-border px-2.5 py-1')}
    >
      <TraceAccordionTrigger disabled hideChevron className="flex-1">
        <RunToolHeader
          runTool={runTool}
          status={status}
          thread={isThread}
          durationMs={durationMs}
          animated={animated}
        />
      </TraceAccordionTrigger>
    </TraceAccordionItem>
  )
  return compact ? (
    item
  ) : (
    <TraceAccordion type="single" collapsible>
      {item}
    </TraceAccordion>
  )
}
