import { useEffect } from 'react'
import { useSearchParams } from 'react-router'
import { flowApi } from '@/core/endpoints/flows'
import { useFlowBuilderStore } from '../builder/flow-store'

/** Shows the run that the page's address names, once its flow is there. */
export function useLinkedRun(flowId: string): void {
  const [search] = useSearchParams()
  const runId = search.get('run')
  const isOpen = useFlowBuilderStore((state) => state.flowId === flowId)
  useEffect(() => {
    if (!isOpen || !runId) return undefined
    let isCurrent = true
    flowApi.getRun(flowId, runId).then(
      (run) => {
        if (isCurrent) useFlowBuilderStore.getState().setLastRunResult(run)
      },
      (error: unknown) => console.warn('[flows] the linked run was not read', error),
    )
    return () => {
      isCurrent = false
    }
  }, [flowId, isOpen, runId])
}
