import { shownWorkspaceId } from '../lists/load-target'
import { readProjectThreads } from '../lists/thread-listings'

/** Lists a project's threads again after an action, which has succeeded whether or not this does. */
export async function refreshThreads(projectId: string, action: string): Promise<void> {
  const companyId = shownWorkspaceId()
  try {
    await readProjectThreads(projectId, () => shownWorkspaceId() === companyId)
  } catch (error) {
    console.warn(`[Dashboard] Failed to refresh agents after ${action}:`, error)
  }
}
