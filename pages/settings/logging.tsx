import { Download, RefreshCw } from 'lucide-react'
import { formatDateTime } from '@/core/time-text'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { AuditLogList } from './audit/audit-log-list'
import { useAuditLog, useAuditPipeline } from './audit/use-audit-log'

const TAG = '[Logging]'

/** The activity log on a page of its own, leafed through. */
export function Logging() {
  const log = useAuditLog({ grows: false, name: 'logs', tag: TAG })
  const pipeline = useAuditPipeline(TAG)
  const { page, pageCount, total } = log
  const refresh = () => {
    pipeline.check()
    log.load(page)
  }
  return (
    <div className={pagePaddingClass}>
      <div className={pageContentClass}>
        <PageHeader
          title="Activity"
          description={
            <>
              Real-time stream of workspace events — logins, project changes, agent runs, tool calls, and
              errors.{' '}
              <span className="text-faint-foreground">
                For a filtered view of admin actions, see <b>Settings → Audit logs</b>.
              </span>
            </>
          }
          actions={
            <>
              {log.readAt > 0 && (
                <span className="text-sm text-muted-foreground tabular-nums">
                  Last refreshed {formatDateTime(log.readAt)}
                </span>
              )}
              <Button icon={<RefreshCw />} busy={log.isLoading} onClick={refresh}>
                Refresh
              </Button>
              <Button icon={<Download />} busy={log.exporting} onClick={() => log.exportCsv()}>
                Export CSV
              </Button>
            </>
          }
        />
        <AuditLogList
          log={log}
          pipeline={pipeline}
          emptyText={
            pipeline.status?.healthy === false
              ? 'Resolve the pipeline issue above before activity will appear here.'
              : 'Take an action in this workspace and it will appear here.'
          }
        />
        {total > 0 && (
          <footer className="flex items-center justify-end gap-2 text-sm text-muted-foreground tabular-nums">
            <p className="mr-auto">
              {total.toLocaleString()} {total === 1 ? 'event' : 'events'} total · page {page + 1} of{' '}
              {pageCount}
            </p>
            <Button disabled={page === 0 || log.isLoading} onClick={() => log.load(page - 1)}>
              Previous
            </Button>
            <Button disabled={page + 1 >= pageCount || log.isLoading} onClick={() => log.load(page + 1)}>
              Next
            </Button>
          </footer>
        )}
      </div>
    </div>
  )
}
