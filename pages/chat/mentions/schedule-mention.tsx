/*
 * Draws a mentioned schedule as a chip that fetches its details and opens it on a click.
 * ScheduleMention returns plain text where the conversation can't open files, so the query in
 * ScheduleChip runs only where the chip is of use. The chip has fallbacks for its name and tooltip
 * and can be clicked before any details arrive.
 */
import { CalendarClock } from 'lucide-react'
import type { ReactNode } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { schedulesApi } from '@/core/endpoints/schedules'
import { shortId } from '@/core/markup/mention-labels'
import { queryKeys } from '@/core/query/query-keys'
import { describeCron } from '@/core/schedule-timing'
import { Spinner } from '@/ui/spinner'
import { linkChipClass } from '@/ui/text-styles'
import { openScheduleArtifact } from '../place/artifact-panel'
import { useConversationPlace } from '../place/conversation-place'

/** An agent may write of a schedule before it has an id, or shorten one. */
const isScheduleId = (id: string): boolean =>
  /^[\da-f]{8}-[\da-f]{4}-[1-5][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i.test(id)

function ScheduleChip({ id }: { id: string }) {
  // Only a full UUID is asked for; with any other id the query stays disabled. The company is part
  // of the key, which keeps cached answers of different workspaces apart. An answer counts as
  // fresh for 60 seconds, and a failed request is tried once more.
  const { data: schedule, isLoading } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.schedules.detail(company, id),
    queryFn: () => schedulesApi.get(id),
    enabled: isScheduleId(id),
    staleTime: 60_000,
    retry: 1,
  })
  const title = schedule
    ? [
        schedule.name,
        describeCron(schedule.cron_expression, schedule.timezone),
        schedule.enabled ? 'Active' : 'Paused',
      ]
        .filter(Boolean)
        .join(' · ')
    : 'Schedule · Click to view'
  return (
    <button type="button" title={title} onClick={() => openScheduleArtifact(id)} className={linkChipClass}>
      {isLoading ? <Spinner className="size-3" /> : <CalendarClock className="size-3.5" />}
      <span className="truncate">{schedule?.name || shortId(id)}</span>
    </button>
  )
}

export function ScheduleMention({ id, label }: { id: string; label: ReactNode }) {
  const { openFile } = useConversationPlace()
  if (!openFile) return <span title={id}>{label || `schedule:${id}`}</span>
  // The pattern for ids is anchored at both ends, so a surrounding space would disable the query;
  // trimming also gives both spellings the same query key.
  return <ScheduleChip id={id.trim()} />
}
