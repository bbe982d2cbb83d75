/*
 * Shows the integration calls of one canvas in a dialog, with totals on top and the single calls
 * by day beneath. One query feeds both parts: its list is summed up for the three tiles, and the
 * same list is cut into days whose calls become rows. The rules for what counts as completed and
 * how durations read come from the activity module, so tiles and rows agree. LoadedList gets the
 * query itself and the texts for loading and for an empty list.
 */
import { History, Plug } from 'lucide-react'
import { useCanvasActivity } from '@/core/data/canvases'
import type { CanvasActivityCall } from '@/core/endpoints/canvases'
import { formatTime, splitIntoDays } from '@/core/time-text'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { LoadedList } from '@/ui/loaded-list'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/states'
import { formatCallDuration, humanizeActionKey, isCompleted, summarizeActivityCalls } from './activity'

interface CanvasActivityDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  canvasId: string
  /** Whoever manages the canvas sees the calls of all. */
  canManage: boolean
}

export function CanvasActivityDialog({ open, onOpenChange, canvasId, canManage }: CanvasActivityDialogProps) {
  const query = useCanvasActivity(canvasId, open, canManage)
  // Empty until the query has data, which also keeps the tiles away, so no zeros show while the
  // calls load.
  const calls = query.data?.calls ?? []
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title="Activity"
      description={
        canManage
          ? 'Integration calls by everyone using this canvas.'
          : 'Your integration calls from this canvas.'
      }
      flush
    >
      {calls.length > 0 && <ActivityStats calls={calls} />}
      <div className="min-h-40 flex-1 overflow-y-auto border-t">
        <LoadedList
          query={query}
          name="the activity"
          items={calls}
          loading={<p className="p-6 text-center text-muted-foreground">Loading…</p>}
          empty={<EmptyState icon={<History />} title="No integration calls yet." />}
        >
          {splitIntoDays(calls, (call) => call.created_at).map(({ day, items }) => (
            <section key={items[0]!.id}>
              <h3 className="sticky top-0 bg-surface-raised px-5 pt-3 pb-1 text-xs font-medium text-muted-foreground">
                {day}
              </h3>
              <ul className="divide-y px-5">
                {items.map((call) => (
                  <ActivityCallRow key={call.id} {...call} />
                ))}
              </ul>
            </section>
          ))}
        </LoadedList>
      </div>
    </Dialog>
  )
}

/**
 * Rendered only when there are calls, so the summary has its rate and average; the zeros below
 * satisfy the optional types. The rate is rounded before it is compared with 100: 3 of 4 completed
 * gives 75 and a warning.
 */
function ActivityStats({ calls }: { calls: readonly CanvasActivityCall[] }) {
  const { total, successRate = 0, avgMs = 0 } = summarizeActivityCalls(calls)
  return (
    <dl className="grid grid-cols-3 gap-2 px-5 pt-1 pb-4">
      <ActivityStatTile label="Calls" value={String(total)} />
      <ActivityStatTile label="Success" value={`${successRate}%`} isWarning={successRate < 100} />
      <ActivityStatTile label="Avg time" value={formatCallDuration(avgMs)} />
    </dl>
  )
}

interface ActivityStatTileProps {
  label: string
  value: string
  isWarning?: boolean
}

/**
 * The term stands before its value in the markup, as a description list needs, and the reversed
 * column puts the value on top for the eye.
 */
const ActivityStatTile = ({ label, value, isWarning }: ActivityStatTileProps) => (
  <div className="flex flex-col-reverse rounded-lg bg-surface-sunken px-3 py-2">
    <dt className="text-xs text-muted-foreground">{label}</dt>
    <dd className={cn('text-lg font-semibold tabular-nums', isWarning && 'text-warning')}>{value}</dd>
  </div>
)

/**
 * The limit is inclusive: a call of 2000 ms has its time marked, one of 1999 ms doesn't.
 */
const SLOW_MS = 2000

function ActivityCallRow(call: CanvasActivityCall) {
  const { provider, action_key: key, action_name: name, status, duration_ms: duration, created_at } = call
  const { getLogo } = useIntegrationLogos()
  // An empty message falls through to the decision code as well, which ?? would not do. The row
  // shows the reason only for calls that aren't completed, and nothing when both are empty.
  const reason = call.error_message || call.decision_code
  return (
    <li className="flex items-start gap-3 py-2.5">
      <IntegrationLogo src={getLogo(provider)} size="md" fallback={<Plug />} />
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="truncate font-medium">{humanizeActionKey(key)}</span>
          {!isCompleted(call) && (
            <Badge tone="danger" className="uppercase">
              {status}
            </Badge>
          )}
        </p>
        <p className="truncate text-sm text-muted-foreground">
          {provider} · {name}
        </p>
        {!isCompleted(call) && reason && <p className="line-clamp-2 text-sm text-danger">{reason}</p>}
      </div>
      <div className="text-right text-sm tabular-nums">
        <p className={cn(duration >= SLOW_MS && 'text-warning')}>{formatCallDuration(duration)}</p>
        <p className="text-xs text-muted-foreground">{formatTime(created_at)}</p>
      </div>
    </li>
  )
}
