/** Whether a project can be worked in. A git project can't before the backend has cloned its repository. */

type ProvisioningStatus = string | null | undefined

export const isProvisioned = (status: ProvisioningStatus): boolean =>
  status !== 'pending' && status !== 'failed'

export const isProjectReady = ({
  isGitProject,
  provisioningStatus,
}: {
  isGitProject: boolean
  provisioningStatus?: ProvisioningStatus
}): boolean => !isGitProject || isProvisioned(provisioningStatus)
