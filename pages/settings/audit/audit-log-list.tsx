/*
 * Puts the filter bar, the pipeline banner and the rows around one log object that the caller
 * passes in. That object holds the filters, the open rows and how far the log has been read, and
 * what the user does goes back through its functions. The component itself works out which words
 * fit: whether a search is on, and whether the log has been read to its end.
 */
import type { ReactNode } from 'react'
import { deepEqual } from '@/core/deep-equal'
import { Button } from '@/ui/button'
import { LoadedList } from '@/ui/loaded-list'
import { SettingsCard } from '@/ui/settings-rows'
import { FailureNote } from '@/ui/states'
import { AuditFilterBar, EMPTY_AUDIT_FILTERS } from './audit-filter-bar'
import { AuditLogHeader, AuditLogRow } from './audit-log-row'
import { AuditPipelineBanner } from './audit-pipeline-banner'
import type { AuditLog } from './use-audit-log'
import { useThingNames } from './use-thing-names'

interface AuditLogListProps {
  log: AuditLog
  emptyText: string
  /** Stands between the filters and the events. */
  children?: ReactNode
}

/** The filters, the state of the log and its events, as both views show them. */
export function AuditLogList({ log, emptyText, children }: AuditLogListProps) {
  const names = useThingNames()
  const { query, rows, depth, total } = log
  // Compared by content, since the filter bar makes a new object with each change.
  const isSearch = !deepEqual(log.filters, EMPTY_AUDIT_FILTERS)
  // Depth counts the events looked through, not the rows that match. An empty log, 0 of 0, is
  // through as well.
  const isThrough = depth >= total
  const lookedAt = `the latest ${depth.toLocaleString()} of ${total.toLocaleString()} events`
  // Holds only once the log is through. Before that, finding nothing proves little, so the text
  // names the range instead: 'None of the latest 1,000 of 1,200 events matches these filters.'
  const none = isSearch ? 'No events match these filters.' : emptyText
  // The button for more is left out where the log is shown in pages, and once nothing is left to
  // read. It stays when no row matches, as a match may lie further down.
  return (
    <>
      <AuditFilterBar
        value={log.filters}
        onChange={log.setFilters}
        onApply={log.search}
        onClear={() => log.setFilters(undefined)}
      />
      {children}
      {/* A log that can't be read isn't empty. */}
      <AuditPipelineBanner
        status={log.pipeline.status}
        hasResults={isSearch || query.status !== 'success' || rows.length > 0}
        onRepairComplete={log.refresh}
      />
      {log.error && <FailureNote>{log.error}</FailureNote>}
      <LoadedList
        query={query}
        name={log.name}
        failure={`Failed to load ${log.name}`}
        // What the pipeline has to say comes above, and would push the placeholder down.
        loading={log.pipeline.isAwaited ? null : undefined}
        items={rows}
        empty={
          <SettingsCard className="px-4 py-10 text-center text-muted-foreground">
            {isThrough ? none : `None of ${lookedAt} matches these filters.`}
          </SettingsCard>
        }
      >
        <SettingsCard className="@container overflow-hidden">
          <AuditLogHeader />
          {rows.map(({ key, entry }) => (
            <AuditLogRow
              key={key}
              id={key}
              entry={entry}
              names={names}
              expanded={log.expanded.has(key)}
              onToggle={log.toggle}
            />
          ))}
        </SettingsCard>
      </LoadedList>
      {!log.pages && !isThrough && (
        <div className="flex flex-col items-center gap-2">
          <Button busy={log.isReading} onClick={log.more}>
            Load more
          </Button>
          {rows.length > 0 && isSearch && (
            <p className="text-sm text-muted-foreground">Found among {lookedAt}.</p>
          )}
        </div>
      )}
    </>
  )
}
