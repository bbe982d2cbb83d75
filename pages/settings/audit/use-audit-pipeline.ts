/*
 * Asks the service whether events reach the log, and turns a failed check into an answer of its
 * own: an unhealthy status with the reason. Views thus have one shape to draw, whether the service
 * reported a problem or couldn't be asked.
 */
import { useState } from 'react'
import { isAbortError } from '@/core/api/errors'
import { useTimeout } from '@/core/clock'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type AuditPipelineStatus, auditLogsApi } from '@/core/endpoints/usage-logs'
import { messageOf } from '@/core/message-of'
import { queryKeys } from '@/core/query/query-keys'

/** The log can be read without knowing it. */
const LONGEST_WAIT_MS = 5000

const asText = (thrown: unknown) => messageOf(thrown, 'Could not reach backend to check audit log pipeline.')

/** Whether what happens reaches the log. */
export function useAuditPipeline(tag: string) {
  const { data, isFetching, refetch } = useWorkspaceQuery({
    queryKey: queryKeys.audit.pipeline,
    queryFn: async (): Promise<AuditPipelineStatus> => {
      try {
        return await auditLogsApi.status()
      } catch (error) {
        // An aborted request says nothing about the pipeline, and must not become an unhealthy
        // status.
        if (isAbortError(error)) throw error
        console.warn(`${tag} status check failed`, error)
        return { opensearch_configured: false, healthy: false, problem: asText(error) }
      }
    },
    staleTime: 0,
  })
  const [isLate, setIsLate] = useState(false)
  // After 5000 ms without a status isAwaited turns false, and useAuditLog shows its events
  // regardless.
  useTimeout(() => setIsLate(true), LONGEST_WAIT_MS, !data)
  return { status: data, isAwaited: !data && !isLate, isChecking: isFetching, check: () => void refetch() }
}
