/** The parts of its work that an agent has handed to others, each a door to that one's own conversation. */
import { ArrowRight } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import {
  hasSubagentSession,
  refreshSelectedSubagent,
  subagentDisplayTitle,
  subagentDrawerTarget,
} from '../engine/message/subagents'
import { ToolStepIcon } from '../activity/tool-icon'
import type { SubagentRun } from '../engine/message/chat-message'
import { SubagentLiveDrawer } from './subagent-live-drawer'
import { SubagentElapsedTime, SubagentStatusIcon, subagentStatusClass } from './subagent-marks'

/**
 * Lets a caller hold the selection, for instance to open a drawer from elsewhere. Without the
 * callback the card keeps it itself and ignores openSubagent.
 */
export interface SubagentSelection {
  /** Whose drawer is open. */
  openSubagent?: SubagentRun | undefined
  /** Given, the selection is the caller's. */
  onOpenSubagentChange?: ((run: SubagentRun | undefined) => void) | undefined
}

interface SubagentProgressCardProps extends SubagentSelection {
  runs: readonly SubagentRun[]
  /** Of the button that closes a drawer. */
  backLabel?: string
}

/**
 * Lists the runs and holds the one drawer they share. A click on a row stores its run as the
 * selection, and the drawer opens because a selection is there; closing clears it again through
 * the same function.
 */
export function SubagentProgressCard({
  runs,
  openSubagent,
  onOpenSubagentChange,
  backLabel = 'Back',
}: SubagentProgressCardProps) {
  const [ownSelection, setOwnSelection] = useState<SubagentRun>()
  // The callback decides who owns the selection, not openSubagent, because an undefined run also
  // means that the caller has closed the drawer.
  const select = onOpenSubagentChange ?? setOwnSelection
  // What was stored is the run as it was at the click. It is matched against the present runs on
  // each render, so that an open drawer needn't stay with an old status.
  const selected = refreshSelectedSubagent(onOpenSubagentChange ? openSubagent : ownSelection, runs)
  // An open drawer keeps the card mounted even when the list has become empty; returning null then
  // would tear the drawer away from its reader.
  if (runs.length === 0 && !selected) return null

  // The heading counts those at work while there are any: one running out of three gives
  // "Subagents · 1 running", and none running gives "Subagents · 3".
  const running = runs.filter(({ status }) => status === 'running').length
  return (
    <div
      data-testid="subagent-progress-card"
      data-count={runs.length}
      className="max-w-2xl min-w-0 overflow-hidden rounded-xl border border-border bg-surface-raised"
    >
      <p className="flex items-center gap-2 px-3 pt-2.5 pb-1.5 text-sm font-medium">
        <ToolStepIcon name="dispatch_subagents" />
        {running > 0 ? `Subagents · ${running} running` : `Subagents · ${runs.length}`}
      </p>
      <ul aria-label="Subagents" className="p-1 pt-0">
        {runs.map((run) => (
          <li key={run.sessionId}>
            <SubagentRow
              run={run}
              isSelected={selected?.sessionId === run.sessionId}
              onOpen={() => {
                // Looked up by session id among the present runs at the time of the click. If the
                // target isn't open, the selection stays as it was.
                const target = subagentDrawerTarget(runs, run.sessionId)
                if (target.isOpen) select(target.run)
              }}
            />
          </li>
        ))}
      </ul>
      <SubagentLiveDrawer run={selected} onClose={() => select(undefined)} backLabel={backLabel} />
    </div>
  )
}

interface SubagentRowProps {
  run: SubagentRun
  isSelected: boolean
  onOpen: () => void
}

/**
 * The whole row is one button, disabled until the run has a session to follow. Until then it is
 * dimmed, has no arrow, and says "Starting…" unless some activity is known.
 */
function SubagentRow({ run, isSelected, onOpen }: SubagentRowProps) {
  const { sessionId, status, startedAt, finishedAt, latestActivity } = run
  const canOpen = hasSubagentSession(run)
  const title = subagentDisplayTitle(run)
  const name = run.name?.trim()
  // The name is worth a second label only if the run has a title of its own and the two differ by
  // more than case: "reviewer" beside the title "Reviewer" is left out.
  const hasOtherName = run.title?.trim() && name && name.toLowerCase() !== title.toLowerCase()
  return (
    <button
      type="button"
      data-testid="subagent-row-open"
      data-session-id={sessionId}
      data-can-open={canOpen}
      aria-label={canOpen ? `Open live stream for ${title} subagent` : `${title} subagent starting`}
      disabled={!canOpen}
      // The row of the message behind has a click of its own.
      onClick={(event) => {
        // Keeps the click from setting off the default action of an element around the card, such
        // as a link.
        event.preventDefault()
        event.stopPropagation()
        onOpen()
      }}
      className={cn(
        'w-full min-w-0 rounded-lg px-2 py-1.5 text-left focus-visible:-outline-offset-2 enabled:hover:bg-hover',
        isSelected && 'bg-selected',
        !canOpen && 'opacity-60',
      )}
    >
      <span className="flex min-w-0 items-center gap-2">
        <SubagentStatusIcon status={status} />
        <span className="truncate font-medium">{title}</span>
        {hasOtherName && <span className="truncate text-sm text-muted-foreground">{name}</span>}
        <Badge className={subagentStatusClass(status)}>{status}</Badge>
        <span className="flex-1" />
        <SubagentElapsedTime startedAt={startedAt} finishedAt={finishedAt} running={status === 'running'} />
        {canOpen && <ArrowRight aria-hidden className="size-3.5 text-faint-foreground" />}
      </span>
      <span className="block truncate pl-5.5 text-sm text-muted-foreground">
        {latestActivity || (canOpen ? 'Click to open stream' : 'Starting…')}
      </span>
    </button>
  )
}
