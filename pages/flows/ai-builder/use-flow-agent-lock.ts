import { useEffect, useRef } from 'react'
import { deepEqual } from '@/core/deep-equal'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { isRecord } from '@/core/json-record'
import { useLatest } from '@/core/use-latest'
import { sharedFlow, useFlowBuilderStore } from '../builder/flow-store'
import { editedFlow } from '../builder/shared-flow'
import { openGraph } from '../builder/stored-graph'

/** Whatever differs from what the builder shows is the agent's work, and one step of its history. */
function takeOver({ version }: FlowRecord): void {
  const { displayName, graph, selectedNodeId, applyAiResult } = useFlowBuilderStore.getState()
  const { trigger, display_name } = version ?? {}
  if (!isRecord(trigger)) return
  const isKnown = (display_name || displayName) === displayName && deepEqual(openGraph(trigger), graph)
  if (!isKnown)
    applyAiResult({ graph: trigger, displayName: display_name ?? null, selectNodeId: selectedNodeId })
}

const FAILURE = 'Could not load the agent’s changes. Reload the page to keep editing.'

/** Nobody edits the flow while the agent does. What it has made of the flow shows when it is done. */
export function useFlowAgentLock(
  flowId: string,
  isWorking: boolean,
  onFailure: (reason: string) => void,
): void {
  const wasWorking = useRef(false)
  const turn = useRef(0)
  const fail = useLatest(onFailure)
  useEffect(() => {
    if (wasWorking.current === isWorking) return
    wasWorking.current = isWorking
    turn.current += 1
    if (isWorking) {
      // What is picked in them would be lost.
      useFlowBuilderStore.setState({ readOnly: true, picker: null, triggerPickerOpen: false })
      return
    }
    const endedTurn = turn.current
    const isCurrent = () => turn.current === endedTurn && useFlowBuilderStore.getState().flowId === flowId
    flowApi.get(flowId).then(
      (flow) => {
        // If the agent has begun again, what it leaves in the end is what counts.
        if (!isCurrent()) return
        if (flow) {
          takeOver(flow)
          sharedFlow(flowId).begin(editedFlow(flow))
        }
        useFlowBuilderStore.setState({ readOnly: false })
      },
      () => isCurrent() && fail()(FAILURE),
    )
  }, [flowId, isWorking, fail])
}
