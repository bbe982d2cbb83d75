import { useEffect } from 'react'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { onLoadAgain, shownWorkspaceId } from '@/workspace/lists/load-target'

const KEYS_OF_LISTS = [
  queryKeys.projects.all,
  queryKeys.discuss.topics,
  queryKeys.discuss.dms,
  queryKeys.jams.active,
]

/** Reads the cached lists again when events that change them may have been missed. */
export function useMissedChanges(): void {
  useEffect(
    () =>
      onLoadAgain(() => {
        for (const keyOf of KEYS_OF_LISTS)
          void queryClient.invalidateQueries({ queryKey: keyOf(shownWorkspaceId()), exact: true })
      }),
    [],
  )
}
