/*
 * Loads the run that the address names under run, and makes it the last run in the builder store
 * once that store holds the same flow.
 */
import { useEffect } from 'react'
import { useSearchParams } from 'react-router'
import { flowApi } from '@/core/endpoints/flows'
import { useAsyncValue } from '@/core/use-async-value'
import { useFlowBuilderStore } from '../builder/flow-store'

/**
 * Without a run in the address nothing is requested.
 */
const readRun = async (address: string) => {
  const [flowId, runId] = JSON.parse(address) as [string, string | null]
  return runId ? flowApi.getRun(flowId, runId) : null
}

/** Shows the run that the page's address names, once its flow is there. */
export function useLinkedRun(flowId: string): void {
  const [search] = useSearchParams()
  const isOpen = useFlowBuilderStore((state) => state.flowId === flowId)
  // Flow and run travel as one string, so an unchanged pair such as ["f","r"] compares equal at
  // each render, where a new array would not.
  const { value: run } = useAsyncValue(JSON.stringify([flowId, search.get('run')]), readRun)
  useEffect(() => {
    if (isOpen && run) useFlowBuilderStore.getState().setLastRunResult(run)
  }, [isOpen, run])
}
