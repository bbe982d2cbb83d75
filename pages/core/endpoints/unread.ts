import { apiRequest } from '../api/fetch'
import { type Abortable, at, get, listed } from './operation'

export interface UnreadEntry {
  thread_key: string
  unread_count: number
  last_read_at: string | null
}

interface AccountOptions extends Abortable {
  token?: string
}

export const unreadApi = {
  summary: () => listed(get<UnreadEntry[]>(at`/unread`)),
  /** For any workspace of any stored account; a workspace switch doesn't cancel it. */
  summaryForCompany: (companyId: string, { token, signal }: AccountOptions = {}) =>
    listed(apiRequest<UnreadEntry[]>({ path: '/unread', companyId, ...(token ? { token } : {}) }, signal)),
  totalUnread: async (companyId: string, options?: AccountOptions) => {
    const entries = await unreadApi.summaryForCompany(companyId, options)
    return entries.reduce((total, entry) => total + Math.max(0, entry.unread_count), 0)
  },
}
