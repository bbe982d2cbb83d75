import type { JamTranscriptSegment } from '../endpoints/jams'
import type { AgentThread, IsoTime, Jam, Project, Topic } from '../records'
import type { RealtimeFrame } from './frame-routes'

/** A frame reaches its callback as it came, so any of its fields may be missing. */
type Event<Fields> = Partial<Fields>

export type ThreadActivityEvent = Event<{
  thread_key: string
  message_id: string
  last_message_at: IsoTime
  sender_user_id: string
  project_id: string
}>
export type ThreadReadEvent = Event<{ thread_key: string; user_id: string; last_read_at: IsoTime }>
export type ThreadRenamedEvent = Event<{ thread_id: string; title: string }>
export type ThreadEvent = Event<{ thread: AgentThread; project_id: string }>
export type ThreadPendingApprovalEvent = Event<{ thread_key: string; pending: boolean; tool_call_id: string }>
export type JamUpdateEvent = Event<
  Pick<Jam, 'anchor_type' | 'anchor_id' | 'status' | 'started_by' | 'started_at'> &
    Pick<Jam, 'participant_count' | 'participants'> & { jam_id: string; left_by: string }
>
export type JamTranscriptEvent = Event<JamTranscriptSegment & { jam_id: string }>
export type ProjectAddedEvent = Event<{ project: Project }>
export type ProjectRemovedEvent = Event<{ project_id: string }>
export type TopicAddedEvent = Event<{ thread: Topic }>
export type TopicRemovedEvent = Event<{ topic_id: string }>
export type JamDeclinedEvent = Event<{ jam_id: string; declined_by: string; declined_by_name: string }>
export type JamRingEvent = Event<Pick<Jam, 'anchor_type' | 'anchor_id'>>

/**
 * Calls the screen's callback for the frame's type, if it has one. A frame that names a workspace is only for
 * screens of that workspace.
 */
export function callBack<Options extends { companyId: string | null | undefined }>(
  frame: RealtimeFrame,
  options: Options,
  callbackNames: Readonly<Record<string, keyof Options>>,
): void {
  if ('company_id' in frame && frame.company_id !== options.companyId) return
  const callback = options[callbackNames[String(frame.type)]!]
  if (typeof callback === 'function') callback(frame)
}
