/** One card for each kind of step. A card reads what the layout gives it, and whether it is selected. */
import { memo, type ReactNode } from 'react'
import { useFlowBuilderStore } from '../builder/flow-store'
import { stepKind } from '../steps/step-kinds'
import { AddStepHandle, BranchStubNode, EdgeEnds, JoinEndNode } from './add-step'
import {
  flowNodeCardClass,
  IncompleteStepBadge,
  nodeCardChrome,
  RunStatusFooter,
  StepRunStatusIcon,
  StepTile,
  TriggerKindIcon,
} from './card-parts'
import type { NodeCardData } from './layout-flow-graph'
import { NodeContextMenu } from './node-context-menu'

interface CardProps {
  data: NodeCardData
}

/**
 * What a kind of step adds to the shared card; all that concerns the single step comes in data.
 */
interface StepCardProps extends CardProps {
  tile: ReactNode
  subtitle: string | undefined
  /** Whether steps are added behind it. */
  canAppend?: boolean
  /**
   * Left undefined, this isn't passed on, and EdgeEnds uses its own default, which is to have an
   * entry.
   */
  hasEntry?: boolean
  exitClassName?: string
}

/**
 * The frame that all cards of real steps share. Its button carries data-step and is out of the Tab
 * order, because CanvasKeys finds cards by that attribute and moves the focus among them with the
 * arrow keys. The button's aria-pressed tells CanvasKeys which card to start at.
 */
function StepCard({ data, tile, subtitle, canAppend, hasEntry, exitClassName }: StepCardProps) {
  const { nodeId, label, status, error, responsePreview, invalid, suppressAppend } = data
  // The selector gives a boolean, so a change of selection renders anew only the card that loses
  // it and the card that gains it.
  const isSelected = useFlowBuilderStore((state) => state.selectedNodeId === nodeId)
  const select = useFlowBuilderStore((state) => state.selectNode)
  return (
    <NodeContextMenu nodeId={nodeId} suppressAppend={suppressAppend}>
      <div className={flowNodeCardClass(nodeCardChrome(status, isSelected))}>
        <EdgeEnds {...(hasEntry !== undefined && { hasEntry })} {...(exitClassName && { exitClassName })} />
        <IncompleteStepBadge show={invalid} />
        <button
          type="button"
          data-step={nodeId}
          tabIndex={-1}
          aria-pressed={isSelected}
          onClick={(event) => {
            // Keeps the click from handlers on the elements around the card.
            event.stopPropagation()
            select(nodeId)
          }}
          className="flex min-h-0 flex-1 cursor-default flex-col rounded-xl text-left"
        >
          <span className="flex h-14 w-full shrink-0 items-center gap-2.5 px-3">
            {tile}
            <span className="min-w-0 flex-1">
              <span className="block truncate text-sm font-medium">{label}</span>
              {subtitle && <span className="block truncate text-xs text-muted-foreground">{subtitle}</span>}
            </span>
            <StepRunStatusIcon status={status} />
          </span>
          <RunStatusFooter
            {...(status && { status })}
            {...(error && { error })}
            {...(responsePreview && { responsePreview })}
          />
        </button>
        {canAppend && <AddStepHandle nodeId={nodeId} hidden={suppressAppend} />}
      </div>
    </NodeContextMenu>
  )
}

/**
 * Shown when the layout gives a trigger no subtitle, or an empty one.
 */
const TRIGGER_SUBTITLES = {
  webhook: 'Webhook',
  integration: 'Integration',
  recurring: 'On a schedule',
  manual: 'Manual trigger',
}

/**
 * Nothing leads into a trigger, hence no entry. As with the other cards, memo skips rendering
 * while data is the same object, but a change in the store that StepCard selects still gets
 * through.
 */
const TriggerNodeCard = memo(({ data }: CardProps) => {
  const { triggerType = 'manual', subtitle, logoUrl } = data
  return (
    <StepCard
      data={data}
      tile={<TriggerKindIcon type={triggerType} logoUrl={logoUrl} />}
      subtitle={subtitle || TRIGGER_SUBTITLES[triggerType]}
      hasEntry={false}
      canAppend
    />
  )
})

/** The tile of a kind of step, in the kind's own look. */
function KindTile({ type, logoUrl }: { type: string; logoUrl?: string | undefined }) {
  // stepKind has to return a look for whatever type comes in, as it is taken apart unchecked.
  const { icon: Icon, accent } = stepKind(type).look
  return (
    <StepTile logoUrl={logoUrl} accent={accent}>
      <Icon />
    </StepTile>
  )
}

/**
 * The provider's label comes first, then its plain name; an empty label counts as none.
 */
const ActionNodeCard = memo(({ data }: CardProps) => (
  <StepCard
    data={data}
    tile={<KindTile type="ACTION" logoUrl={data.logoUrl} />}
    subtitle={data.providerLabel || data.provider}
    canAppend
  />
))

/**
 * No canAppend here: steps are added on the router's branches by BranchStubNode, and behind them
 * all by JoinEndNode.
 */
const RouterNodeCard = memo(({ data }: CardProps) => (
  <StepCard data={data} tile={<KindTile type="ROUTER" />} subtitle="Router" />
))

/**
 * Steps aren't appended from this card either. The exit's colour is marked important because the
 * default colour in EdgeEnds is too.
 */
const LoopNodeCard = memo(({ data }: CardProps) => (
  <StepCard
    data={data}
    tile={<KindTile type="LOOP" />}
    subtitle={data.subtitle || 'Loop'}
    exitClassName="bg-hue-cyan!"
  />
))

const AiNodeCard = memo(({ data }: CardProps) => (
  <StepCard data={data} tile={<KindTile type="AI" />} subtitle={stepKind('AI').name} canAppend />
))

/**
 * Serves several kinds of steps with one card, so the tile and the fallback subtitle are looked up
 * by data.kind. A step without a subtitle bears the name of its kind.
 */
const UtilityNodeCard = memo(({ data }: CardProps) => {
  const { kind = '', subtitle } = data
  return (
    <StepCard
      data={data}
      tile={<KindTile type={kind} />}
      subtitle={subtitle || stepKind(kind).name}
      canAppend
    />
  )
})

/** By the kinds that the layout gives. */
export const flowNodeCardTypes = {
  triggerNode: TriggerNodeCard,
  actionNode: ActionNodeCard,
  routerNode: RouterNodeCard,
  loopNode: LoopNodeCard,
  aiNode: AiNodeCard,
  utilityNode: UtilityNodeCard,
  branchStub: BranchStubNode,
  joinEnd: JoinEndNode,
}
