/*
 * Turns the answer of the pipeline check into what a reader sees: a spinner during the first
 * check, an empty state for a healthy log without events, or an alert with the reason. The alert
 * offers a repair only where the text of the problem matches CAN_BE_REPAIRED, so a changed wording
 * on the service's side takes the button away. The status comes in as a prop and is not read again
 * here.
 */
import { Activity, TriangleAlert, Wrench } from 'lucide-react'
import { type AuditPipelineStatus, auditLogsApi } from '@/core/endpoints/usage-logs'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { EmptyState } from '@/ui/states'

/** How the service says that its index must be built anew. */
const CAN_BE_REPAIRED = /missing .keyword sub-fields/i

interface AuditPipelineBannerProps {
  status: AuditPipelineStatus | undefined
  hasResults: boolean
  /**
   * Called once a repair has succeeded. The alert stays until the owner passes a healthy status.
   */
  onRepairComplete: () => void
}

/** Stands in a line that is there anyway, so that nothing moves when the answer comes. */
export const PipelineCheck = ({ status, isChecking }: { status?: unknown; isChecking: boolean }) =>
  !status &&
  isChecking && (
    <span className="inline-flex items-center gap-2 text-sm text-muted-foreground">
      <Spinner /> Checking pipeline…
    </span>
  )

/** Says when events are being lost, and mends what can be mended from here. */
export function AuditPipelineBanner({ status, hasResults, onRepairComplete }: AuditPipelineBannerProps) {
  const repair = useCachedMutation({
    mutationFn: auditLogsApi.repair,
    onSuccess: onRepairComplete,
    unexplained: 'Failed to repair audit log index.',
  })

  // No answer yet is not a fault: the alert must wait for one.
  if (!status) return null
  // With results this yields false, which React draws as nothing.
  if (status.healthy)
    return (
      !hasResults && (
        <div className="flex rounded-lg border">
          <EmptyState
            icon={<Activity />}
            title="No events yet"
            description="Workspace actions such as sign-ins, invites, and membership changes will appear here."
          />
        </div>
      )
    )

  // A failed repair is told below the problem, and the button stays for another try as long as the
  // problem reads the same.
  return (
    <div role="alert" className="flex items-start gap-3 rounded-lg border border-danger/30 bg-danger/5 p-4">
      <TriangleAlert className="mt-0.5 text-danger" />
      <div className="min-w-0 flex-1">
        <p className="font-semibold text-danger">Pipeline unhealthy</p>
        <p className="wrap-anywhere">
          {status.problem ?? 'OpenSearch is not reachable; events are being lost.'}
        </p>
        {repair.failure && <p className="mt-1 text-danger">Repair failed: {repair.failure}</p>}
      </div>
      {CAN_BE_REPAIRED.test(status.problem ?? '') && (
        <Button icon={<Wrench />} busy={repair.isPending} onClick={() => repair.mutate()}>
          {repair.isPending ? 'Repairing…' : 'Repair index'}
        </Button>
      )}
    </div>
  )
}
