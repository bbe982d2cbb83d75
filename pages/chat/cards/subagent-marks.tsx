/** How far a subagent has come, at a glance. */
import { CircleAlert, CircleCheck, CirclePause, CircleStop } from 'lucide-react'
import type { ReactNode } from 'react'
import { useNow } from '@/core/clock'
import { lookUp } from '@/core/look-up'
import { Badge } from '@/ui/badge'
import { Spinner } from '@/ui/spinner'
import { capitalize } from '@/core/capitalize'
import type { SubagentRun } from '../engine/message/chat-message'

type Status = SubagentRun['status']

/**
 * "stopped" has no tint here and falls back to the muted one, as would a status that isn't known.
 */
const TINTS: Readonly<Record<string, string>> = {
  running: 'bg-primary-soft text-primary',
  done: 'bg-success/10 text-success',
  error: 'bg-danger/10 text-danger',
  paused: 'bg-warning/10 text-warning',
  timeout: 'bg-warning/10 text-warning',
}

const MUTED = 'bg-selected text-muted-foreground'

/** The tint of the status in the card. */
export const subagentStatusClass = (status: Status): string => lookUp(TINTS, status) ?? MUTED

/**
 * Keyed by any text, so that a status without an icon draws nothing instead of failing.
 */
const ICONS: Readonly<Record<string, ReactNode>> = {
  running: <Spinner className="size-3.5 text-primary" />,
  done: <CircleCheck className="size-3.5 text-success" />,
  stopped: <CircleStop className="size-3.5 text-muted-foreground" />,
  error: <CircleAlert className="size-3.5 text-danger" />,
  paused: <CirclePause className="size-3.5 text-warning" />,
  timeout: <CircleStop className="size-3.5 text-warning" />,
}

export const SubagentStatusIcon = ({ status }: { status: Status }) => lookUp(ICONS, status)

/** The one in the drawer: all that is neither well nor wrong there is a warning. */
export const SubagentStatusPill = ({ status }: { status: Status }) => (
  <Badge
    icon={status === 'running' && <Spinner className="size-3" />}
    className={TINTS[['running', 'done', 'error'].includes(status) ? status : 'paused']}
  >
    {capitalize(status)}
  </Badge>
)

/**
 * Rounds down to whole seconds and counts a negative span as zero, which can arise when the start
 * was stamped by a clock that runs ahead. 59,999 ms give "59s" and 125,400 ms give "2m 05s". There
 * are no hours: 3,725,000 ms give "62m 05s".
 */
const elapsedText = (ms: number): string => {
  const seconds = Math.floor(Math.max(0, ms) / 1000)
  if (seconds < 60) return `${seconds}s`
  return `${Math.floor(seconds / 60)}m ${String(seconds % 60).padStart(2, '0')}s`
}

interface SubagentElapsedTimeProps {
  startedAt: number | undefined
  finishedAt: number | undefined
  running: boolean
}

/**
 * Counts up to now while the subagent runs and up to its end afterwards. One that has ended
 * without a known end shows "0s", since the start takes its place.
 */
export function SubagentElapsedTime({ startedAt, finishedAt, running }: SubagentElapsedTimeProps) {
  // Stands before the early return because hooks must run in the same order on every render.
  const now = useNow(1000, running)
  if (startedAt === undefined) return null
  return (
    <span className="shrink-0 font-mono text-xs text-faint-foreground tabular-nums">
      {elapsedText((running ? now : (finishedAt ?? startedAt)) - startedAt)}
    </span>
  )
}
