import { apiFetchWithResponse } from '../api/fetch'
import { form } from './operation'

export interface SearchOptions {
  types?: ('thread' | 'message' | 'user')[]
  threadType?: 'topic' | 'agent'
  projectId?: string
  senderUserId?: string
  since?: string
}

export interface SearchHit<Source> {
  id: string
  source: Source
  /** By field: pieces of its text, in which "em" tags surround what was found. */
  highlight?: Partial<Record<keyof Source, string[]>>
}

type Text = string | null

export type ThreadHit = SearchHit<{
  thread_type?: string
  title?: Text
  description?: Text
  project_id?: Text
}>
export type MessageHit = SearchHit<{
  content?: Text
  sender_name?: Text
  sender_user_id?: Text
  thread_id?: Text
}>
export type UserHit = SearchHit<{ name?: Text; email?: Text; profile_image_url?: Text }>

export interface SearchResults {
  threads?: ThreadHit[]
  messages?: MessageHit[]
  users?: UserHit[]
  total?: number
}

/** One that comes without its record is still found: what it matched may say enough. */
const hitsOf = <Source>(hits: SearchHit<Source>[] | null | undefined): SearchHit<Source>[] =>
  (hits ?? []).map((hit) => ({ ...hit, source: hit.source ?? ({} as Source) }))

export const searchApi = {
  /** `degraded`: the service answered from a reduced index. */
  global: async (
    text: string,
    { types = [], threadType, projectId, senderUserId, since }: SearchOptions = {},
  ) => {
    const { data, response } = await apiFetchWithResponse<SearchResults | null>(
      `/search${form({
        q: text,
        types: types.map((type) => `${type}s`).join(','),
        thread_type: threadType,
        project_id: projectId,
        sender_user_id: senderUserId,
        since,
      })}`,
    )
    const found: SearchResults = {
      ...data,
      threads: hitsOf(data?.threads),
      messages: hitsOf(data?.messages),
      users: hitsOf(data?.users),
    }
    return { data: found, degraded: response.headers.get('X-Search-Degraded') === 'true' }
  },
}
