/*
 * Shows a saved flow beside a conversation, without letting it be edited. The flow is fetched by
 * its id and lent to the builder's store as read-only, since the canvas and the step panels are
 * the builder's own. The store's selection then decides the view: with a step selected its
 * settings show, otherwise the whole flow. Because that store is shared, each use of it here first
 * makes sure that it still holds this flow.
 */
import { countText } from '@/core/count-text'
import { ArrowUpRight, ChevronLeft, Waypoints } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { Link } from 'react-router'
import { setFlowArtifactTitle } from '@/chat/place/flow-artifacts'
import { useSchedules } from '@/core/data/shared-lists'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import type { FlowNode } from '@/core/flow-graph'
import { isRecord } from '@/core/json-record'
import { flowBuilderPath } from '@/core/paths'
import { queryKeys } from '@/core/query/query-keys'
import { formatTime } from '@/core/time-text'
import { useChange } from '@/core/use-change'
import { Button, buttonClass } from '@/ui/button'
import { Skeleton } from '@/ui/skeleton'
import { useFlowBuilderStore } from './builder/flow-store'
import { FlowCanvasRoot } from './diagram/flow-canvas'
import { findNode } from './graph/read-graph'
import { flowNameOf, listFlow } from './list/listed-flow'
import { StepPanel } from './panels/step-panels'
import { flowNodeTypeLabel } from './steps/step-kinds'

/** Lends the builder's store to a flow that is only shown, unless the builder itself has taken it over. */
function useShownFlow(flow: FlowRecord | undefined): void {
  // When a refetch brings another flow object, the cleanup for the old one runs before the new one
  // is set.
  useEffect(() => {
    if (!flow) return undefined
    useFlowBuilderStore.getState().setFlow(flow, { readOnly: true })
    return () => {
      // Read at the time of the cleanup, not when the effect ran. By then the store may hold
      // another flow, or this one opened for editing, and a reset would throw that away.
      const { flowId, readOnly, reset } = useFlowBuilderStore.getState()
      if (flowId === flow.id && readOnly) reset()
    }
  }, [flow])
}

interface FlowArtifactWorkspaceProps {
  flowId: string
  /** A new one means that the flow has changed. */
  revision?: number
}

/** A flow as it shows beside a conversation: what it does, step by step, with nothing to change. */
export function FlowArtifactWorkspace({ flowId, revision = 0 }: FlowArtifactWorkspaceProps) {
  const {
    data: flow,
    isPending,
    dataUpdatedAt,
    refetch,
  } = useWorkspaceQuery({
    // The key holds the workspace and the flow, so an answer for one flow is not shown for
    // another.
    queryKey: (workspace) => queryKeys.flows.detail(workspace, flowId),
    queryFn: () => flowApi.get(flowId),
    staleTime: 0,
    enabled: flowId !== '',
  })
  // Has the flow read again for a new revision, even though its id and thus the query's key are
  // the same.
  useChange(revision, () => refetch())

  useShownFlow(flow)
  const name = flow?.version?.display_name
  // The title is left alone while the flow is loading or has no name, so that a known title isn't
  // replaced by nothing.
  useEffect(() => {
    if (name) setFlowArtifactTitle(flowId, name)
  }, [flowId, name])

  // On the first render the store may still hold another flow, as this one is set in an effect.
  // The id is compared so that no step of the other shows here. A selected step that can't be
  // found also gives undefined, which leads back to the view of the whole flow.
  const selected = useFlowBuilderStore((store) =>
    store.flowId === flowId && store.selectedNodeId !== null
      ? findNode(store.graph, store.selectedNodeId)
      : undefined,
  )
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {isPending ? (
        <div className="flex flex-1 flex-col gap-3 p-4">
          <Skeleton className="h-6 w-2/5" />
          <Skeleton className="h-4 w-3/5" />
          <Skeleton className="min-h-50 flex-1" />
        </div>
      ) : !flow ? (
        <p className="m-auto p-6 text-muted-foreground">Could not load this flow.</p>
      ) : selected ? (
        <StepView flowId={flowId} node={selected} />
      ) : (
        <FlowView flow={flow} readAt={dataUpdatedAt} />
      )}
    </div>
  )
}

const Header = ({ flowId, children }: { flowId: string; children: ReactNode }) => (
  <header className="flex min-h-14 items-center gap-2 border-b px-4 py-2">
    {children}
    <Link to={flowBuilderPath(flowId)} className={buttonClass()}>
      Open builder
      <ArrowUpRight />
    </Link>
  </header>
)

/**
 * readAt is when the flow was last fetched, not when somebody last changed it.
 */
function FlowView({ flow, readAt }: { flow: FlowRecord; readAt: number }) {
  const { data: schedules } = useSchedules()
  // The trigger is checked before it is opened, and nodes again before it is counted: a flow
  // without a version or with another shape shows as one without steps.
  const { nodes } = isRecord(flow.version?.trigger) ? flow.version.trigger : {}
  const { isActive } = listFlow(flow, schedules)
  // An unknown state is left out instead of being shown as "Off". An active flow of three steps
  // reads "On · 3 steps · updated" and the time; with the state unknown, the line starts at "3
  // steps".
  const status = [
    ...(isActive === undefined ? [] : [isActive ? 'On' : 'Off']),
    countText(Array.isArray(nodes) ? nodes.length : 0, 'step'),
    `updated ${formatTime(readAt)}`,
  ]
  return (
    <>
      <Header flowId={flow.id}>
        <span className="grid size-8 shrink-0 place-items-center rounded-lg bg-primary-soft text-primary">
          <Waypoints />
        </span>
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-semibold">{flowNameOf(flow)}</h2>
          <p className="truncate text-xs text-muted-foreground">{status.join(' · ')}</p>
        </div>
      </Header>
      <div className="flex min-h-0 flex-1">
        {Array.isArray(nodes) && nodes.length > 0 ? (
          <FlowCanvasRoot forcedLayoutDir="TB" />
        ) : (
          <p className="m-auto p-6 text-muted-foreground">This flow has no steps yet.</p>
        )}
      </div>
    </>
  )
}

/**
 * Going back only clears the selection in the store; the workspace then picks the other view by
 * itself. The key on the detail mounts it anew for each step, so no panel keeps the state of the
 * step before.
 */
function StepView({ flowId, node }: { flowId: string; node: FlowNode }) {
  const select = useFlowBuilderStore((store) => store.selectNode)
  return (
    <>
      <Header flowId={flowId}>
        <Button variant="ghost" icon={<ChevronLeft />} className="-ml-2 px-2" onClick={() => select(null)}>
          Back to flow
        </Button>
        <h2 className="min-w-0 flex-1 truncate font-semibold">{node.name || node.id}</h2>
      </Header>
      <div className="min-h-0 flex-1 overflow-y-auto p-4">
        <FlowNodeReadOnlyDetail key={node.id} node={node} />
      </div>
    </>
  )
}

/**
 * A disabled fieldset disables the form controls inside it, so the builder's panel can be shown
 * here as it is. Anything in a panel that isn't a native form control is not covered by this.
 */
function FlowNodeReadOnlyDetail({ node }: { node: FlowNode }) {
  return (
    <fieldset disabled className="flex min-w-0 flex-col gap-4">
      <legend className="mb-3 text-xs text-muted-foreground">{flowNodeTypeLabel(node.type)}</legend>
      <StepPanel node={node} />
    </fieldset>
  )
}
