/*
 * Shows the activity log as a page of its own, 50 events at a time. useAuditLog reads the events
 * and cuts out the current page; the header refreshes and exports, and the footer asks for other
 * pages through turnTo. A page further down is reached by reading on from what is there, so the
 * log is asked only for what is missing.
 */
import { Download, RefreshCw } from 'lucide-react'
import { formatDateTime } from '@/core/time-text'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { AuditLogList } from './audit/audit-log-list'
import { PipelineCheck } from './audit/audit-pipeline-banner'
import { useAuditLog } from './audit/use-audit-log'

/** The activity log on a page of its own, leafed through. */
export function Logging() {
  // Under a name other than the settings tab's, this page keeps filters of its own.
  const log = useAuditLog({ isPaged: true, name: 'logs', tag: '[Logging]' })
  // False while a user is searched: the matches then stand in one list, and the footer goes.
  // Otherwise 120 events make 3 pages, and turnTo(2) asks for 150 rows, of which the last page
  // shows the 20 that exist.
  const { pages, total } = log
  // Both page buttons wait while the log is being read, as the page shown can't go past the events
  // read so far. The empty text blames the pipeline only where healthy is false, not while the
  // status is still unknown.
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
              <span className="min-w-62 text-right text-sm text-muted-foreground tabular-nums">
                {log.readAt > 0 ? (
                  `Last refreshed ${formatDateTime(log.readAt)}`
                ) : (
                  <PipelineCheck {...log.pipeline} />
                )}
              </span>
              <Button icon={<RefreshCw />} busy={log.isReading} onClick={log.refresh}>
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
          emptyText={
            log.pipeline.status?.healthy === false
              ? 'Resolve the pipeline issue above before activity will appear here.'
              : 'Take an action in this workspace and it will appear here.'
          }
        />
        {pages && total > 0 && (
          <footer className="flex items-center justify-end gap-2 text-sm text-muted-foreground tabular-nums">
            <p className="mr-auto">
              {total.toLocaleString()} {total === 1 ? 'event' : 'events'} total · page {pages.page + 1} of{' '}
              {pages.count}
            </p>
            <Button disabled={pages.page === 0 || log.isReading} onClick={() => pages.turnTo(pages.page - 1)}>
              Previous
            </Button>
            <Button
              disabled={pages.page + 1 >= pages.count || log.isReading}
              onClick={() => pages.turnTo(pages.page + 1)}
            >
              Next
            </Button>
          </footer>
        )}
      </div>
    </div>
  )
}
