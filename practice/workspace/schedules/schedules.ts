/** Schedules, and the runs that they have behind them. */
import type { Schedule, ScheduleRun } from '@/core/records'

import { flowIdOf } from '../seed/flows'
import { samples } from '../seed/schedules'
import type { RunSeed } from '../seed/schedules'
import { nextFiring } from './cron'
import type { RunStep } from '../agents/turns'
import { newId, stableId, worldPart } from '../world'
import type { World } from '../world'

export interface StoredRun extends ScheduleRun {
  steps: RunStep[]
}

export interface StoredSchedule extends Schedule {
  company_id: string
  created_by: string
  /** Newest first. */
  runs: StoredRun[]
  /** Until when its time table has been carried out. */
  carriedOutUntil: number
}

/**
 * The pairs of id and schedule become a Map, through which a schedule is found by id and all of
 * them can be walked.
 */
export const schedules = worldPart((world) => new Map(samples.map((sample) => seedSchedule(world, sample))))

function seedSchedule(world: World, sample: (typeof samples)[number]): [string, StoredSchedule] {
  const { workspace, project, owner, flow, runs, ...fields } = sample
  const now = world.now().getTime()
  // A sample that names a flow becomes a flow schedule with that flow's id; any other is a prompt
  // with a null flow_id. Since fields is spread later, a sample's own value wins over these
  // defaults.
  const schedule: StoredSchedule = {
    id: stableId(`schedule ${sample.name}`),
    company_id: stableId(`workspace ${workspace}`),
    project_id: stableId(`project ${project}`),
    created_by: stableId(`user ${owner}`),
    schedule_type: flow ? 'flow' : 'prompt',
    flow_id: flow ? flowIdOf(flow) : null,
    enabled: true,
    ...fields,
    runs: [],
    carriedOutUntil: now,
  }
  const { cron_expression, timezone } = fields
  // Moves each run to a real firing. With a daily 09:00 schedule in UTC, seeded at noon, 1500
  // minutes ago is 11:00 yesterday, so the run starts at 09:00 today. The sample needs an
  // expression that fires and a known zone, and minutesAgo must reach back before the last firing,
  // or the run would start in the future.
  schedule.runs = runs.map((run) =>
    newRun(schedule, nextFiring(cron_expression, timezone, now - run.minutesAgo * 60_000)!, run),
  )
  return [schedule.id, schedule]
}

/**
 * Builds a run that is already over, ending the given seconds after startedAt. Whoever wants a
 * live one overwrites its status, end and result afterwards, as the timetable does.
 */
export function newRun(
  schedule: StoredSchedule,
  startedAt: number,
  run: Omit<RunSeed, 'minutesAgo'>,
): StoredRun {
  const { seconds, result, error, steps = [] } = run
  return {
    id: newId(),
    status: error ? 'failed' : 'completed',
    started_at: new Date(startedAt).toISOString(),
    completed_at: new Date(startedAt + seconds * 1000).toISOString(),
    prompt: schedule.message ?? null,
    result: result ?? null,
    error_message: error ?? null,
    assistant_message_id: newId(),
    session_key: newId(),
    steps: [
      ...steps.map(([name, input, content]): RunStep => ({
        type: 'tool_call',
        name,
        arguments: JSON.stringify(input),
        content,
        status: 'completed',
      })),
      ...(result ? [{ type: 'message' as const, content: result }] : []),
    ],
  }
}
