/** Calls to the backend about one project, in the name of the signed-in user. */
import { fetchWhileHeard } from '../fetch-while-heard'

/** Who calls, and about which project. */
export interface BackendAccess {
  apiBaseUrl: string
  workspaceId: string
  projectId: string
  authToken: string
}

const NEEDED = ['apiBaseUrl', 'workspaceId', 'projectId', 'authToken'] as const

/** What to answer when a part of it is missing; else none. */
export const accessFailure = (access: BackendAccess): string | null =>
  NEEDED.every((part) => access[part])
    ? null
    : 'workspaceId, projectId, authToken, and apiBaseUrl are required'

export function projectCall(
  { apiBaseUrl, projectId, authToken, workspaceId }: BackendAccess,
  path: string,
  { method = 'GET', accept }: { method?: 'GET' | 'POST'; accept?: string } = {},
): Promise<Response> {
  return fetchWhileHeard(`${apiBaseUrl}/api/projects/${encodeURIComponent(projectId)}/${path}`, {
    method,
    headers: {
      Authorization: `Bearer ${authToken}`,
      'X-Orvel-Company-Id': workspaceId,
      ...(accept && { Accept: accept }),
    },
  })
}

/** "files/meta failed: 401 Unauthorized — " and the beginning of what the backend says. */
export async function failedCall(what: string, response: Response): Promise<Error> {
  const body = await response.text().catch(() => '')
  const detail = body && ` — ${body.slice(0, 200)}`
  return new Error(`${what} failed: ${response.status} ${response.statusText}${detail}`)
}
