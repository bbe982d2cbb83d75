/*
 * Sends schedule operations to `/schedules` and to the runs nested below it. Listing and reading
 * schedules pass the answer through `soundSchedule`, while create, update and the single-run reads
 * hand the answer on under its declared type. A run is reached through its schedule, so those
 * calls need both ids.
 */
import type { Schedule, ScheduleRun } from '../records'
import { soundSchedule } from '../sound-records'
import type { AgentRunAnswer } from './messages'
import { at, del, form, get, listed, post, put } from './operation'

export interface ScheduleRunHistory {
  /** A message that only calls a tool has no content. */
  messages: { role: string; content?: { text?: string }[] | null }[]
}

export const schedulesApi = {
  list: () => get(at`/schedules`).then(soundSchedule.list),
  create: (schedule: Omit<Schedule, 'id'>) => post<Schedule>(at`/schedules`, schedule),
  get: (scheduleId: string) => get(at`/schedules/${scheduleId}`).then(soundSchedule.answered),
  update: (scheduleId: string, changes: Partial<Schedule>) =>
    put<Schedule>(at`/schedules/${scheduleId}`, changes),
  delete: (scheduleId: string) => del(at`/schedules/${scheduleId}`),
  // Zero means "not given": `||` turns it into undefined before `form` sees it. `listRuns(id, 20)`
  // passes a limit of 20 and no offset.
  listRuns: (scheduleId: string, limit = 0, offset = 0) =>
    listed(
      get<ScheduleRun[]>(
        at`/schedules/${scheduleId}/runs`,
        form({ limit: limit || undefined, offset: offset || undefined }),
      ),
    ),
  getRun: (scheduleId: string, runId: string) => get<ScheduleRun>(at`/schedules/${scheduleId}/runs/${runId}`),
  getRunAgentRun: (scheduleId: string, runId: string) =>
    get<AgentRunAnswer>(at`/schedules/${scheduleId}/runs/${runId}/agent-run`),
  getRunHistory: (scheduleId: string, runId: string) =>
    get<ScheduleRunHistory>(at`/schedules/${scheduleId}/runs/${runId}/history`),
}
