/**
 * Schedules and their runs. Nothing ticks here: whoever looks at a schedule finds the runs that its time table
 * has called for since the last look.
 */
import type { Schedule, ScheduleRun } from '@/core/records'

import { nextFiring } from './cron'
import { samples } from './seed/schedules'
import type { RunSeed } from './seed/schedules'
import type { RunStep } from './turns'
import { newId, stableId, worldPart } from './world'
import type { World } from './world'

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
 * Keyed by the id of the schedule, which seedSchedule derives from the sample's name, so two
 * samples must not share a name.
 */
export const schedules = worldPart((world) => new Map(samples.map((sample) => seedSchedule(world, sample))))

function seedSchedule(world: World, sample: (typeof samples)[number]): [string, StoredSchedule] {
  // These names are turned into ids below; what is left in fields goes into the record as it is.
  const { workspace, project, owner, runs, ...fields } = sample
  const now = world.now().getTime()
  // The order counts: a sample may override schedule_type and enabled, which stand before the
  // spread, but not runs and carriedOutUntil after it. Beginning at now means that no firing from
  // before the seeding is carried out.
  const schedule: StoredSchedule = {
    id: stableId(`schedule ${sample.name}`),
    company_id: stableId(`workspace ${workspace}`),
    project_id: stableId(`project ${project}`),
    created_by: stableId(`user ${owner}`),
    schedule_type: 'prompt',
    enabled: true,
    ...fields,
    runs: [],
    carriedOutUntil: now,
  }
  // Filled in afterwards, since newRun reads the message of the finished schedule. The order of
  // the sample is kept, so it has to list the newest run first.
  schedule.runs = runs.map((run) => newRun(schedule, now - run.minutesAgo * 60_000, run))
  return [schedule.id, schedule]
}

/**
 * An error alone decides that a run has failed. The steps become finished tool calls with their
 * input as JSON, and a result is added once more as the closing message.
 */
function newRun(schedule: StoredSchedule, startedAt: number, run: Omit<RunSeed, 'minutesAgo'>): StoredRun {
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

const MOST_MISSED_RUNS = 20

/** Carries out what was due, and gives the runs, newest first. */
export function runsOf(world: World, schedule: StoredSchedule): StoredRun[] {
  const now = world.now().getTime()
  const { cron_expression, timezone, name } = schedule
  const due: number[] = []
  // A disabled schedule has nothing due, yet its mark still moves on below, so enabling it later
  // does not bring back the time in between.
  let time = schedule.enabled ? nextFiring(cron_expression, timezone, schedule.carriedOutUntil) : null
  // nextFiring looks strictly after the time it is given, so this moves forward. An hourly
  // schedule that was left alone for two days has 48 firings; the oldest 20 become runs and the
  // others are passed over.
  while (time !== null && time <= now && due.length < MOST_MISSED_RUNS) {
    due.push(time)
    time = nextFiring(cron_expression, timezone, time)
  }
  schedule.carriedOutUntil = now
  const result = `“${name}” ran as planned. There was nothing unusual to report.`
  // due is oldest first, so putting each in front leaves the newest on top.
  for (const startedAt of due) schedule.runs.unshift(newRun(schedule, startedAt, { seconds: 8, result }))
  return schedule.runs
}
