/*
 * Serves the schedules of a workspace and the runs they have produced. Each lookup starts from the
 * schedules the caller may see through project membership, and runs are found only inside such a
 * schedule. Creating and editing share one path, which checks a changed copy before storing it and
 * then announces the change to the company. The next firing and the last run are worked out for
 * each answer and not stored.
 */
import type { AgentRunAnswer } from '@/core/endpoints/messages'
import type { ScheduleRunHistory } from '@/core/endpoints/schedules'
import type { Schedule, ScheduleRun } from '@/core/records'
import { isTimeZone } from '@/core/time-zone'

import { del, filled, get, post, put, Refusal, text, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { nextFiring } from '../schedules/cron'
import { omit } from '../fields'
import { ownRecords, projectUserIds, requireCompany, requireProject } from '../people/people'
import { schedules } from '../schedules/schedules'
import type { StoredRun, StoredSchedule } from '../schedules/schedules'
import { runsOf } from '../schedules/timetable'
import { newId } from '../world'

/** Those of the projects that the caller is in. */
const schedulesOf = (context: CallContext): StoredSchedule[] => {
  const { world, userId } = context
  // A schedule whose project is no longer in the world is left out as well, because there is no
  // membership left to check.
  return ownRecords(context, schedules(world)).filter(({ project_id }) => {
    const project = world.projects.get(project_id ?? '')
    return project && projectUserIds(world, project).includes(userId)
  })
}

/**
 * Searching the filtered list means that a schedule out of the caller's reach is handled just like
 * one that does not exist.
 */
const requireSchedule = (context: CallContext): StoredSchedule =>
  withId(schedulesOf(context), context.params.id, 'schedule')

/**
 * The runs and carriedOutUntil are bookkeeping and stay out of the answer. The last run is taken
 * from the first entry of runsOf, so that list has to start with the latest one.
 */
function recordOf({ world }: CallContext, schedule: StoredSchedule): Schedule {
  const { enabled, cron_expression, timezone, project_id } = schedule
  // A paused schedule has no next run, whatever its cron expression says.
  const next = enabled ? nextFiring(cron_expression, timezone, world.now().getTime()) : null
  return {
    ...omit(schedule, 'runs', 'carriedOutUntil'),
    project_name: world.projects.get(project_id ?? '')?.name ?? null,
    last_run_at: runsOf(world, schedule)[0]?.started_at ?? null,
    next_run_at: next === null ? null : new Date(next).toISOString(),
  }
}

/** Takes over what a page may set, and refuses what could never run. */
function applyFields(context: CallContext, schedule: StoredSchedule): Schedule {
  const { world, body } = context
  const fields = ['name', 'description', 'message', 'cron_expression', 'timezone', 'project_id'] as const
  // All checks work on this copy, so a refusal leaves the stored schedule as it was.
  const changed = { ...schedule }
  for (const field of fields) if (body[field] !== undefined) changed[field] = text(body[field])
  if (body.enabled !== undefined) changed.enabled = body.enabled === true
  filled(changed.name, 'A schedule needs a name.')
  requireProject(context, changed.project_id ?? undefined)
  // The zone is checked before nextFiring is called with it.
  if (!isTimeZone(changed.timezone)) throw new Refusal(400, `There is no time zone ${changed.timezone}.`)
  if (nextFiring(changed.cron_expression, changed.timezone, world.now().getTime()) === null)
    throw new Refusal(400, 'This schedule would never run.')
  // Time that passed while it was paused is not made up for.
  if (changed.enabled && !schedule.enabled) changed.carriedOutUntil = world.now().getTime()
  // The assignment comes last because the resume check above compares the copy with the old
  // enabled value. It keeps the stored object's identity; the set below matters for a new schedule
  // and changes nothing for an existing one.
  Object.assign(schedule, changed)
  schedules(world).set(schedule.id, schedule)
  const frame = { type: 'run_updated', kind: 'schedule', parent_id: schedule.id }
  world.announce.toCompany(schedule.company_id, frame)
  return recordOf(context, schedule)
}

const requireRun = (context: CallContext): StoredRun =>
  withId(requireSchedule(context).runs, context.params.runId, 'run')

const runRecord = (run: StoredRun) => omit(run, 'steps')

export const scheduleCalls = [
  get<Schedule[]>('/schedules', (context) => schedulesOf(context).map((one) => recordOf(context, one))),
  post<Schedule>('/schedules', (context) =>
    applyFields(context, {
      id: newId(),
      company_id: requireCompany(context),
      created_by: context.userId,
      schedule_type: 'prompt',
      name: '',
      cron_expression: '',
      timezone: 'UTC',
      enabled: true,
      runs: [],
      carriedOutUntil: context.world.now().getTime(),
    }),
  ),
  get<Schedule>('/schedules/:id', (context) => recordOf(context, requireSchedule(context))),
  put<Schedule>('/schedules/:id', (context) => applyFields(context, requireSchedule(context))),
  del('/schedules/:id', (context) => void schedules(context.world).delete(requireSchedule(context).id)),

  get<ScheduleRun[]>('/schedules/:id/runs', (context) => {
    // Missing or unreadable numbers become 0. An offset of 0 starts at the first run, and a limit
    // of 0 means no limit. With 12 runs, offset 10 and limit 5 give the last 2.
    const [offset, limit] = ['offset', 'limit'].map((name) => Number(context.query.get(name)) || 0)
    const runs = runsOf(context.world, requireSchedule(context)).slice(offset)
    return (limit ? runs.slice(0, limit) : runs).map(runRecord)
  }),
  get<ScheduleRun>('/schedules/:id/runs/:runId', (context) => runRecord(requireRun(context))),
  get<AgentRunAnswer>('/schedules/:id/runs/:runId/agent-run', (context) => {
    const { steps, result } = requireRun(context)
    return { content: result, steps }
  }),
  get<ScheduleRunHistory>('/schedules/:id/runs/:runId/history', (context) => {
    const { prompt, result, error_message } = requireRun(context)
    // Returns a list so that an absent text adds no message at all, and the spread below simply
    // skips it.
    const said = (role: string, words: string | null | undefined) =>
      words ? [{ role, content: [{ type: 'text', text: words }] }] : []
    // The error message stands in only when result is null or undefined.
    return { messages: [...said('user', prompt), ...said('assistant', result ?? error_message)] }
  }),
]
