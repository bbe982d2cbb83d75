import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { dmsApi } from '@/core/endpoints/dms'
import { topicsApi } from '@/core/endpoints/topics'
import { queryKeys } from '@/core/query/query-keys'
import type { Jam } from '@/core/records'

const readName = async (kind: Jam['anchor_type'], id: string) =>
  (kind === 'dm' ? (await dmsApi.get(id)).display_name : (await topicsApi.get(id)).title)?.trim() ?? ''

/** How the channel or direct message of a call is called; undefined until that is known. */
export function useAnchorName(kind: Jam['anchor_type'], id: string): string | undefined {
  const key = kind === 'dm' ? queryKeys.discuss.dm : queryKeys.discuss.topic
  const { data } = useWorkspaceQuery({
    queryKey: (companyId) => [...key(companyId, id), 'name'],
    queryFn: () => readName(kind, id),
  })
  return data
}

/** Stands for an empty name. */
export const unnamedAnchor = { dm: 'Conversation', topic: 'Channel' }
