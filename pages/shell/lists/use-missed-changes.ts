import { useEffect } from 'react'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useLoadTarget } from './load-target'

const KEYS_OF_LISTS = [queryKeys.projects.all, queryKeys.discuss.topics, queryKeys.discuss.dms]

/** Reads the cached lists again after a lost connection, as events that change them may have been missed. */
export function useMissedChanges(): void {
  const target = useLoadTarget()
  useEffect(() => {
    if (!target?.lostConnections) return
    for (const keyOf of KEYS_OF_LISTS)
      void queryClient.invalidateQueries({ queryKey: keyOf(target.companyId), exact: true })
  }, [target])
}
