/*
 * Reads the latest runs of a schedule and lists them as buttons that hand the chosen run to the
 * owner. The reading is a hook of its own, so that the run panel can use the same data without a
 * list around it. Each row works out from the status whether it can be opened and what it says.
 */
import { ChevronRight } from 'lucide-react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { schedulesApi } from '@/core/endpoints/schedules'
import { lookUp } from '@/core/look-up'
import { queryKeys } from '@/core/query/query-keys'
import type { ScheduleRun } from '@/core/records'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { LoadedList } from '@/ui/loaded-list'
import { Skeleton } from '@/ui/skeleton'
import { Spinner } from '@/ui/spinner'
import { formatScheduleRunDuration, formatScheduleTime, truncateRunSummary } from './schedule-run'

/**
 * Also decides which runs can be opened: a status without an entry gets a neutral badge, no
 * chevron and a disabled button.
 */
const RUN_STATUS_BADGES = { completed: 'success', failed: 'danger', running: 'info' } as const

/**
 * A run older than these is not in the data, so whoever looks one up needs something to fall back
 * on.
 */
const RUNS_SHOWN = 20

/** The latest runs of a schedule. All who show them share one reading. */
export const useScheduleRuns = (scheduleId: string) =>
  useWorkspaceQuery({
    // The number of runs is not passed to the key, so every reader of this entry has to ask for
    // the same number.
    queryKey: (company) => queryKeys.schedules.runs(company, scheduleId),
    // Not called for an empty id. Otherwise it is repeated every 60 seconds, which brings in new
    // runs and the end of running ones.
    queryFn: () => schedulesApi.listRuns(scheduleId, RUNS_SHOWN),
    refetchInterval: 60_000,
    enabled: scheduleId !== '',
  })

interface ScheduleRunListProps {
  scheduleId: string
  onSelectRun: (run: ScheduleRun) => void
  selectedRunId?: string | undefined
}

export function ScheduleRunList({ scheduleId, onSelectRun, selectedRunId }: ScheduleRunListProps) {
  const query = useScheduleRuns(scheduleId)
  // Empty while loading too; `LoadedList` gets the query as well and can tell the two apart.
  const runs = query.data ?? []
  return (
    <LoadedList
      inline
      query={query}
      name="runs"
      items={runs}
      loading={<Skeleton className="h-8" />}
      empty="No runs yet."
    >
      <ul className="flex flex-col gap-px">
        {runs.map((run) => (
          <li key={run.id}>
            <ScheduleRunRow run={run} onView={onSelectRun} selected={run.id === selectedRunId} />
          </li>
        ))}
      </ul>
    </LoadedList>
  )
}

interface ScheduleRunRowProps {
  run: ScheduleRun
  onView: (run: ScheduleRun) => void
  selected?: boolean
}

function ScheduleRunRow({ run, onView, selected = false }: ScheduleRunRowProps) {
  const { status, started_at, completed_at } = run
  const isRunning = status === 'running'
  const tone = lookUp<'success' | 'danger' | 'info'>(RUN_STATUS_BADGES, status)
  // Blank texts are passed over: a result of "  " with the error "No access" gives "No access". A
  // running one says so, whatever it has stored.
  const summary = isRunning ? 'In progress' : run.result?.trim() || run.error_message?.trim() || ''
  return (
    <button
      type="button"
      disabled={!tone}
      aria-current={selected || undefined}
      onClick={() => onView(run)}
      className={cn(
        'flex min-h-8 w-full items-center gap-2 rounded-md px-2 py-1 text-left text-sm not-disabled:hover:bg-hover',
        selected && 'bg-selected',
      )}
    >
      <span className="shrink-0 text-muted-foreground">{formatScheduleTime(started_at)}</span>
      <Badge tone={tone ?? 'neutral'} icon={isRunning && <Spinner />}>
        <span className="inline-block first-letter:uppercase">{status}</span>
      </Badge>
      {!isRunning && completed_at && (
        <span className="hidden shrink-0 text-muted-foreground tabular-nums sm:inline">
          {formatScheduleRunDuration(started_at, completed_at)}
        </span>
      )}
      <span title={summary} className={cn('min-w-0 flex-1 truncate', status === 'failed' && 'text-danger')}>
        {truncateRunSummary(summary)}
      </span>
      {tone && <ChevronRight className="text-muted-foreground" />}
    </button>
  )
}
