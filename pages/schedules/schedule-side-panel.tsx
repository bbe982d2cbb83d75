/*
 * Shows one schedule in a side panel: its details and recent runs, or a single run once
 * `selectedRunId` is given. The panel holds no selection of its own. Picking a run or going back
 * calls into the artifact panel store, and the choice comes back as a prop. The schedule is read
 * in both cases, so its name can reach the tab title and its timing is at hand when the user goes
 * back. A picked run is looked up among the recent runs first and asked for singly when it isn't
 * there.
 */
import { ArrowUpRight, ChevronLeft } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Link } from 'react-router'
import {
  clearScheduleRunSelection,
  selectScheduleRun,
  setScheduleArtifactTitle,
} from '@/chat/place/artifact-panel'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { schedulesApi } from '@/core/endpoints/schedules'
import { ROUTES } from '@/core/paths'
import { queryKeys } from '@/core/query/query-keys'
import type { Schedule } from '@/core/records'
import { describeCron } from '@/core/schedule-timing'
import { buttonClass } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { useKeptFocus } from '@/ui/kept-focus'
import { Skeleton } from '@/ui/skeleton'
import { FailureNote, LoadingNote } from '@/ui/states'
import { formatScheduleTime, scheduleName } from './schedule-run'
import { ScheduleRunList, useScheduleRuns } from './schedule-run-list'
import { ScheduleRunTraceView, Section } from './schedule-run-trace-view'

interface ScheduleSidePanelProps {
  scheduleId: string
  selectedRunId?: string | undefined
}

/** A schedule and, once one is picked, a run of it. Its tab keeps which one. */
export function ScheduleSidePanel({ scheduleId, selectedRunId }: ScheduleSidePanelProps) {
  const { data: schedule, isError } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.schedules.detail(company, scheduleId),
    queryFn: () => schedulesApi.get(scheduleId),
    enabled: scheduleId !== '',
    staleTime: 30_000,
    // Its next run becomes its last one while the panel stands.
    refetchInterval: 60_000,
  })
  // Undefined until the schedule is loaded, so the effect below leaves the tab title alone
  // meanwhile. Once loaded it can't be empty, since `scheduleName` falls back to "Untitled
  // schedule".
  const name = schedule && scheduleName(schedule)
  useEffect(() => {
    if (name) setScheduleArtifactTitle(scheduleId, name)
  }, [scheduleId, name])

  const panel = useRef<HTMLElement>(null)
  // The section can take this focus because of its `tabIndex` of -1, which also keeps it out of
  // the tab order. `preventScroll` stops the page from jumping to it.
  const keptFocus = useKeptFocus(() => panel.current?.focus({ preventScroll: true }))

  // Worked out once for both the header and the details. It stays undefined while the schedule
  // loads, and both places then leave the line out.
  const timing = schedule && describeCron(schedule.cron_expression, schedule.timezone)
  return (
    <section
      {...keptFocus}
      ref={panel}
      tabIndex={-1}
      aria-label="Schedule"
      className="flex min-h-0 flex-1 flex-col outline-none"
    >
      <header className="flex min-h-12 items-center gap-2 border-b px-4 py-2">
        {selectedRunId && (
          <IconButton label="Back to schedule" onClick={() => clearScheduleRunSelection(scheduleId)}>
            <ChevronLeft />
          </IconButton>
        )}
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-semibold">{selectedRunId ? 'Schedule run' : name || 'Schedule'}</h2>
          {!selectedRunId && timing && <p className="truncate text-sm text-muted-foreground">{timing}</p>}
        </div>
        {!selectedRunId && (
          <Link to={ROUTES.SCHEDULES} className={buttonClass({ variant: 'ghost' })}>
            Schedules
            <ArrowUpRight />
          </Link>
        )}
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-4">
        {selectedRunId ? (
          <SelectedRun scheduleId={scheduleId} runId={selectedRunId} />
        ) : schedule ? (
          <ScheduleDetails schedule={schedule} timing={timing} />
        ) : isError ? (
          <FailureNote>Could not load schedule. It may have been deleted.</FailureNote>
        ) : (
          scheduleId &&
          ['w-2/5', 'w-3/5', 'w-1/2'].map((width) => <Skeleton key={width} className={`h-4 ${width}`} />)
        )}
      </div>
    </section>
  )
}

/**
 * Finds the run by id, whether or not it is recent enough to be in the list, and hands it to the
 * trace view.
 */
function SelectedRun({ scheduleId, runId }: { scheduleId: string; runId: string }) {
  const recent = useScheduleRuns(scheduleId)
  const listed = recent.data?.find(({ id }) => id === runId)
  // Waits until the list has settled. `isPending` also turns false when the list fails, so a
  // broken list still leads to this request, while a run found in the list costs no second one.
  const single = useWorkspaceQuery({
    queryKey: (company) => [...queryKeys.schedules.runs(company, scheduleId), runId],
    queryFn: () => schedulesApi.getRun(scheduleId, runId),
    enabled: !recent.isPending && !listed,
  })
  const run = listed ?? single.data
  // The key gives another run a fresh view, so nothing streamed or kept for the former one shows
  // up under it.
  if (run) return <ScheduleRunTraceView key={run.id} scheduleId={scheduleId} run={run} />
  // Comes after the check for a run, so a failed single read doesn't hide one that the list has.
  // While the list is pending the single query is off and has no error, which leaves the loading
  // note.
  if (single.isError) return <FailureNote>Could not load run.</FailureNote>
  return <LoadingNote>Loading run…</LoadingNote>
}

/**
 * Leaves out each line or section whose value is missing or empty, so a paused schedule without a
 * next run simply has no such line. Picking a run passes on its id alone; the panel then finds the
 * record again through `SelectedRun`.
 */
function ScheduleDetails({ schedule, timing }: { schedule: Schedule; timing: string | undefined }) {
  const { id, enabled, project_name, last_run_at, next_run_at, message, description } = schedule
  return (
    <>
      <div className="flex flex-col gap-1 text-muted-foreground">
        <p className="flex items-center gap-2 font-medium text-foreground">
          <span
            aria-hidden
            className={cn('size-2 rounded-full', enabled ? 'bg-success' : 'bg-faint-foreground')}
          />
          {enabled ? 'Active' : 'Paused'}
        </p>
        {project_name && <p>Project: {project_name}</p>}
        {timing && <p>{timing}</p>}
        {last_run_at && <p>Last run: {formatScheduleTime(last_run_at)}</p>}
        {next_run_at && <p>Next run: {formatScheduleTime(next_run_at)}</p>}
      </div>
      {message && (
        <Section title="Prompt">
          <p className="whitespace-pre-wrap">{message}</p>
        </Section>
      )}
      {description && (
        <Section title="Description">
          <p>{description}</p>
        </Section>
      )}
      <Section title="Recent runs">
        <ScheduleRunList scheduleId={id} onSelectRun={(run) => selectScheduleRun(id, run.id)} />
      </Section>
    </>
  )
}
