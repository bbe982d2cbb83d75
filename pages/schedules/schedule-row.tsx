/*
 * Draws one schedule as a row that unfolds into its runs. It keeps no state of its own: what is
 * expanded, selected or being toggled comes in as props, and each action goes back through a
 * callback. In a narrow container the project, timing and last run are joined in one line below
 * the name; in a wide one they get columns of their own. The run list is mounted only while the
 * row is expanded, so a folded row does not ask for its runs.
 */
import { ChevronRight, Pencil, Trash2, Workflow } from 'lucide-react'
import { useId } from 'react'
import { useNavigate } from 'react-router'
import { flowBuilderPath } from '@/core/paths'
import type { Schedule, ScheduleRun } from '@/core/records'
import { describeCron } from '@/core/schedule-timing'
import { Badge } from '@/ui/badge'
import { Switch } from '@/ui/choice'
import { cn } from '@/ui/cn'
import { ActionsMenu, MenuItem } from '@/ui/menu'
import { formatScheduleTime, scheduleName } from './schedule-run'
import { ScheduleRunList } from './schedule-run-list'

/** The columns of a list that is wide enough for them. */
export const scheduleColumnsClass =
  '@4xl:grid-cols-[minmax(0,1fr)_8.5rem_minmax(0,17rem)_8rem_2.75rem_1.75rem] @4xl:gap-x-4'

interface ScheduleRowProps {
  schedule: Schedule
  isExpanded: boolean
  /**
   * Gets the state that is wanted, the opposite of `isExpanded`.
   */
  onExpandedChange: (isExpanded: boolean) => void
  onEdit: () => void
  /**
   * The switch calls this, but its new value is not part of the signature: the owner works out the
   * change from the schedule.
   */
  onToggle: () => void
  onDelete: () => void
  /** Some schedule is being paused or resumed. */
  isToggling: boolean
  selectedRunId: string | undefined
  onSelectRun: (run: ScheduleRun) => void
}

/**
 * The name button stretches an invisible layer over the whole row, so a click anywhere folds or
 * unfolds it. The switch and the menu are lifted above that layer by `relative z-1`; any control
 * added to the row needs the same, or its clicks would go to the name button.
 */
export function ScheduleRow({
  schedule,
  isExpanded,
  onExpandedChange,
  onEdit,
  onToggle,
  onDelete,
  isToggling,
  selectedRunId,
  onSelectRun,
}: ScheduleRowProps) {
  // Unique to each row, as several can be expanded at once. `aria-controls` names it only while
  // the element with this id exists.
  const runsId = useId()
  const navigate = useNavigate()
  // A flow with a `flow_id` is edited in the flow builder. A schedule of type "flow" that lacks
  // one falls back to `onEdit`, like a prompt.
  const { schedule_type, flow_id, enabled, project_name: project, last_run_at: lastRun } = schedule
  const name = scheduleName(schedule)
  // Used as it is within the narrow line and the tooltip; only the column raises its first letter.
  const timing = describeCron(schedule.cron_expression, schedule.timezone)
  // An empty text counts as never having run: the column says "Never" and the narrow line leaves
  // the part out.
  const ran = formatScheduleTime(lastRun)
  // With neither a project nor a last run, the narrow line is the timing alone, without stray
  // dots, while the columns show "—" and "Never".
  return (
    <li className="border-b last:border-b-0">
      <div
        className={cn(
          'relative grid min-h-13 grid-cols-[minmax(0,1fr)_2.75rem_1.75rem] items-center gap-x-2 px-4 py-2 text-sm hover:bg-hover',
          scheduleColumnsClass,
        )}
      >
        <div className="min-w-0">
          <div className="flex min-w-0 items-center gap-2">
            <button
              type="button"
              aria-expanded={isExpanded}
              aria-controls={isExpanded ? runsId : undefined}
              onClick={() => onExpandedChange(!isExpanded)}
              // The whole row opens it.
              className="flex min-w-0 items-center gap-2 text-left after:absolute after:inset-0 focus-visible:outline-none focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-ring"
            >
              <ChevronRight
                className={cn(
                  'shrink-0 text-muted-foreground transition-transform',
                  isExpanded && 'rotate-90',
                )}
              />
              <span className={cn('truncate font-medium', !enabled && 'text-muted-foreground')}>{name}</span>
            </button>
            <Badge>{schedule_type === 'flow' ? 'Flow' : 'Prompt'}</Badge>
          </div>
          <p className="truncate pl-6 text-xs text-muted-foreground @4xl:hidden">
            {[project, timing, ran && `Last ${ran}`].filter(Boolean).join(' · ')}
          </p>
        </div>
        <span className="hidden truncate text-muted-foreground @4xl:block">{project || '—'}</span>
        <span title={timing} className="hidden truncate text-muted-foreground @4xl:block">
          {timing.charAt(0).toUpperCase() + timing.slice(1)}
        </span>
        <span className="hidden truncate text-muted-foreground @4xl:block">{ran || 'Never'}</span>
        <span className="relative z-1 justify-self-end">
          <Switch checked={enabled} disabled={isToggling} onCheckedChange={onToggle}>
            <span className="sr-only">
              {name} is {enabled ? 'active' : 'paused'}
            </span>
          </Switch>
        </span>
        <span className="relative z-1">
          <ActionsMenu label={`Actions for ${name}`}>
            {schedule_type === 'flow' && flow_id ? (
              <MenuItem icon={<Workflow />} onSelect={() => void navigate(flowBuilderPath(flow_id))}>
                Edit in flow
              </MenuItem>
            ) : (
              <MenuItem icon={<Pencil />} onSelect={onEdit}>
                Edit
              </MenuItem>
            )}
            <MenuItem icon={<Trash2 />} danger onSelect={onDelete}>
              Delete
            </MenuItem>
          </ActionsMenu>
        </span>
      </div>
      {isExpanded && (
        <div id={runsId} className="border-t bg-surface-sunken px-4 py-2 pl-9">
          <ScheduleRunList scheduleId={schedule.id} selectedRunId={selectedRunId} onSelectRun={onSelectRun} />
        </div>
      )}
    </li>
  )
}
