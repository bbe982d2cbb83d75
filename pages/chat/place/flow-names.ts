/** What flows are called: asked of the backend once for each, and again when one was changed. */
import { authState } from '@/core/accounts/auth-state'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { flowApi } from '@/core/endpoints/flows'
import { textValue } from '@/core/json-record'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'

type Text = string | null | undefined

async function readName(id: string): Promise<string> {
  try {
    return textValue((await flowApi.get(id))?.version?.display_name) ?? ''
  } catch {
    // A flow that can't be read has no name here; its id stands for it.
    return ''
  }
}

export function useFlowName(flowId: Text): string | undefined {
  const id = flowId?.trim() ?? ''
  const { data } = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.flows.name(workspace, id),
    queryFn: () => readName(id),
    enabled: id !== '',
    staleTime: Infinity,
  })
  return data || undefined
}

/** For who has heard the name by the way. */
export function rememberFlowName(flowId: Text, name: Text): void {
  const [id, newName] = [textValue(flowId), textValue(name)]
  const { activeWorkspaceId: workspace } = authState.getState()
  if (id && newName) queryClient.setQueryData(queryKeys.flows.name(workspace, id), newName)
}
