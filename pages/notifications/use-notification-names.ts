import { useMemo } from 'react'
import { useOrgUsers } from '@/core/data/shared-lists'
import { useMentionDisplayLookups } from '@/chat/mentions/mention-lookups'
import type { Names } from './notification-texts'

/** The people of the workspace, for the names in notifications. */
export function useNotificationOrgUsers() {
  const { users, isSuccess, isError } = useOrgUsers()
  return { users, loaded: isSuccess || isError }
}

/** What names the people and the mentions in notifications. */
export function useNotificationNames(): Names {
  const { users, connections, schedules } = useMentionDisplayLookups()
  return useMemo(() => ({ users, connections, schedules }), [users, connections, schedules])
}
