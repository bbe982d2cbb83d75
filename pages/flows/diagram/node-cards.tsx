/** One card for each kind of step. A card reads what the layout gives it, and whether it is selected. */
import { memo, type ReactNode } from 'react'
import { useFlowBuilderStore } from '../builder/flow-store'
import { StepRunStatusIcon } from '../runs/step-run-status-icon'
import { stepKind } from '../steps/step-kinds'
import { StepTile, TriggerKindIcon } from '../steps/step-tile'
import { AddStepHandle, BranchStubNode, EdgeEnds, JoinEndNode } from './add-step'
import { flowNodeCardClass, IncompleteStepBadge, nodeCardChrome, RunStatusFooter } from './card-parts'
import type { NodeCardData } from './layout-flow-graph'
import { NodeContextMenu } from './node-context-menu'

interface CardProps {
  data: NodeCardData
}

interface StepCardProps extends CardProps {
  /** In place of the tile of its kind. */
  tile?: ReactNode
  /** Whether steps are added behind it. */
  canAppend?: boolean
  hasEntry?: boolean
  exitClassName?: string
}

/** The tile of a kind of step, in the kind's own look. */
function KindTile({ kind, logoUrl }: Pick<NodeCardData, 'kind' | 'logoUrl'>) {
  const { icon: Icon, accent } = stepKind(kind).look
  return (
    <StepTile logoUrl={logoUrl} accent={accent}>
      <Icon />
    </StepTile>
  )
}

function StepCard({ data, tile, canAppend, hasEntry = true, exitClassName = '' }: StepCardProps) {
  const { nodeId, label, subtitle, status, invalid, suppressAppend } = data
  const isSelected = useFlowBuilderStore((state) => state.selectedNodeId === nodeId)
  return (
    <NodeContextMenu nodeId={nodeId} suppressAppend={suppressAppend}>
      <div className={flowNodeCardClass(nodeCardChrome(status, isSelected))}>
        <EdgeEnds hasEntry={hasEntry} exitClassName={exitClassName} />
        <IncompleteStepBadge show={invalid} />
        <button
          type="button"
          data-step={nodeId}
          tabIndex={-1}
          aria-pressed={isSelected}
          onClick={(event) => {
            event.stopPropagation()
            const { selectNode, openSettings } = useFlowBuilderStore.getState()
            // Pressed by a key, it leads the keyboard on.
            if (event.detail === 0) openSettings(nodeId)
            else selectNode(nodeId)
          }}
          className="flex min-h-0 flex-1 cursor-default flex-col rounded-xl text-left"
        >
          <span className="flex h-14 w-full shrink-0 items-center gap-2.5 px-3">
            {tile ?? <KindTile {...data} />}
            <span className="min-w-0 flex-1">
              <span className="block truncate text-sm font-medium">{label}</span>
              {subtitle && <span className="block truncate text-xs text-muted-foreground">{subtitle}</span>}
            </span>
            <StepRunStatusIcon status={status} />
          </span>
          <RunStatusFooter {...data} />
        </button>
        {canAppend && <AddStepHandle nodeId={nodeId} hidden={suppressAppend} />}
      </div>
    </NodeContextMenu>
  )
}

const TriggerNodeCard = memo(({ data }: CardProps) => (
  <StepCard
    data={data}
    tile={<TriggerKindIcon type={data.triggerType} logoUrl={data.logoUrl} />}
    hasEntry={false}
    canAppend
  />
))

const PlainCard = memo(({ data }: CardProps) => <StepCard data={data} canAppend />)
/** Steps are added to its branches, not behind it. */
const RouterNodeCard = memo(({ data }: CardProps) => <StepCard data={data} />)
const LoopNodeCard = memo(({ data }: CardProps) => <StepCard data={data} exitClassName="bg-hue-cyan!" />)

/** By the kinds that the layout gives. */
export const flowNodeCardTypes = {
  triggerNode: TriggerNodeCard,
  actionNode: PlainCard,
  routerNode: RouterNodeCard,
  loopNode: LoopNodeCard,
  aiNode: PlainCard,
  utilityNode: PlainCard,
  branchStub: BranchStubNode,
  joinEnd: JoinEndNode,
}
