import { useAsyncInterval } from '@/core/clock'
import { projectsApi } from '@/core/endpoints/projects'
import { isProvisioningPending } from '@/core/project-readiness'
import { putEntry } from '@/core/query/list-changes'
import type { Project } from '@/core/records'
import { changeProjects } from '@/workspace/lists/cached-lists'

const POLL_MS = 3_000

/** Asks for the project while the backend is cloning its repository. */
export function useProvisioning({ id, file_system_type, git_binding }: Project): void {
  const isPending = file_system_type === 'git' && isProvisioningPending(git_binding?.provisioning_status)
  const look = async () => {
    const project = await projectsApi.get(id)
    // Everybody reads from the list how far a project is.
    if (!isProvisioningPending(project.git_binding?.provisioning_status)) changeProjects(putEntry(project))
  }
  useAsyncInterval(look, isPending ? POLL_MS : null, { immediate: true })
}
