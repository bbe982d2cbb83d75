import { useEffect } from 'react'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { reopenFlow, sharedFlow, useFlowBuilderStore } from './flow-store'
import { editedFlow } from './shared-flow'

interface OpenedFlow {
  flow: FlowRecord
  /** Whether nothing was saved here since the backend was asked. */
  isLatest: () => boolean
}

async function readFlow(flowId: string): Promise<OpenedFlow> {
  const isLatest = sharedFlow(flowId).reading()
  const flow = await flowApi.get(flowId)
  if (!flow) throw new Error('There is no such flow.')
  return { flow, isLatest }
}

function takeIn({ flow, isLatest }: OpenedFlow): void {
  const { flowId, readOnly, setFlow } = useFlowBuilderStore.getState()
  if (flowId !== flow.id) setFlow(flow)
  // What an agent makes of it shows when it is done.
  else if (!readOnly && isLatest()) {
    sharedFlow(flowId).takeIn(editedFlow(flow))
    if (sharedFlow(flowId).unsaved()?.failure !== undefined) void sharedFlow(flowId).flush()
  }
}

/** Takes a flow into the builder for as long as the page shows it. What is left unsaved goes out when it leaves. */
export function useOpenedFlow(flowId: string) {
  useEffect(() => void reopenFlow(flowId), [flowId])
  const { data, error, refetch } = useCachedQuery({
    queryKey: queryKeys.flows.opened(flowId),
    queryFn: () => readFlow(flowId),
    // Whoever comes back to the window, or to the network, sees what others have changed meanwhile.
    staleTime: 0,
  })
  useEffect(() => {
    if (data) takeIn(data)
  }, [data])

  useEffect(
    () => () => {
      const { closePicker, reset } = useFlowBuilderStore.getState()
      void sharedFlow(flowId).flush()
      // It would put a step of the next flow behind one of this.
      closePicker()
      reset()
      queryClient.removeQueries({ queryKey: queryKeys.flows.opened(flowId) })
    },
    [flowId],
  )

  const isShown = useFlowBuilderStore((state) => state.flowId === flowId)
  return { flow: data?.flow, isShown, failure: isShown ? null : error, retry: () => void refetch() }
}
