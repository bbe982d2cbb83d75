/*
 * Shows the error that the flow's record carries from its last trigger check, and nothing while
 * there is none. The record is read again every minute, so the note comes and goes without a
 * reload.
 */
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { flowApi } from '@/core/endpoints/flows'
import { queryKeys } from '@/core/query/query-keys'
import { FailureNote } from '@/ui/states'
import { useFlowBuilderStore } from '../builder/flow-store'

const MINUTE = 60_000

/** Says why the last look for news started nothing. */
export function TriggerPollError() {
  // Without a flow the id is empty, which keeps the query turned off.
  const flowId = useFlowBuilderStore((state) => state.flowId) ?? ''
  const { data } = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.flows.detail(workspace, flowId),
    queryFn: () => flowApi.get(flowId),
    enabled: flowId !== '',
    refetchInterval: MINUTE,
  })
  if (!data?.trigger_poll_error) return null
  return <FailureNote className="text-sm">Last check started nothing: {data.trigger_poll_error}</FailureNote>
}
