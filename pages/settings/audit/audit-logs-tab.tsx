/*
 * Shows the workspace's activity log as a tab of the settings, with its state held by one
 * useAuditLog call. The header buttons, the list and the status line read from that one object, so
 * they speak of the same read. SettingsHeaderActions moves the buttons into the page's header
 * through a portal, and draws none while the header has no slot for them.
 */
import { Download, RefreshCw } from 'lucide-react'
import { formatDateTime } from '@/core/time-text'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { AuditLogList } from './audit-log-list'
import { PipelineCheck } from './audit-pipeline-banner'
import { SettingsHeaderActions } from '../header-actions'
import { useAuditLog } from './use-audit-log'

/** The activity log as one list that grows. */
export function AuditLogsTab() {
  // The name also keys the kept filters and ends messages such as "Failed to load audit logs".
  const log = useAuditLog({ name: 'audit logs', tag: '[AuditLogsTab]' })
  // While a known status is checked again neither the spinner nor the badge shows: PipelineCheck
  // wants no status, the badge no running check.
  const { status, isChecking } = log.pipeline
  return (
    <div className="flex flex-col gap-3">
      <SettingsHeaderActions>
        <Button icon={<RefreshCw />} busy={log.isReading} onClick={log.refresh}>
          Refresh
        </Button>
        <Button icon={<Download />} busy={log.exporting} onClick={() => log.exportCsv()}>
          Export
        </Button>
      </SettingsHeaderActions>
      <AuditLogList log={log} emptyText="No events to show.">
        <p className="flex min-h-5 flex-wrap justify-between gap-x-3 text-sm text-muted-foreground tabular-nums">
          <span>
            {log.readAt > 0 &&
              `${log.total.toLocaleString()} ${log.total === 1 ? 'event' : 'events'} · Updated ${formatDateTime(log.readAt)}`}
          </span>
          <PipelineCheck {...log.pipeline} />
          {status && !isChecking && (
            <span className={cn('whitespace-nowrap', !status.healthy && 'text-danger')}>
              <span
                aria-hidden
                className={cn(
                  'mx-1.5 inline-block size-1.5 rounded-full align-middle',
                  status.healthy ? 'bg-success' : 'bg-danger',
                )}
              />
              {status.healthy ? 'Healthy' : 'Unhealthy'}
            </span>
          )}
        </p>
      </AuditLogList>
    </div>
  )
}
