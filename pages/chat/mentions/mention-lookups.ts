import { useMemo } from 'react'
import { useOrgDirectory, useSchedules } from '@/core/data/shared-lists'
import { useIntegrationConnections } from '@/integrations/use-integration-connections'

/** What names the mentions in a text that stands outside its conversation. */
export function useMentionDisplayLookups() {
  const { users } = useOrgDirectory()
  const { connections } = useIntegrationConnections()
  const { schedules } = useSchedules()
  return useMemo(() => ({ users, connections, schedules }), [users, connections, schedules])
}
