/*
 * Reads a project's tools profile through the query cache and offers the changes to it. Enabling
 * and always allowing patch the cached profile first and keep a reverse change in case of failure;
 * removing a computer app patches nothing and relies on the reload. All three are counted while
 * under way, and the last to settle has the profile outdated. They share one `error`, which is
 * cleared when a change begins.
 */
import { useRef, useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type ProjectTool, projectToolsApi, type ProjectToolsProfile } from '@/core/endpoints/project-tools'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import type { DataChange } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'

export const EMPTY_PROFILE: ProjectToolsProfile = {
  mode: 'auto',
  pool: [],
  integrations: [],
  mcp_servers: [],
  computer_apps: [],
}

type Change = DataChange<ProjectToolsProfile>

/**
 * An id may belong to either list, so both are searched. Entries with other ids are kept as the
 * same objects, and an unknown id changes none.
 */
const withEnabled =
  (id: string, enabled: boolean): Change =>
  (profile) => {
    const change = <Entry extends { id: string }>(entries: Entry[]) =>
      entries.map((entry) => (entry.id === id ? { ...entry, enabled } : entry))
    return {
      ...profile,
      integrations: change(profile.integrations),
      mcp_servers: change(profile.mcp_servers),
    }
  }

const withApproved =
  (toolIds: readonly string[], pre_approved: boolean): Change =>
  (profile) => ({
    ...profile,
    pool: profile.pool.map((tool) =>
      toolIds.includes(tool.integration_action_id) ? { ...tool, pre_approved } : tool,
    ),
  })

/** What agents may use in a project. A change shows at once, and is taken back when it is refused. */
export function useProjectTools(projectId: string) {
  const {
    data: profile,
    queryKey,
    ...query
  } = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.projects.toolsProfile(workspace, projectId),
    queryFn: () => projectToolsApi.getProfile(projectId),
  })
  const [error, setError] = useState<string | null>(null)

  const refetch = () => outdate(queryKey)
  // A ref, because overlapping changes must all see the current count, and counting needs no
  // render.
  const changesUnderWay = useRef(0)
  const begin = () => {
    changesUnderWay.current += 1
    setError(null)
  }
  /** What is read before the last change has arrived would show it as it was. */
  const settle = () => {
    changesUnderWay.current -= 1
    // Two overlapping changes bring the count from 2 to 1 to 0, and only the second one to settle
    // triggers the reload.
    return changesUnderWay.current === 0 ? refetch() : undefined
  }
  /** Answers what takes the change back, and leaves alone what else has changed by then. */
  const showAtOnce = async (change: Change, back: Change) => {
    begin()
    // Has to come before the patch: a read already on its way could otherwise overwrite it with
    // the earlier state.
    await queryClient.cancelQueries({ queryKey, exact: true })
    queryClient.patch(queryKey, change)
    return back
  }
  const takeBack = (back: Change | undefined, failure: string) => {
    if (back) queryClient.patch(queryKey, back)
    setError(failure)
  }

  const enabling = useCachedMutation({
    mutationFn: ({ id, enabled }: { id: string; enabled: boolean }) =>
      projectToolsApi.setIntegrationEnabled(projectId, id, enabled),
    onMutate: ({ id, enabled }) => showAtOnce(withEnabled(id, enabled), withEnabled(id, !enabled)),
    onError: (_error, _change, back) => takeBack(back, 'Failed to update integration enable — reverted.'),
    onSettled: settle,
  })
  const allowing = useCachedMutation({
    mutationFn: ({ toolIds, always }: { toolIds: readonly string[]; always: boolean }) => {
      const { addAllowAlways, revokeAllowAlways } = projectToolsApi
      const call = always ? addAllowAlways : revokeAllowAlways
      // One call for each tool. The first failure rejects the whole, even if other calls got
      // through; the reload after settling then shows what really holds.
      return Promise.all(toolIds.map((id) => call(projectId, id)))
    },
    onMutate: ({ toolIds, always }) => {
      const isChanged = (tool: ProjectTool) => tool.pre_approved !== always
      const changed = profile?.pool.filter(isChanged).map((tool) => tool.integration_action_id) ?? []
      // Only tools whose approval really changes are taken back. If t1 is allowed already and t2
      // isn't, allowing both leaves t2 alone in `back`, so a failure doesn't revoke t1. This must
      // be worked out before the patch is applied.
      const back = toolIds.filter((id) => changed.includes(id))
      return showAtOnce(withApproved(toolIds, always), withApproved(back, !always))
    },
    onError: (_error, _change, back) => takeBack(back, 'Failed to update Always allow — reverted.'),
    onSettled: settle,
  })
  const removing = useCachedMutation({
    mutationFn: (bundleId: string) => projectToolsApi.revokeComputerAppAllowAlways(projectId, bundleId),
    onMutate: begin,
    onError: () => setError('Failed to remove the app — try again.'),
    onSettled: settle,
  })

  return {
    profile,
    query,
    error,
    setError,
    setEnabled: (id: string, enabled: boolean) => enabling.mutate({ id, enabled }),
    setAlwaysAllowed: (toolIds: readonly string[], always: boolean) => allowing.mutate({ toolIds, always }),
    isChangingAllowed: allowing.isPending,
    removeComputerApp: (bundleId: string) => removing.mutate(bundleId),
    isRemovingComputerApp: removing.isPending,
  }
}

export type ProjectTools = ReturnType<typeof useProjectTools>
