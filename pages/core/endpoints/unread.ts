/*
 * Fetches unread counts per thread, for the current request context or a named company. Both
 * summaries pass through `counted`, which puts 0 where no number can be read, so that
 * `totalUnread` can add them up. It takes negative counts as 0: 3, -1 and 2 give 5.
 */
import { apiRequest } from '../api/fetch'
import { numericValue, recordsOf } from '../json-record'
import { type Abortable, at, get } from './operation'

export interface UnreadEntry {
  thread_key: string
  unread_count: number
  last_read_at: string | null
}

interface AccountOptions extends Abortable {
  token?: string
}

const counted = (entries: UnreadEntry[] | null): UnreadEntry[] =>
  recordsOf(entries).map((entry) => ({ ...entry, unread_count: numericValue(entry.unread_count) ?? 0 }))

export const unreadApi = {
  summary: () => get<UnreadEntry[] | null>(at`/unread`).then(counted),
  /** For any workspace of any stored account; a workspace switch doesn't cancel it. */
  summaryForCompany: (companyId: string, { token, signal }: AccountOptions = {}) => {
    // An empty token is left out altogether, so the request has no `token` key then.
    const request = { path: '/unread', companyId, ...(token ? { token } : {}) }
    return apiRequest<UnreadEntry[] | null>(request, signal).then(counted)
  },
  totalUnread: async (companyId: string, options?: AccountOptions) => {
    const entries = await unreadApi.summaryForCompany(companyId, options)
    return entries.reduce((total, entry) => total + Math.max(0, entry.unread_count), 0)
  },
}
