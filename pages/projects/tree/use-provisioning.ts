import { useState } from 'react'
import { useAsyncInterval } from '@/core/clock'
import { projectsApi } from '@/core/endpoints/projects'
import type { Project } from '@/core/records'
import { isProvisioningPending, type ProjectReadinessInput } from '@/core/project-readiness'

type Status = NonNullable<ProjectReadinessInput['provisioningStatus']> | undefined

const POLL_MS = 3_000

/** How far the backend is with cloning the repository; asked for while it works on it. */
export function useProvisioning(
  projectId: string,
  binding: Project['git_binding'],
  isGitProject: boolean,
  onReady: () => void,
) {
  const given: Status = binding?.provisioning_status
  const [known, setKnown] = useState({ given, status: given })
  if (known.given !== given) setKnown({ given, status: given })
  const { status } = known
  const setStatus = (next: Status) => setKnown({ given, status: next })

  const isPolling = isGitProject && isProvisioningPending(status)
  useAsyncInterval(
    async () => {
      const { git_binding } = await projectsApi.get(projectId)
      const next = git_binding?.provisioning_status
      setStatus(next)
      if (next === 'ready') onReady()
    },
    isPolling ? POLL_MS : null,
    { immediate: true },
  )
  return { status, setStatus }
}
