import { authState } from '@/core/accounts/auth-state'

/** Names, under the prefix, what the page remembers for the present account in the present workspace. */
export const useWorkspaceKey = (prefix: string): string =>
  authState(
    ({ activeAccountSessionId, activeWorkspaceId }) =>
      `${prefix}:${activeAccountSessionId ?? 'none'}:${activeWorkspaceId ?? 'none'}`,
  )
