/*
 * Lists a workspace's schedules and lets the user create, edit, switch, delete and inspect them.
 * `Schedules` settles whether there is a workspace, `WorkspaceSchedules` keeps what is being
 * edited, deleted, expanded or selected, and the writes go through `useScheduleChanges`. Each
 * write hands the list's query key to `outdate` or `outdateAfter`, so the rows follow the service
 * and not a local guess. `startNew` has to run before the dialog opens for a new schedule, because
 * `save` relies on what it notes to avoid creating one twice.
 */
import { CalendarClock, Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { useProjects } from '@/core/data/shared-lists'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { schedulesApi } from '@/core/endpoints/schedules'
import { messageOf } from '@/core/message-of'
import { outdate, outdateAfter } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { Schedule, ScheduleRun } from '@/core/records'
import { isSame } from '@/core/shared-edit'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { LoadedList } from '@/ui/loaded-list'
import { PageHeader } from '@/ui/page-header'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { SettingsCard } from '@/ui/settings-rows'
import { EmptyList, EmptyState, FailureNote } from '@/ui/states'
import { Tooltip } from '@/ui/tooltip'
import { ScheduleDialog, type ScheduleForm } from './schedule-dialog'
import { scheduleColumnsClass, ScheduleRow } from './schedule-row'
import { scheduleName } from './schedule-run'
import { ScheduleRunPanel } from './schedule-run-panel'

/** What runs by itself in the workspace, and when. */
export function Schedules() {
  const { activeWorkspaceId } = useAuth()
  if (activeWorkspaceId === null)
    return (
      <EmptyState
        icon={<CalendarClock />}
        title="No organization"
        description="You need to be part of an organization to manage schedules."
      />
    )
  // The key starts everything afresh for another workspace. Otherwise an open form, a selected run
  // or the unanswered requests of one would carry over to the next.
  return <WorkspaceSchedules key={activeWorkspaceId} companyId={activeWorkspaceId} />
}

/** By these a schedule is known that was made, though nobody has heard of its id. */
const SENT_MEMBERS = ['project_id', 'name', 'message', 'cron_expression', 'timezone'] as const

/**
 * Bundles the reads and writes of one workspace's schedules. The hard case is a creation whose
 * answer gets lost: the schedule may exist though its id is unknown, and a plain retry would make
 * a second one.
 */
function useScheduleChanges(companyId: string) {
  const queryKey = queryKeys.schedules.all(companyId)
  const readAll = () => queryClient.readAgain({ queryKey, queryFn: schedulesApi.list })
  // Undefined when the schedule is gone from the list, and also for a new one, which has no id to
  // look for.
  const read = async (id: string | undefined) => (await readAll()).find((one) => one.id === id)
  /** As a new one was sent, each time without an answer. It may be there all the same, and wasn't listed before. */
  const unanswered = useRef({ forms: [] as ScheduleForm[], listed: new Set<string>() })
  // Forgets earlier attempts and notes which ids exist now. With no list in the cache the set is
  // empty, so no schedule is then ruled out as older.
  const startNew = () => {
    const listed = queryClient.getQueryData(queryKey)?.map(({ id }) => id)
    unanswered.current = { forms: [], listed: new Set(listed) }
  }
  // Looks for a schedule that an unanswered attempt made. Without earlier attempts it returns at
  // once, so the usual first save costs no extra read.
  const findMade = async (): Promise<string | undefined> => {
    const { forms, listed } = unanswered.current
    if (forms.length === 0) return undefined
    // One match among the forms is enough, since any of the attempts may be the one that arrived.
    // If "Briefing" was sent and then "Morning", the stored schedule may bear either name. Within
    // a form, all the compared members have to agree.
    const isSent = (one: Schedule) =>
      forms.some((form) => SENT_MEMBERS.every((member) => isSame(one[member], form[member])))
    // Being new to the list matters as much as matching: an older schedule with the same content
    // would otherwise be overwritten.
    return (await readAll()).find((one) => !listed.has(one.id) && isSent(one))?.id
  }
  // Updates when an id is given or an earlier attempt turns out to have been stored, and creates
  // otherwise. A rejection is passed on to the caller.
  const save = async (id: string | undefined, form: ScheduleForm) => {
    const body = {
      ...form,
      schedule_type: 'prompt',
      name: form.name.trim(),
      description: form.description.trim(),
    } as const
    // Has to come before the push below, as a form that hasn't been sent yet can't have made
    // anything. If the list can't be read this throws and nothing is sent, so doubt doesn't lead
    // to a duplicate.
    const known = id ?? (await findMade())
    // Noted before the request goes out, so that it is remembered if the answer fails. The trimmed
    // body is kept, not the raw form, because that is what the service receives.
    if (!id) unanswered.current.forms.push(body)
    const saving = known ? schedulesApi.update(known, body) : schedulesApi.create(body)
    // Runs after a failure too, since the change may have been stored all the same. The fresh read
    // isn't waited for.
    await saving.finally(() => void outdate(queryKey))
    // Reached only on success. It goes by the given `id`, not by `known`, so a creation that was
    // completed through an update still counts as one, and an edit doesn't.
    if (!id) trackEvent('schedule_created', { has_project: form.project_id !== '' })
  }
  // Takes the schedule as it is shown and sends the opposite of its `enabled`, with no other
  // member.
  const toggle = useCachedMutation({
    mutationFn: ({ id, enabled }: Schedule) =>
      outdateAfter(schedulesApi.update(id, { enabled: !enabled }), queryKey),
    // `enabled` is the value from before the switch, hence the negation here as well.
    onSuccess: (_saved, { enabled }) => trackEvent('schedule_enabled_toggled', { enabled: !enabled }),
  })
  const remove = async (schedule: Schedule) => {
    // Read before the dialog closes: the focus would go back to its row, and be lost with it.
    await outdateAfter(schedulesApi.delete(schedule.id), queryKey)
    // Skipped when the deletion fails, as the line above throws.
    trackEvent('schedule_deleted')
  }
  return { read, startNew, save, toggle, remove }
}

function WorkspaceSchedules({ companyId }: { companyId: string }) {
  // The projects are taken apart from the state of their query, which tells a failed read from a
  // workspace that has none.
  const { projects, ...projectsQuery } = useProjects()
  const query = useWorkspaceQuery({
    queryKey: queryKeys.schedules.all,
    queryFn: () => schedulesApi.list(),
    staleTime: 0,
  })
  // Also empty while loading and after a failure. `LoadedList` is given the query along with it to
  // tell these cases apart.
  const schedules = query.data ?? []
  /** Null for a new one. */
  const [edited, setEdited] = useState<Schedule | null>()
  const [deleted, setDeleted] = useState<Schedule | null>(null)
  const [expandedId, setExpandedId] = useState<string | null>(null)
  // Keeps the id of the schedule beside the run, so the current schedule can be looked up in each
  // new list.
  const [selected, setSelected] = useState<{ scheduleId: string; run: ScheduleRun } | null>(null)
  const { read, startNew, save, toggle, remove } = useScheduleChanges(companyId)

  const hasProjects = projects.length > 0
  // Made once for the header and the empty list. It is disabled without projects because a prompt
  // schedule runs inside one.
  const newButton = (
    <Button
      variant="primary"
      icon={<Plus />}
      disabled={!hasProjects}
      onClick={() => {
        // Comes first, so the ids are noted while the new schedule can't be among them yet.
        startNew()
        setEdited(null)
      }}
    >
      New schedule
    </Button>
  )
  // Looked up afresh instead of being kept in state: a renamed schedule shows its new name, and
  // the run panel goes away with a deleted one.
  const shownSchedule = schedules.find(({ id }) => id === selected?.scheduleId)
  // `variables` holds the schedule from before the switch, so `enabled` being true means that
  // pausing was what failed. A message in the error itself comes before this wording.
  const toggleFailure =
    toggle.error &&
    messageOf(
      toggle.error,
      `Couldn't ${toggle.variables?.enabled ? 'pause' : 'resume'} the schedule. Try again.`,
    )
  return (
    <div className="relative flex min-h-0 flex-1 overflow-hidden">
      <div className={cn('@container min-w-0 flex-1 overflow-y-auto', pagePaddingClass)}>
        <div className={pageContentClass}>
          <PageHeader
            title="Schedules"
            description="Run prompts automatically, on a repeating schedule. Flows schedule themselves from their trigger."
            actions={
              hasProjects ? (
                newButton
              ) : (
                <Tooltip label={projectsQuery.isError ? "Couldn't load projects" : 'Create a project first'}>
                  <span>{newButton}</span>
                </Tooltip>
              )
            }
          />
          {toggleFailure && <FailureNote>{toggleFailure}</FailureNote>}
          <LoadedList
            query={query}
            name="schedules"
            items={schedules}
            empty={
              <EmptyList
                icon={<CalendarClock />}
                title="No schedules yet"
                description={
                  <LoadedList
                    inline
                    query={projectsQuery}
                    name="projects"
                    items={projects}
                    empty="Schedules run inside a project. Create a project first, then come back here."
                    className="p-0 text-base text-muted-foreground"
                  >
                    Schedules run a prompt for you at set times, like a briefing every weekday at 9.
                  </LoadedList>
                }
                action={hasProjects && newButton}
              />
            }
          >
            <SettingsCard className="overflow-hidden">
              <div
                aria-hidden
                className={cn(
                  'hidden h-9 items-center border-b px-4 text-xs font-medium text-muted-foreground @4xl:grid',
                  scheduleColumnsClass,
                )}
              >
                {['Name', 'Project', 'Repeats', 'Last run', 'Active'].map((column) => (
                  <span key={column} className="last:text-right">
                    {column}
                  </span>
                ))}
              </div>
              <ul aria-label="Schedules">
                {schedules.map((schedule) => (
                  <ScheduleRow
                    key={schedule.id}
                    schedule={schedule}
                    isExpanded={schedule.id === expandedId}
                    onExpandedChange={(isExpanded) => setExpandedId(isExpanded ? schedule.id : null)}
                    onEdit={() => setEdited(schedule)}
                    onToggle={() => toggle.mutate(schedule)}
                    onDelete={() => setDeleted(schedule)}
                    isToggling={toggle.isPending}
                    selectedRunId={selected?.run.id}
                    onSelectRun={(run) => setSelected({ scheduleId: schedule.id, run })}
                  />
                ))}
              </ul>
            </SettingsCard>
          </LoadedList>
        </div>
      </div>
      {selected && shownSchedule && (
        <ScheduleRunPanel
          scheduleId={shownSchedule.id}
          scheduleName={scheduleName(shownSchedule)}
          run={selected.run}
          onClose={() => setSelected(null)}
        />
      )}
      <ScheduleDialog
        open={edited !== undefined}
        onOpenChange={() => setEdited(undefined)}
        schedule={schedules.find(({ id }) => id === edited?.id) ?? edited ?? undefined}
        projects={projects}
        read={() => read(edited?.id)}
        onSave={(form) => save(edited?.id, form)}
      />
      <ConfirmDialog
        open={deleted !== null}
        onOpenChange={() => setDeleted(null)}
        title={`Delete "${deleted && scheduleName(deleted)}"?`}
        description="It will stop running and its run history will be removed. This can't be undone."
        confirmLabel="Delete"
        danger
        unexplained="Couldn't delete the schedule. Try again."
        onConfirm={async () => {
          // Awaited, so the dialog gets a promise that settles with the deletion and rejects when
          // that fails. The check narrows the type, as there is nothing to delete while the dialog
          // is closed.
          if (deleted) await remove(deleted)
        }}
      />
    </div>
  )
}
