import type { JamTranscriptSegment } from '../endpoints/jams'
import { isFilledText, isRecord, numericValue, textOf } from '../json-record'
import { lookUp } from '../look-up'
import type { AgentThread, IsoTime, Jam, JamParticipant, Project, Topic } from '../records'
import { soundProject, soundThread } from '../sound-records'
import type { RealtimeFrame } from './frame-routes'

type ThreadEvent = { thread: AgentThread; project_id: string }
export type AgentActiveEvent = Partial<{ user_ids: string[]; error: unknown }>

export type JamUpdateEvent = Partial<
  Pick<Jam, 'anchor_type' | 'anchor_id' | 'status' | 'started_by' | 'started_at'> &
    Pick<Jam, 'participant_count' | 'participants'> & { jam_id: string; left_by: string }
>

/** What a workspace tells everybody: the fields of each event, by the callback that hears of it. */
export interface CompanyEvents {
  onThreadActivity: {
    thread_key: string
    message_id: string
    last_message_at: IsoTime
    sender_user_id: string
    project_id: string
  }
  onThreadRead: { thread_key: string; user_id: string; last_read_at: IsoTime }
  onThreadRenamed: { thread_id: string; title: string }
  onThreadCreated: ThreadEvent
  onThreadArchived: ThreadEvent
  onThreadRestored: ThreadEvent
  onThreadPendingApproval: { thread_key: string; pending: boolean; tool_call_id: string }
  onJamUpdate: JamUpdateEvent
  onJamTranscript: JamTranscriptSegment & { jam_id: string }
  onRunUpdated: { parent_id: string; kind: string }
  onAgentActive: AgentActiveEvent
}

/** What a workspace tells one user alone. */
export interface UserEvents {
  onProjectAdded: { project: Project }
  onProjectRemoved: { project_id: string }
  onThreadAdded: ThreadEvent
  onTopicAdded: { thread: Topic }
  onTopicRemoved: { topic_id: string }
  onDmAdded: object
  onJamUpdate: JamUpdateEvent
  onJamDeclined: { jam_id: string; declined_by: string; declined_by_name: string }
  onJamRing: Pick<Jam, 'anchor_type' | 'anchor_id'>
  onAgentActive: AgentActiveEvent
  onChromeExecutorStatus: { online: boolean; session_id: string; error: string }
}

/** Any field of a frame may be missing. */
export type EventCallbacks<Events> = {
  [Name in keyof Events]?: (event: Partial<Events[Name]>) => void
}

/** A frame of the type "thread_activity" is for `onThreadActivity`. */
const callbackName = (type: unknown): string =>
  `on${(textOf(type) ?? '').replaceAll(/(?:^|_)([a-z])/g, (_, letter: string) => letter.toUpperCase())}`

/**
 * Calls the screen's callback for a frame, if it has one. A frame that names a workspace is only for screens of that
 * workspace.
 */
export function callBack(frame: RealtimeFrame, screen: { companyId: string | null | undefined }): void {
  if ('company_id' in frame && frame.company_id !== screen.companyId) return
  const hear: unknown = Reflect.get(screen, callbackName(frame.type))
  if (typeof hear === 'function') hear(soundEvent(frame))
}

type Told =
  | CompanyEvents[keyof CompanyEvents]
  | UserEvents[keyof UserEvents]
  | (Project & Topic & JamParticipant)
  | NonNullable<Project['git_binding']>

type NoText<Fields> = Fields extends Fields
  ? { [Name in keyof Fields]-?: NonNullable<Fields[Name]> extends string ? never : Name }[keyof Fields]
  : never

type Read = (value: unknown) => unknown

const flag: Read = (value) => (typeof value === 'boolean' ? value : undefined)
const listOf =
  (read: Read): Read =>
  (value) =>
    Array.isArray(value) ? value.map(read).filter((item) => item !== undefined) : undefined

/** What events and their records tell is a text wherever they tell it, but for these members. */
const OTHERS: Record<NoText<Told>, Read> = {
  thread: (value) => soundThread.one(soundFields(value)),
  project: (value) => soundProject.one(soundFields(value)),
  git_binding: soundFields,
  meta: soundFields,
  participants: listOf(soundFields),
  user_ids: listOf(textOf),
  participant_count: numericValue,
  member_count: numericValue,
  pending: flag,
  online: flag,
  is_final: flag,
  is_personal: flag,
  audio_enabled: flag,
  error: (value) => value ?? undefined,
}

/** A member of another kind than it should be is a missing one, as one that is null. */
function soundFields(record: unknown): RealtimeFrame | undefined {
  if (!isRecord(record)) return undefined
  const fields = Object.entries(record).map(([name, value]) => [
    name,
    (lookUp(OTHERS, name) ?? textOf)(value),
  ])
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

/** The project of a thread may stand beside it. */
function soundEvent(frame: RealtimeFrame): RealtimeFrame {
  const event = soundFields(frame)!
  const { thread, project_id } = event
  const isWithout = isRecord(thread) && !thread.project_id && isFilledText(project_id)
  return isWithout ? { ...event, thread: { ...thread, project_id } } : event
}
