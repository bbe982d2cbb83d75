import { useEffect } from 'react'
import { deepEqual } from '@/core/deep-equal'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { flushFlow, reopenFlow, useFlowBuilderStore } from './flow-store'
import { openGraph } from './stored-graph'

interface OpenedFlow {
  flow: FlowRecord
  /** Whether the builder still shows what it did when the backend was asked. The cache would copy the graph itself. */
  isUntouched: () => boolean
}

async function readFlow(flowId: string): Promise<OpenedFlow> {
  await flushFlow(flowId)
  const { graph: shown } = useFlowBuilderStore.getState()
  const flow = await flowApi.get(flowId)
  if (!flow) throw new Error('There is no such flow.')
  return { flow, isUntouched: () => useFlowBuilderStore.getState().graph === shown }
}

function takeIn({ flow, isUntouched }: OpenedFlow): void {
  const { flowId, displayName, graph, readOnly, hasDraftChanges, setFlow } = useFlowBuilderStore.getState()
  if (flowId === flow.id) {
    // What somebody edits, or an agent, wins over the copy of the backend, and so does what was saved since.
    if (readOnly || hasDraftChanges || !isUntouched()) return
    const { display_name: name, trigger } = flow.version ?? {}
    const isKnown = (name ?? displayName) === displayName && deepEqual(openGraph(trigger), graph)
    if (!isKnown) setFlow(flow)
  } else reopenFlow(flow)
}

/** Takes a flow into the builder for as long as the page shows it. What is left unsaved goes out when it leaves. */
export function useOpenedFlow(flowId: string) {
  const { data, isError, refetch } = useCachedQuery({
    queryKey: queryKeys.flows.opened(flowId),
    queryFn: () => readFlow(flowId),
    // Whoever comes back to the window, or to the network, must not edit what others have changed meanwhile.
    staleTime: 0,
  })
  useEffect(() => {
    if (data) takeIn(data)
  }, [data])

  useEffect(
    () => () => {
      const { hasDraftChanges, saveFlow, closePicker, reset } = useFlowBuilderStore.getState()
      if (hasDraftChanges) void saveFlow()
      // It would put a step of the next flow behind one of this.
      closePicker()
      reset()
      queryClient.removeQueries({ queryKey: queryKeys.flows.opened(flowId) })
    },
    [flowId],
  )

  const isShown = useFlowBuilderStore((state) => state.flowId === flowId)
  return { flow: data?.flow, isShown, hasFailed: isError && !isShown, retry: () => void refetch() }
}
