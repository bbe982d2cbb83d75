import type { ReactNode } from 'react'
import { deepEqual } from '@/core/deep-equal'
import { SettingsCard } from '@/ui/settings-rows'
import { Spinner } from '@/ui/spinner'
import { FailureNote } from '@/ui/states'
import { AuditFilterBar, EMPTY_AUDIT_FILTERS } from './audit-filter-bar'
import { AuditLogHeader, AuditLogRow } from './audit-log-row'
import { AuditPipelineBanner } from './audit-pipeline-banner'
import type { AuditLog, useAuditPipeline } from './use-audit-log'
import { useThingNames } from './use-thing-names'

interface AuditLogListProps {
  log: AuditLog
  pipeline: ReturnType<typeof useAuditPipeline>
  emptyText: string
  /** Stands between the filters and the events. */
  children?: ReactNode
}

/** The filters, the state of the log and its events, as both views show them. */
export function AuditLogList({ log, pipeline, emptyText, children }: AuditLogListProps) {
  const names = useThingNames()
  const isSearch = !deepEqual(log.filters, EMPTY_AUDIT_FILTERS)
  return (
    <>
      <AuditFilterBar
        value={log.filters}
        onChange={log.setFilters}
        onApply={() => log.load(0)}
        onClear={() => log.setFilters(undefined)}
        eventTypeOptions={log.eventTypeOptions}
      />
      {children}
      {/* A log that can't be read isn't empty. */}
      <AuditPipelineBanner
        status={pipeline.status}
        loading={pipeline.isChecking}
        hasResults={isSearch || log.isLoading || log.rows.length > 0 || Boolean(log.error)}
        onRepairComplete={() => {
          pipeline.check()
          log.load(0)
        }}
      />
      {log.error && <FailureNote>{log.error}</FailureNote>}
      <SettingsCard className="@container overflow-hidden">
        <AuditLogHeader />
        {log.rows.map((entry, place) => (
          <AuditLogRow
            key={`${entry['@timestamp'] ?? place}-${place}`}
            entry={entry}
            names={names}
            expanded={log.expanded.has(entry)}
            onToggle={log.toggle}
          />
        ))}
        {log.rows.length === 0 && !log.error && (
          <p className="flex items-center justify-center gap-2 px-4 py-10 text-muted-foreground">
            {log.isLoading ? (
              <>
                <Spinner /> Loading…
              </>
            ) : isSearch ? (
              'No events match these filters.'
            ) : (
              emptyText
            )}
          </p>
        )}
      </SettingsCard>
    </>
  )
}
