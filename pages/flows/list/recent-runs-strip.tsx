/*
 * Shows how a flow's last runs went as a strip of coloured bars beside the total, and opens a
 * popover with the newest few and a link to the rest. The runs are fetched only for a flow whose
 * record counts at least one. Bars, failure count and rows all come from the same cut of that
 * list, which must arrive newest first: the bars reverse it, and the rows read it from the top.
 */
import { Link } from 'react-router'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { flowApi, type FlowRecord, type FlowRun } from '@/core/endpoints/flows'
import { flowBuilderPath } from '@/core/paths'
import { queryKeys } from '@/core/query/query-keys'
import { cn } from '@/ui/cn'
import { Popover } from '@/ui/popover'
import { formatRunDuration, formatRunStart, runOutcome, runStatusKey } from '../runs/run-text'
import { StepRunStatusIcon } from '../runs/step-run-status-icon'

/**
 * Also the span over which failures are counted. The popover lists only half as many runs, so its
 * heading can speak of failures that have no row.
 */
const BARS = 10
const ROWS = 5
const REFETCH_MS = 120_000

/**
 * Keyed by what runStatusKey returns, not by the status in the record, which is written like
 * "FAILED".
 */
const BAR_COLORS = {
  failed: 'bg-danger',
  running: 'bg-primary motion-safe:animate-pulse',
  success: 'bg-success',
  ended: 'bg-border-control',
}

/** How the last runs went, the latest at the right end. */
export function RecentRunsStrip({ flow: { id, run_count } }: { flow: FlowRecord }) {
  // A missing count is taken as 0, which means no request and no popover.
  const count = run_count ?? 0
  const { data, error } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.flows.runs(company, id),
    queryFn: () => flowApi.listRuns(id),
    refetchInterval: REFETCH_MS,
    enabled: count > 0,
  })
  // Must stay below the query, since React needs the same hooks to run on each render.
  if (count === 0) return <span className="text-muted-foreground">No runs yet</span>
  const runs = (data ?? []).slice(0, BARS)
  // Without data there are as many bars as will be needed, 3 for a count of 3 and 10 for a count
  // of 250. They are grey while waiting and invisible after an error, but keep their width.
  const colors = data
    ? runs.toReversed().map(({ status }) => BAR_COLORS[runStatusKey(status)])
    : // They have their place before anybody knows how they went, so that the count never moves.
      Array.from({ length: Math.min(count, BARS) }, () => (error ? 'invisible' : 'bg-selected'))
  // Before the data arrives this is 0 of 0, so the popover leaves its sentence about failures out.
  const failed = runs.filter(({ status }) => status === 'FAILED').length
  return (
    <Popover
      label="Recent runs"
      className="w-80 p-1"
      trigger={
        <button
          type="button"
          aria-label={`Recent runs: ${count} total, ${failed} of the last ${runs.length} failed`}
          className="-mx-1.5 flex h-7 items-center gap-2 rounded-md px-1.5 text-muted-foreground hover:bg-hover data-[state=open]:bg-selected"
        >
          <span aria-hidden className="flex items-center gap-0.5">
            {colors.map((color, place) => (
              <span key={place} className={cn('h-4 w-1 rounded-full', color)} />
            ))}
          </span>
          <span className="tabular-nums">{count}</span>
        </button>
      }
    >
      <p className="flex justify-between px-2 py-1.5 text-sm">
        <span className="font-medium">Recent runs</span>
        {runs.length > 0 && (
          <span className={failed > 0 ? 'text-danger' : 'text-muted-foreground'}>
            {failed > 0 ? `${failed} of last ${runs.length} failed` : `None of last ${runs.length} failed`}
          </span>
        )}
      </p>
      {runs.slice(0, ROWS).map((run) => (
        <RecentRunRow key={run.id} flowId={id} run={run} />
      ))}
      <Link
        to={flowBuilderPath(id, {})}
        className="mt-1 block rounded-md border-t px-2 py-1.5 text-sm text-primary hover:bg-hover"
      >
        View all {count} runs
      </Link>
    </Popover>
  )
}

/** A finished one also says how long it took. */
const outcomeOf = (run: FlowRun): string =>
  run.status === 'FAILED'
    ? runOutcome(run)
    : [runOutcome(run), formatRunDuration(run)].filter(Boolean).join(' · ')

/**
 * In a narrow row only the outcome gives way and is cut off; the start time keeps its width.
 */
function RecentRunRow({ flowId, run }: { flowId: string; run: FlowRun }) {
  return (
    <Link
      to={flowBuilderPath(flowId, { runId: run.id })}
      className="flex min-h-7 items-center gap-2 rounded-md px-2 py-1 text-sm hover:bg-hover"
    >
      <StepRunStatusIcon status={runStatusKey(run.status)} />
      <span className="shrink-0">{formatRunStart(run)}</span>
      <span
        className={cn(
          'min-w-0 flex-1 truncate text-right text-xs',
          run.status === 'FAILED' ? 'text-danger' : 'text-muted-foreground',
        )}
      >
        {outcomeOf(run)}
      </span>
    </Link>
  )
}
