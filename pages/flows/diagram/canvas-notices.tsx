/*
 * Small notes laid over the canvas: that it is locked, what to do next, and how the last run went.
 * The hint and the banner read the flow builder store themselves and draw nothing when they have
 * nothing to say, so whoever mounts them need not check first. Clearing a run hands null back to
 * the store.
 */
import { useNow } from '@/core/clock'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { Tooltip } from '@/ui/tooltip'
import { useFlowBuilderStore } from '../builder/flow-store'
import { formatRunStart, runStatusKey, runStatusLabel, runStepCountLabel } from '../runs/run-text'
import { StepRunStatusIcon } from '../runs/step-run-status-icon'

/**
 * Takes clicks again inside the canvas's overlay, which lets them through; without that Clear
 * could not be pressed.
 */
const pill =
  'pointer-events-auto flex items-center gap-2 rounded-full border border-border bg-surface-raised py-1.5 px-3 text-sm whitespace-nowrap shadow-raised'

export const LockNotice = () => (
  <output className={pill}>
    <Spinner className="size-3.5 text-primary" />
    The canvas is locked while the agent works
  </output>
)

/** Where no step's settings show, and nothing else has to be said. */
export function StepHint() {
  // Boils three fields down to one boolean, so the hint redraws only when the answer flips.
  const isIdle = useFlowBuilderStore(
    ({ selectedNodeId, picker, readOnly }) => selectedNodeId === null && !picker && !readOnly,
  )
  if (!isIdle) return null
  return (
    <p className="rounded-md bg-background/85 px-2 text-center text-sm text-muted-foreground">
      Select a step to configure it, or use + on the canvas to add one.
    </p>
  )
}

/** Which run the cards speak of. */
export function RunBanner() {
  const run = useFlowBuilderStore((state) => state.lastRunResult)
  const show = useFlowBuilderStore((state) => state.setLastRunResult)
  // A run of "Today" is one of "Yesterday" after midnight.
  useNow(60_000)
  // Comes after the hooks, which React needs in the same order on each draw.
  if (!run) return null
  return (
    <output className={pill}>
      <StepRunStatusIcon status={runStatusKey(run.status)} />
      <span className="font-medium">{runStatusLabel(run.status)}</span>
      <span className="text-muted-foreground">
        {formatRunStart(run)} · {runStepCountLabel(run)}
      </span>
      {run.status !== 'RUNNING' && (
        <Tooltip label="Clear run highlight" side="top">
          <Button size="sm" variant="ghost" className="-mr-1.5" onClick={() => show(null)}>
            Clear
          </Button>
        </Tooltip>
      )}
    </output>
  )
}
