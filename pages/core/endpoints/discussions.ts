import { at, get, listBelow, post } from './operation'

export interface MessageDiscussion {
  thread_id: string
  project_id: string
  session_id: string
  anchor_thread_id: string
  anchor_message_id: string
  anchor?: {
    role: string
    sender_user_id?: string | null
    sender_name?: string | null
    content: string
  }
  reply_count: number
}

export const discussionsApi = {
  /** The discussion of a message; made when there is none yet. */
  open: (messageId: string) => post<MessageDiscussion>(at`/messages/${messageId}/discussion`),
  listForThread: async (threadId: string) =>
    listBelow('discussions')(await get<MessageDiscussion[] | null>(at`/threads/${threadId}/discussions`))
      .discussions,
  get: (discussionThreadId: string) => get<MessageDiscussion>(at`/threads/${discussionThreadId}/discussion`),
}
