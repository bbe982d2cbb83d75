/*
 * Shows the run held in the builder store as one row for each node of the current graph. The rows
 * follow the order of `graph.nodes`, not the order in which steps ran, and the header counts nodes
 * rather than results.
 */
import { useMemo } from 'react'
import { useFlowBuilderStore } from '../builder/flow-store'
import { stepKind } from '../steps/step-kinds'
import { stepResults } from './node-run-status'
import { runStatusKey, runStatusLabel } from './run-text'
import { PanelHint, RunStepRow } from './step-rows'
import { StepRunStatusIcon } from './step-run-status-icon'

/** The run that the builder shows, along the steps of the flow. */
export function FlowRunResults() {
  const run = useFlowBuilderStore((state) => state.lastRunResult)
  const graph = useFlowBuilderStore((state) => state.graph)
  // Computed before the check for a run, since hooks must run on every render; `stepResults`
  // therefore has to accept a missing run. The rows read `results.get(id)!`, which relies on an
  // entry for every node.
  const results = useMemo(() => stepResults(graph, run), [graph, run])
  const { nodes } = graph
  if (!run) return <PanelHint>Run the flow to see per-step results here.</PanelHint>
  return (
    <div className="flex flex-col gap-2 p-3">
      <header className="flex items-center gap-2 px-2 text-sm">
        <StepRunStatusIcon status={runStatusKey(run.status)} />
        <span className="flex-1 font-medium">{runStatusLabel(run.status)}</span>
        <span className="text-xs text-muted-foreground tabular-nums">{nodes.length} steps</span>
      </header>
      <ul>
        {nodes.map(({ id, name, type }, place) => (
          <RunStepRow
            key={id}
            name={name}
            isAgent={stepKind(type).card.kind === 'aiNode'}
            {...results.get(id)!}
            isLast={place === nodes.length - 1}
          />
        ))}
      </ul>
    </div>
  )
}
