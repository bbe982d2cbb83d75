import { apiFetchWithResponse } from '../api/fetch'
import { form } from './request'

export interface SearchOptions {
  types?: ('thread' | 'message' | 'user')[]
  threadType?: 'topic' | 'agent'
  projectId?: string
  senderUserId?: string
  since?: string
}

export interface SearchResults {
  threads?: Record<string, unknown>[]
  messages?: Record<string, unknown>[]
  users?: Record<string, unknown>[]
  total?: number
}

export const searchApi = {
  /** `degraded`: the service answered from a reduced index. */
  global: async (
    text: string,
    { types = [], threadType, projectId, senderUserId, since }: SearchOptions = {},
  ) => {
    const { data, response } = await apiFetchWithResponse<SearchResults>(
      `/search${form({
        q: text,
        types: types.map((type) => `${type}s`).join(','),
        thread_type: threadType,
        project_id: projectId,
        sender_user_id: senderUserId,
        since,
      })}`,
    )
    return { data, degraded: response.headers.get('X-Search-Degraded') === 'true' }
  },
}
