/** Short-lived credentials of the backend for the repository behind a project. */
import { type BackendAccess, failedCall, projectCall } from './backend'

/** Each field only where it says something. */
export interface LocalCloneCredentials {
  authenticated_clone_url?: string
  clone_url?: string
  default_branch?: string
}

/**
 * Each text field of the answer passes, also one that the type does not name.
 */
export async function fetchLocalCloneCredentials(access: BackendAccess): Promise<LocalCloneCredentials> {
  const options = { method: 'POST', accept: 'application/json' } as const
  const response = await projectCall(access, 'git/local-clone-credentials', options)
  // This comes before the JSON is read because `failedCall` reads the body as text, and a body can
  // be read only once.
  if (!response.ok) throw await failedCall('local-clone-credentials', response)
  const fields = Object.entries((await response.json()) ?? {})
  // What is not text becomes empty and is dropped with the blank ones: `{ clone_url: ' x ',
  // default_branch: null }` gives `{ clone_url: 'x' }`.
  const texts = fields.map(([name, value]) => [name, typeof value === 'string' ? value.trim() : ''])
  return Object.fromEntries(texts.filter(([, text]) => text))
}

export async function resolveIntegrationCloneUrl(access: BackendAccess): Promise<string> {
  const { authenticated_clone_url } = await fetchLocalCloneCredentials(access)
  // The plain `clone_url` is no substitute, so the call fails even when that one is there.
  if (!authenticated_clone_url)
    throw new Error('Missing GitHub integration credentials for push. Check the project git integration.')
  return authenticated_clone_url
}
