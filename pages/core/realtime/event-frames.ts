import type { JamTranscriptSegment } from '../endpoints/jams'
import { isFilledText, textOf, withoutNulls } from '../json-record'
import type { AgentThread, IsoTime, Jam, Project, Topic } from '../records'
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

/** Its project may stand beside it. */
function threadOf({ thread, project_id }: RealtimeFrame): AgentThread | undefined {
  const told = soundThread.one(thread)
  return told && !told.project_id && isFilledText(project_id) ? { ...told, project_id } : told
}

/** A field or an item that is null is a missing one, and records are as sound as those of an answer. */
const soundEvent = (frame: RealtimeFrame): RealtimeFrame => ({
  ...Object.fromEntries(
    Object.entries(frame).flatMap(([name, value]) => (value === null ? [] : [[name, withoutNulls(value)]])),
  ),
  ...('thread' in frame ? { thread: threadOf(frame) } : {}),
  ...('project' in frame ? { project: soundProject.one(frame.project) } : {}),
})
