/** Carries out what schedules call for, at its time. */
import { answerWith } from '../agents/agent'
import { say, tool } from '../agents/agent-showcases'
import { addConversation, addMessage } from '../talks/conversations'
import { nextFiring } from './cron'
import { startRun } from '../flows/flow-runs'
import { flows, triggerOf } from '../flows/flows'
import { newRun, schedules } from './schedules'
import type { StoredRun, StoredSchedule } from './schedules'
import { openTurn } from '../agents/turns'
import { isoNow } from '../world'
import type { World } from '../world'

/**
 * Limits how many runs one look may add, however long ago the last look was.
 */
const MOST_MISSED_RUNS = 20
/** What was due longer ago counts as done: nobody was there to see it. */
const PRESENT_MS = 60_000

/** Carries out what is due, and gives the runs, newest first. */
export function runsOf(world: World, schedule: StoredSchedule): StoredRun[] {
  const now = world.now().getTime()
  const { cron_expression, timezone } = schedule
  const due: number[] = []
  // Starts from the last look, not from now, so that firings between two looks are found. Disabled
  // schedules find none.
  let time = schedule.enabled ? nextFiring(cron_expression, timezone, schedule.carriedOutUntil) : null
  while (time !== null && time <= now && due.length < MOST_MISSED_RUNS) {
    due.push(time)
    time = nextFiring(cron_expression, timezone, time)
  }
  // Moved on before any run begins, so that another look while one is in progress does not start
  // it again.
  schedule.carriedOutUntil = now
  for (const startedAt of due) {
    // Each run is first recorded as finished after eight seconds; only a recent one is reopened
    // below.
    const run = newRun(schedule, startedAt, { seconds: 8, result: usualResult(schedule) })
    schedule.runs.unshift(run)
    // Looked at 09:05, a run due at 09:00 is 300,000 ms old and stays finished. Looked at
    // 09:00:30, it is 30,000 ms old and is really carried out.
    if (now - startedAt > PRESENT_MS) continue
    // Changes the same object that is already in the list, so later updates show up there without
    // another lookup.
    Object.assign(run, { status: 'running', completed_at: null, result: null })
    // Not awaited: the list is returned while the run still goes on, and announcements tell of its
    // progress.
    void (schedule.schedule_type === 'flow' ? runFlow : runPrompt)(world, schedule, run)
  }
  return schedule.runs
}

/** For a service that goes on by itself: looks after every schedule of the world. */
export function keepTime(world: World): void {
  // The returned runs are of no interest here; the call is made for what it starts.
  for (const schedule of schedules(world).values()) runsOf(world, schedule)
}

const usualResult = ({ name }: StoredSchedule): string =>
  `“${name}” ran as planned. There was nothing unusual to report.`

function announce(world: World, { company_id, id }: StoredSchedule): void {
  world.announce.toCompany(company_id, { type: 'run_updated', kind: 'schedule', parent_id: id })
}

async function runFlow(world: World, schedule: StoredSchedule, run: StoredRun): Promise<void> {
  announce(world, schedule)
  // Every way out of runFlow goes through here, so the end time is set and the company is told
  // each time.
  const end = (result: Partial<StoredRun>) => {
    Object.assign(run, { completed_at: isoNow(world), ...result })
    announce(world, schedule)
  }
  const flow = flows(world).get(schedule.flow_id ?? '')
  // A flow that is gone or not valid ends the run as failed before anything is started.
  if (!flow?.valid) {
    end({ status: 'failed', error_message: 'The flow is not complete.' })
    return
  }
  const { run: started, ended } = startRun(world, flow, triggerOf(flow).schedule?.input)
  // The status, output and error of the started run are read only after it has ended.
  await ended
  if (started.status === 'SUCCESS') end({ status: 'completed', result: `${started.output.length} steps` })
  else end({ status: 'failed', error_message: started.error ?? null })
}

/** An agent answers the prompt in a session of its own, on which it can be watched. */
async function runPrompt(world: World, schedule: StoredSchedule, run: StoredRun): Promise<void> {
  const { company_id, project_id = null, name, message, created_by } = schedule
  const conversation = addConversation(world, {
    company_id,
    kind: 'run',
    project_id,
    title: name,
    created_by,
  })
  // The turn needs both the conversation and the question, so they are made in this order.
  const question = addMessage(world, conversation, { role: 'user', content: message ?? '' })
  const turn = openTurn(world, conversation, question)
  // Replaces the random ids from newRun with those of the real conversation, and shares the turn's
  // own steps array, so that the run leads to the session.
  Object.assign(run, {
    session_key: conversation.session_id,
    assistant_message_id: turn.reply.id,
    steps: turn.steps,
  })
  // Announced only now, when the ids are in place for whoever fetches the run on hearing of it.
  announce(world, schedule)
  await answerWith(world, turn, [
    { kind: 'think', text: 'First I look at what has changed since the last run.' },
    tool('read', { path: 'README.md' }, 'Nothing new', { milliseconds: 2500 }),
    tool('grep', { pattern: 'TODO' }, '2 matches', { milliseconds: 2500 }),
    say(usualResult(schedule)),
  ])
  // Any status but done counts as stopped. The result then stays null, as runsOf has set it.
  const isDone = turn.reply.status === 'done'
  Object.assign(run, {
    status: isDone ? 'completed' : 'failed',
    completed_at: isoNow(world),
    ...(isDone ? { result: turn.reply.content } : { error_message: 'The run was stopped.' }),
  })
  announce(world, schedule)
}
