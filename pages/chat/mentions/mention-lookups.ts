import { useEffect, useState } from 'react'
import { useOrgDirectory } from '@/core/data/shared-lists'
import { schedulesApi } from '@/core/endpoints/schedules'
import type { Schedule } from '@/core/records'
import { useIntegrationConnections } from '@/integrations/use-integration-connections'

const NO_SCHEDULES: readonly Schedule[] = []
let schedules: readonly Schedule[] | null = null
let loading: Promise<readonly Schedule[]> | null = null

/** Once for the life of the page, and again after a failure. */
function loadSchedules(): Promise<readonly Schedule[]> {
  loading ??= schedulesApi.list().then(
    (list) => {
      schedules = list ?? NO_SCHEDULES
      return schedules
    },
    () => {
      loading = null
      return NO_SCHEDULES
    },
  )
  return loading
}

/** What names the mentions in a text that stands outside its conversation. */
export function useMentionDisplayLookups() {
  const { users } = useOrgDirectory()
  const { connections } = useIntegrationConnections()
  const [known, setKnown] = useState(schedules ?? NO_SCHEDULES)
  useEffect(() => {
    let isShown = true
    void loadSchedules().then((list) => {
      if (isShown) setKnown(list)
    })
    return () => {
      isShown = false
    }
  }, [])
  return { users, connections, schedules: known }
}
