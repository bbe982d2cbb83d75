/** Short-lived credentials of the backend for the repository behind a project. */
import { type BackendAccess, failedCall, projectCall } from './backend'

export interface LocalCloneCredentials {
  authenticated_clone_url?: string
  clone_url?: string
  default_branch?: string
}

export async function fetchLocalCloneCredentials(
  apiBaseUrl: string,
  projectId: string,
  authToken: string,
  workspaceId: string,
): Promise<LocalCloneCredentials> {
  const response = await projectCall(
    { apiBaseUrl, projectId, authToken, workspaceId },
    'git/local-clone-credentials',
    { method: 'POST', accept: 'application/json' },
  )
  if (!response.ok) throw await failedCall('local-clone-credentials', response)
  const fields = Object.entries((await response.json()) ?? {})
  return Object.fromEntries(fields.filter(([, value]) => typeof value === 'string'))
}

export async function resolveIntegrationCloneUrl({
  apiBaseUrl,
  workspaceId,
  projectId,
  authToken,
}: BackendAccess): Promise<string> {
  const credentials = await fetchLocalCloneCredentials(apiBaseUrl, projectId, authToken, workspaceId)
  const url = credentials.authenticated_clone_url?.trim()
  if (!url)
    throw new Error('Missing GitHub integration credentials for push. Check the project git integration.')
  return url
}
