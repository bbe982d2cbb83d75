import { useEffect } from 'react'
import { isPolicyAwaitingApproval, toolCallPoliciesOf } from '@/chat/engine/message/policy'
import { messagesApi } from '@/core/endpoints/messages'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { onLoadAgain, shownWorkspaceId } from '@/workspace/lists/load-target'
import { reviewPendingApprovals } from '@/workspace/lists/thread-marks'

const KEYS_OF_LISTS = [
  queryKeys.projects.all,
  queryKeys.discuss.topics,
  queryKeys.discuss.dms,
  queryKeys.jams.active,
]

const waitsForApproval = async (threadId: string): Promise<boolean> =>
  toolCallPoliciesOf(await messagesApi.listThreadToolCalls(threadId)).some(isPolicyAwaitingApproval)

/** Reads the cached lists, and what waits for the user, again when events that change them may have been missed. */
export function useMissedChanges(): void {
  useEffect(
    () =>
      onLoadAgain(() => {
        for (const keyOf of KEYS_OF_LISTS)
          void queryClient.invalidateQueries({ queryKey: keyOf(shownWorkspaceId()), exact: true })
        void reviewPendingApprovals(waitsForApproval)
      }),
    [],
  )
}
