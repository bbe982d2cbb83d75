import { Download, RefreshCw } from 'lucide-react'
import { formatDateTime } from '@/core/time-text'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { AuditLogList } from './audit-log-list'
import { SettingsHeaderActions } from '../header-actions'
import { useAuditLog, useAuditPipeline } from './use-audit-log'

const TAG = '[AuditLogsTab]'

/** The activity log as one list that grows. */
export function AuditLogsTab() {
  const log = useAuditLog({ grows: true, name: 'audit logs', tag: TAG })
  const pipeline = useAuditPipeline(TAG)
  const { status, isChecking } = pipeline
  const refresh = () => {
    pipeline.check()
    log.load(0)
  }
  return (
    <div className="flex flex-col gap-3">
      <SettingsHeaderActions>
        <Button icon={<RefreshCw />} busy={log.isLoading} onClick={refresh}>
          Refresh
        </Button>
        <Button icon={<Download />} busy={log.exporting} onClick={() => log.exportCsv()}>
          Export
        </Button>
      </SettingsHeaderActions>
      <AuditLogList log={log} pipeline={pipeline} emptyText="No events to show.">
        <p className="text-sm text-muted-foreground tabular-nums">
          {log.total.toLocaleString()} {log.total === 1 ? 'event' : 'events'}
          {log.readAt > 0 && ` · Updated ${formatDateTime(log.readAt)}`}
          {status && !isChecking && (
            <>
              {' '}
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
            </>
          )}
        </p>
      </AuditLogList>
      {log.hasMore && (
        <Button className="self-center" busy={log.isLoading} onClick={() => log.load(log.page + 1)}>
          Load more
        </Button>
      )}
    </div>
  )
}
