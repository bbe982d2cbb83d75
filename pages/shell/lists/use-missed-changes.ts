import { useEffect } from 'react'
import { queryClient } from '@/core/query/query-cache'
import { onLoadAgain } from '@/workspace/lists/load-target'

/** Reads all that the page shows again when changes may have been missed. */
export function useMissedChanges(): void {
  useEffect(() => onLoadAgain(queryClient.ageQueries), [])
}
