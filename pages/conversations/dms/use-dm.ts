/*
 * Gives one direct message and keeps its name in step with renames made elsewhere in the window.
 * `tellDmRenamed` sends an event, and each mounted `useDm` with that id patches its cached record.
 */
import { useEffect } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { dmsApi } from '@/core/endpoints/dms'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { DmConversation } from '@/core/records'
import { conversationErrorReason } from '@/chat/place/message-links'
import { useRetryWhenConnected } from '../parts/follow-others'

interface DmNames {
  title?: string | null | undefined
  display_name?: string | null | undefined
}

/** Every part of the application that shows the name listens for this, the page of the conversation too. */
const RENAMED = 'dm:renamed'

/**
 * Listeners have run by the time this returns. The event can't be cancelled, so the result is
 * true.
 */
export const tellDmRenamed = (dmId: string, names: DmNames): boolean =>
  window.dispatchEvent(new CustomEvent(RENAMED, { detail: { thread_id: dmId, ...names } }))

/** The conversation as the sidebar lists it shows at once; it is read anew all the same. */
export function useDm(dmId: string) {
  const query = useWorkspaceQuery<DmConversation>({
    queryKey: (company) => queryKeys.discuss.dm(company, dmId),
    queryFn: () => dmsApi.get(dmId),
    retry: false,
  })
  const { companyId, queryKey, data, error, isLoading, refetch } = query
  useRetryWhenConnected(query)
  const listed = queryClient.getQueryData(queryKeys.discuss.dms(companyId))?.find(({ id }) => id === dmId)

  const rename = ({ title, display_name }: DmNames) => {
    // A title of " Team " without a display name sets both to "Team". A display name alone leaves
    // the title as it is, and two blank names change nothing.
    const newTitle = title?.trim()
    const displayName = display_name?.trim() || newTitle
    if (displayName)
      queryClient.patch(queryKey, (dm) => ({
        ...dm,
        display_name: displayName,
        ...(newTitle && { title: newTitle }),
      }))
  }
  // Without a dependency list it subscribes anew after each render, so `listen` uses the current
  // `dmId` and `rename`.
  useEffect(() => {
    const listen = (event: Event) => {
      const { detail } = event as CustomEvent<(DmNames & { thread_id?: string }) | null>
      if (detail?.thread_id === dmId) rename(detail)
    }
    window.addEventListener(RENAMED, listen)
    return () => window.removeEventListener(RENAMED, listen)
  })
  // A loaded record comes first. The listed one stands in only while the error has no known
  // reason.
  return {
    dm: data ?? (conversationErrorReason(error) ? null : (listed ?? null)),
    error,
    isLoading,
    rename,
    refetch,
  }
}
