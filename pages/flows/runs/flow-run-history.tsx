/*
 * Lists the runs of a flow by day, refetched every minute, with a filter for failed ones. The run
 * that is opened isn't local state: it is `lastRunResult` in the builder store, so choosing a row
 * changes what other readers of the store show. Data flows back as well, because a running run in
 * the store is replaced by its newer copy from each refetch, unless it is the one the page follows
 * itself.
 */
import { useEffect, useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { flowApi, type FlowRun } from '@/core/endpoints/flows'
import { queryKeys } from '@/core/query/query-keys'
import { formatTime, splitIntoDays } from '@/core/time-text'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { LoadedList } from '@/ui/loaded-list'
import { SettingsSegmentedTabs } from '@/ui/settings-rows'
import { useGrowingList } from '@/ui/use-growing-list'
import { useFlowBuilderStore } from '../builder/flow-store'
import { formatRunDuration, runOutcome, runStatusKey } from './run-text'
import { PanelHint, RunError, RunStepResultRow } from './step-rows'
import { StepRunStatusIcon } from './step-run-status-icon'

/**
 * Milliseconds, so one minute. It is also the longest that a run started elsewhere normally waits
 * for its status to move on here.
 */
const REFETCH_MS = 60_000

interface FlowRunHistoryProps {
  flowId: string
  /** The one that the page has started last, and that it follows by itself. */
  activeRunId: string | null
  /**
   * Takes no run: the button in an opened row starts the flow anew and doesn't say which run it
   * was pressed on.
   */
  onRunAgain: () => void
  runDisabled: boolean
}

/** The runs of the flow by day. The chosen one shows on the canvas too. */
export function FlowRunHistory({ flowId, activeRunId, onRunAgain, runDisabled }: FlowRunHistoryProps) {
  const query = useWorkspaceQuery({
    // The key includes the company, so the cached runs of one workspace aren't shown in another.
    queryKey: (company) => queryKeys.flows.runs(company, flowId),
    queryFn: () => flowApi.listRuns(flowId),
    refetchInterval: REFETCH_MS,
  })
  // Shared with the rest of the builder. It may hold a run that isn't in this list, in which case
  // no row is selected.
  const shown = useFlowBuilderStore((state) => state.lastRunResult)
  const show = useFlowBuilderStore((state) => state.setLastRunResult)
  const [filter, setFilter] = useState<'all' | 'failed'>('all')
  const runs = query.data ?? []
  // Taken from all loaded runs whatever the filter, because its length is the count on the Failed
  // tab.
  const failed = runs.filter(({ status }) => status === 'FAILED')
  // The surrounding `LoadedList` is given `runs`, not this. A filter without matches therefore
  // keeps the header, and with it the way back to All, above its own hint.
  const listed = filter === 'all' ? runs : failed
  // Only the first `drawn` runs are rendered, and scrolling raises that number. The cut comes
  // before the split into days, so the last day on screen may be incomplete until more is drawn.
  const { drawn, onScroll } = useGrowingList(listed.length)

  // Nobody else asks how a run goes on that was started elsewhere.
  const newer =
    shown?.status === 'RUNNING' && shown.id !== activeRunId
      ? query.data?.find((run) => run.id === shown.id)
      : undefined
  // Depends on the run object, so it acts when a refetch brings a different one. The last update
  // is the one that brings a finished status: after it `shown` no longer is `RUNNING`, `newer`
  // becomes undefined and the following stops.
  useEffect(() => {
    if (newer) show(newer)
  }, [newer, show])

  // A second click closes a run by storing null, except for the active run, which stays open. With
  // r3 active and r2 shown, clicking r2 clears it, while clicking r3 shows r3 however often it is
  // clicked.
  const select = (run: FlowRun) => show(run.id === shown?.id && run.id !== activeRunId ? null : run)
  return (
    <LoadedList
      query={query}
      name="runs"
      items={runs}
      loading={<PanelHint>Loading runs...</PanelHint>}
      empty={<PanelHint>No runs yet. Run the flow to see history here.</PanelHint>}
    >
      <div className="flex h-full flex-col">
        <header className="flex items-center justify-between gap-2 py-2 pr-3 pl-5">
          <h3 className="text-sm font-medium">Recent runs</h3>
          <SettingsSegmentedTabs
            label="Recent runs"
            value={filter}
            onChange={setFilter}
            options={[
              { value: 'all', label: 'All', count: runs.length },
              { value: 'failed', label: 'Failed', count: failed.length },
            ]}
          />
        </header>
        <div className="min-h-0 flex-1 overflow-y-auto px-3 pb-3" onScroll={onScroll}>
          {listed.length === 0 && <PanelHint>No failed runs.</PanelHint>}
          {splitIntoDays(listed.slice(0, drawn), (run) => run.started_at).map(({ day, items: runs }) => (
            <section key={runs[0]!.id}>
              <h4 className="px-2 pt-3 pb-1 text-xs font-medium text-muted-foreground">{day}</h4>
              <ul>
                {runs.map((run) => (
                  <RunHistoryRow
                    key={run.id}
                    run={run}
                    selected={run.id === shown?.id}
                    onSelect={() => select(run)}
                    onRunAgain={onRunAgain}
                    runDisabled={runDisabled}
                  />
                ))}
              </ul>
            </section>
          ))}
        </div>
      </div>
    </LoadedList>
  )
}

interface RunHistoryRowProps extends Pick<FlowRunHistoryProps, 'onRunAgain' | 'runDisabled'> {
  run: FlowRun
  selected: boolean
  onSelect: () => void
}

/**
 * Shows the time, duration and outcome of a run, and its error and step results once selected. The
 * parent decides about selection, so the row keeps no state.
 */
function RunHistoryRow({ run, selected, onSelect, onRunAgain, runDisabled }: RunHistoryRowProps) {
  // A run may have no output yet. The keys of the results below include their place, so two
  // results of the same node or step name stay apart.
  const steps = run.output ?? []
  return (
    <li className={cn('rounded-lg', selected && 'border bg-surface-raised')}>
      <button
        type="button"
        aria-expanded={selected}
        onClick={onSelect}
        className="flex w-full items-start gap-2 rounded-lg p-2 text-left text-sm hover:bg-hover"
      >
        <span className="flex h-5 items-center">
          <StepRunStatusIcon status={runStatusKey(run.status)} />
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex justify-between gap-2">
            <span className="font-medium tabular-nums">{formatTime(run.started_at)}</span>
            <span className="text-xs text-muted-foreground tabular-nums">{formatRunDuration(run)}</span>
          </span>
          <span
            className={cn(
              'block truncate text-xs',
              run.status === 'FAILED' ? 'text-danger' : 'text-muted-foreground',
            )}
          >
            {runOutcome(run)}
          </span>
        </span>
      </button>
      {selected && (
        <div className="flex flex-col gap-2 border-t p-2">
          {run.error && <RunError>{run.error}</RunError>}
          {steps.length === 0 && !run.error && (
            <p className="px-2 text-xs text-muted-foreground">No step results recorded.</p>
          )}
          <ul>
            {steps.map((result, place) => (
              <RunStepResultRow key={`${result.node_id ?? result.step_name} ${place}`} result={result} />
            ))}
          </ul>
          <footer className="flex items-center justify-between gap-2 pl-2 text-xs text-muted-foreground">
            Showing on canvas
            <Button size="sm" disabled={runDisabled} onClick={onRunAgain}>
              Run again
            </Button>
          </footer>
        </div>
      )}
    </li>
  )
}
