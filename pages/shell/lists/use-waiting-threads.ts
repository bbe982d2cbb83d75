import { useEffect } from 'react'
import { isPolicyAwaitingApproval, toolCallPoliciesOf } from '@/chat/engine/message/policy'
import { messagesApi } from '@/core/endpoints/messages'
import { sortThreadsByActivity } from '@/core/threads'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { activeThreads } from '@/workspace/lists/project-threads'
import { isPendingApproval, reviewPendingApprovals } from '@/workspace/lists/thread-marks'

/** Each is a request of its own. An agent that waits has spoken last, and rarely long ago. */
const MOST_ASKED = 15

const waitsForApproval = async (threadId: string): Promise<boolean> =>
  toolCallPoliciesOf(await messagesApi.listThreadToolCalls(threadId)).some(isPolicyAwaitingApproval)

/** The latest, and those that are marked. A mark may also be of another workspace, which can't be asked here. */
const threadsToAsk = (): string[] =>
  sortThreadsByActivity(Object.values(activeThreads.store.all()).flat())
    .filter((thread) => thread.last_message_at)
    .map(({ id }) => id)
    .filter((id, place) => place < MOST_ASKED || isPendingApproval(id))

/**
 * Events tell only pages that are open which threads begin to wait for somebody, and which wait no more. So it is asked
 * each time that the threads have been loaded.
 */
export function useWaitingThreads(areThreadsLoaded: boolean): void {
  useEffect(() => {
    if (!areThreadsLoaded) return undefined
    let isOver = false
    const companyId = shownWorkspaceId()
    const isWanted = () => !isOver && shownWorkspaceId() === companyId
    void reviewPendingApprovals(threadsToAsk(), waitsForApproval, isWanted)
    return () => {
      isOver = true
    }
  }, [areThreadsLoaded])
}
