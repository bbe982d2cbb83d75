/** The picture of the builder's flow, kept as it is wherever nothing has changed. */
import { applyNodeChanges, type NodeChange } from '@xyflow/react'
import { useCallback, useMemo, useState } from 'react'
import { channelChipLabel } from '@/chat/composer/chips'
import { useDMs, useTopics } from '@/core/data/shared-lists'
import { deepEqual } from '@/core/deep-equal'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { useCheckContext } from '../builder/check-context'
import { flowValidationIssues } from '../builder/check-graph'
import { useFlowBuilderStore } from '../builder/flow-store'
import { nodeRunStatuses } from '../runs/node-run-status'
import { useConnectedActions, useConnectedTriggers } from '../steps/connected-apps'
import type { PlaceNames } from '../steps/step-kind'
import type { LayoutDirection } from './canvas-sizes'
import { type CanvasNode, type FlowPicture, type FlowProvider, layoutFlowGraph } from './layout-flow-graph'

/**
 * One entry for each provider, whether it comes with actions, triggers or both. While either list
 * is still loading, it counts as empty.
 */
function useProviders(): ReadonlyMap<string, FlowProvider> {
  const { data: actions } = useConnectedActions()
  const { data: triggers } = useConnectedTriggers()
  const { getLogo } = useIntegrationLogos()
  return useMemo(() => {
    const providers = new Map<string, FlowProvider>()
    for (const { provider, provider_label, logo_url } of [...(actions ?? []), ...(triggers ?? [])]) {
      const known = providers.get(provider)
      // Actions come first, so a trigger's label or logo replaces that of an action, but only if
      // it has one. With the labels "Mail" from an action and " " from a trigger, trimming leaves
      // nothing and "Mail" stays. If neither has a label, the provider's key serves; if neither
      // has a logo, getLogo is asked.
      providers.set(provider, {
        label: provider_label?.trim() || (known?.label ?? provider),
        logoUrl: logo_url || (known?.logoUrl ?? getLogo(provider)),
      })
    }
    return providers
  }, [actions, triggers, getLogo])
}

/** Cards that were dragged or selected stay so, until the layout gives them another place. */
function carriedOver(picture: FlowPicture, before: FlowPicture, shown: CanvasNode[]): CanvasNode[] {
  // Two states are compared with the new picture: what the layout said before, and what is shown
  // now, which may have been dragged since.
  const laidOut = new Map(before.nodes.map((node) => [node.id, node]))
  const current = new Map(shown.map((node) => [node.id, node]))
  const nodes = picture.nodes.map((next) => {
    const [old, now] = [laidOut.get(next.id), current.get(next.id)]
    // A card that is new to the layout, or not among those shown, is taken as the layout gives it.
    if (!old || !now) return next
    // Compares layout with layout, not with the dragged position. A card laid out at (0, 0) before
    // and after, but dragged to (50, 80), stays at (50, 80); if the layout now says (0, 120), it
    // goes there and the drag is forgotten.
    const stays =
      old.position.x === next.position.x &&
      old.position.y === next.position.y &&
      old.height === next.height &&
      old.handles?.[0]?.position === next.handles?.[0]?.position
    // The very same object is returned, on which the check for an unchanged list below relies.
    if (stays && old.type === next.type && deepEqual(old.data, next.data)) return now
    const { measured, selected } = now
    return {
      ...next,
      ...(measured && { measured }),
      ...(selected && { selected }),
      ...(stays && { position: now.position }),
    }
  })
  // Compares by identity and by place, so a mere change of order also makes a new list.
  const isUnchanged = nodes.length === shown.length && nodes.every((node, place) => node === shown[place])
  return isUnchanged ? shown : nodes
}

/**
 * Names by id. Where a topic and a direct message share an id, the latter wins, as it is entered
 * last. An empty title falls through to the display name.
 */
function usePlaceNames(): PlaceNames {
  const { topics } = useTopics()
  const { dms } = useDMs({ poll: false })
  return useMemo(
    () =>
      new Map([
        ...topics.map(({ id, title }): [string, string] => [id, channelChipLabel(title)]),
        ...dms.map((dm): [string, string] => [dm.id, dm.title || dm.display_name || 'Direct message']),
      ]),
    [topics, dms],
  )
}

export function useFlowPicture(direction: LayoutDirection) {
  const graph = useFlowBuilderStore((state) => state.graph)
  const run = useFlowBuilderStore((state) => state.lastRunResult)
  const { data: triggers } = useConnectedTriggers()
  const providers = useProviders()
  const places = usePlaceNames()
  const context = useCheckContext()

  const statuses = useMemo(() => nodeRunStatuses(graph, run), [graph, run])
  const issues = useMemo(() => flowValidationIssues(graph, context), [graph, context])
  // The fallback for triggers is made inside the callback: as a dependency, a fresh empty array
  // would lay out the flow anew on each render.
  const picture = useMemo(
    () => layoutFlowGraph(graph, statuses, direction, providers, issues, triggers ?? [], places),
    [graph, statuses, direction, providers, issues, triggers, places],
  )

  // The nodes are kept together with the picture they were made from, so that a new picture can be
  // told from a mere drag.
  const [shown, setShown] = useState({ picture, nodes: picture.nodes })
  let { nodes } = shown
  // Setting state while rendering makes React render again at once, so cards of an old picture
  // aren't painted first. It ends there because the stored picture is then the current one; a
  // picture made anew on each render would loop.
  if (shown.picture !== picture) {
    nodes = carriedOver(picture, shown.picture, shown.nodes)
    setShown({ picture, nodes })
  }
  // Changes go to the nodes only and leave the picture as it is, or a drag would count as a new
  // layout. The updater form lets several changes in a row build on each other, with no
  // dependencies.
  const onNodesChange = useCallback(
    (changes: NodeChange<CanvasNode>[]) =>
      setShown((shown) => ({ ...shown, nodes: applyNodeChanges(changes, shown.nodes) })),
    [],
  )
  return { nodes, edges: picture.edges, onNodesChange }
}
