import { useEffect } from 'react'
import { flowApi } from '@/core/endpoints/flows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { flushFlow, useFlowBuilderStore } from './flow-store'

/** Takes a flow into the builder for as long as the page shows it. What is left unsaved goes out when it leaves. */
export function useOpenedFlow(flowId: string) {
  const { data: flow, isLoading } = useCachedQuery({
    queryKey: queryKeys.flows.opened(flowId),
    queryFn: async () => {
      await flushFlow(flowId)
      return flowApi.get(flowId)
    },
  })

  useEffect(() => {
    if (!flow) return
    const { flowId: shownId, readOnly, hasDraftChanges, setFlow } = useFlowBuilderStore.getState()
    // What somebody edits, or an agent, wins over the copy of the backend.
    if (shownId !== flow.id || !(readOnly || hasDraftChanges)) setFlow(flow)
  }, [flow])

  useEffect(
    () => () => {
      const { hasDraftChanges, saveFlow, reset } = useFlowBuilderStore.getState()
      if (hasDraftChanges) void saveFlow()
      reset()
      queryClient.removeQueries({ queryKey: queryKeys.flows.opened(flowId) })
    },
    [flowId],
  )

  const isShown = useFlowBuilderStore((state) => state.flowId === flowId)
  return { isLoading: isLoading || (flow !== undefined && !isShown) }
}
