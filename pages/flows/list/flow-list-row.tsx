/*
 * Draws one table row of the flow list, from a flow that has already been summed up as a
 * ListedFlow. The row hands the parts of that summary to the cells for status, recent runs, age
 * and actions. Opening the flow or its run history is navigation done here, while running and
 * deleting go to the parent through callbacks, which also tells the row when a run is being
 * started.
 */
import { History, Pencil, Play, Trash2 } from 'lucide-react'
import { Link, useNavigate } from 'react-router'
import { useNow } from '@/core/clock'
import type { FlowTriggerProvider } from '@/core/endpoints/flows'
import { flowBuilderPath } from '@/core/paths'
import { formatRelativeAge } from '@/core/time-text'
import { Button } from '@/ui/button'
import { ActionsMenu, MenuItem, MenuSeparator } from '@/ui/menu'
import { Tooltip } from '@/ui/tooltip'
import { TriggerKindIcon } from '../steps/step-tile'
import { describeAppTrigger } from '../steps/trigger-kinds'
import { FlowStatus } from './flow-status'
import type { ListedFlow } from './listed-flow'
import { RecentRunsStrip } from './recent-runs-strip'

const MINUTE = 60_000

function UpdatedAgo({ time }: { time: string | null | undefined }) {
  // The current time comes from useNow with a step of one minute, so the age does not depend on
  // some other cause to render the row again.
  const age = formatRelativeAge(time, useNow(MINUTE))
  // Without an age there is neither a short text to put before "ago" nor a full one for the
  // tooltip, so a fixed text stands alone.
  if (!age) return 'Just now'
  return (
    <Tooltip label={age.full}>
      <span>{age.compact} ago</span>
    </Tooltip>
  )
}

interface FlowListRowProps {
  listed: ListedFlow
  companyId: string
  apps: readonly FlowTriggerProvider[] | undefined
  /** Its run is being started. */
  isStarting: boolean
  /**
   * Called from two places, the Run button and the menu item "Run now". While isStarting is set,
   * the first shows as busy and the second is disabled.
   */
  onRun: () => void
  onDelete: () => void
}

export function FlowListRow({ listed, companyId, apps, isStarting, onRun, onDelete }: FlowListRowProps) {
  const { flow, name, trigger } = listed
  // The list of apps may still be undefined here; it is passed on as it is, and the name of the
  // flow does not depend on it.
  const { type, line, logoUrl } = describeAppTrigger(trigger, apps)
  return (
    <tr>
      <td>
        <Link
          to={flowBuilderPath(flow.id)}
          className="group/name -mx-1.5 flex min-w-0 items-center gap-3 rounded-md px-1.5 py-1"
        >
          <TriggerKindIcon type={type} logoUrl={logoUrl} />
          <span className="min-w-0">
            <span className="block truncate font-medium underline-offset-2 group-hover/name:underline">
              {name}
            </span>
            <span className="block truncate text-xs text-muted-foreground">{line}</span>
          </span>
        </Link>
      </td>
      <td>
        <FlowStatus {...listed} companyId={companyId} />
      </td>
      <td className="@max-3xl:hidden">
        <RecentRunsStrip flow={flow} />
      </td>
      <td className="whitespace-nowrap text-muted-foreground @max-3xl:hidden">
        <UpdatedAgo time={flow.updated_at} />
      </td>
      <td>
        <RowActions {...{ listed, isStarting, onRun, onDelete }} />
      </td>
    </tr>
  )
}

type RowActionsProps = Pick<FlowListRowProps, 'listed' | 'isStarting' | 'onRun' | 'onDelete'>

function RowActions({ listed: { flow, name }, isStarting, onRun, onDelete }: RowActionsProps) {
  // Both menu links go to the builder of the same flow. The empty object as second argument is
  // what asks for the run history, so it must not be dropped as if it were a default.
  const navigate = useNavigate()
  return (
    <div className="flex items-center justify-end gap-0.5">
      <Button variant="ghost" icon={<Play />} busy={isStarting} className="px-2" onClick={onRun}>
        <span className="@max-md:sr-only">Run</span>
      </Button>
      <ActionsMenu label={`Actions for ${name}`}>
        <MenuItem icon={<Pencil />} onSelect={() => void navigate(flowBuilderPath(flow.id))}>
          Edit
        </MenuItem>
        <MenuItem icon={<History />} onSelect={() => void navigate(flowBuilderPath(flow.id, {}))}>
          Run history
        </MenuItem>
        <MenuSeparator />
        <MenuItem icon={<Play />} disabled={isStarting} onSelect={onRun}>
          Run now
        </MenuItem>
        <MenuSeparator />
        <MenuItem icon={<Trash2 />} danger onSelect={onDelete}>
          Delete
        </MenuItem>
      </ActionsMenu>
    </div>
  )
}
