import { isAbortError } from '@/core/api/errors'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { readProjectThreads } from '@/workspace/lists/thread-listings'

/** Lists a project's threads again after an action, which has succeeded whether or not this does. */
export async function refreshThreads(projectId: string, failure: string): Promise<void> {
  const companyId = shownWorkspaceId()
  try {
    await readProjectThreads(projectId, () => shownWorkspaceId() === companyId)
  } catch (error) {
    if (!isAbortError(error)) console.warn(failure, error)
  }
}
