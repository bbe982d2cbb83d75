/** What the workspace consumed, and the record of what was done in it. */
import { saveFile } from '../save-file'
import { apiRequestWithResponse } from '../api/fetch'
import { at, form, get, post, query } from './operation'

interface Tokens {
  total_tokens: number
  tokens_in: number
  tokens_out: number
}

export interface UsageStats {
  overview: Tokens & { request_count: number }
  daily: (Tokens & { date: string })[]
  /**
   * `user_id` may be null or missing, so a row needs another key in that case.
   */
  by_user: { user_id?: string | null; user_name?: string; user_email?: string; total_tokens: number }[]
  by_model_type: { model_type: string; total_tokens: number }[]
}

export const usageApi = {
  getStats: (days = 30) => get<UsageStats>(at`/usage/stats`, query({ days })),
}

export interface AuditSearch {
  event_type?: string
  actor_type?: string
  actor_id?: string
  since?: string
  until?: string
  size?: number
  from?: number
}

export interface AuditLogEntry {
  '@timestamp'?: string
  ingested_at?: string
  event_type?: string
  actor?: { type?: string; id?: string; name?: string }
  session_id?: string
  metadata?: Record<string, unknown>
}

/** Whether what happens reaches the log. */
export interface AuditPipelineStatus {
  opensearch_configured: boolean
  healthy: boolean
  problem?: string
}

/**
 * Reads the name up to the next quote: `attachment; filename="may.csv"` gives `may.csv`. A missing
 * header is read as empty text, which doesn't match, so the fixed name at the end is used.
 */
const fileNameOf = (headers: Headers): string =>
  /filename="?([^"]+)/.exec(headers.get('Content-Disposition') ?? '')?.[1] ?? 'orvel-audit.csv'

export const auditLogsApi = {
  // Picks the known filters one by one, so that other properties of the caller's object don't get
  // into the query. Without an argument, all of them are undefined.
  search: ({ event_type, actor_type, actor_id, since, until, size, from }: AuditSearch = {}) =>
    get<{ hits: AuditLogEntry[]; total: number }>(
      at`/logs/search`,
      form({ event_type, actor_type, actor_id, since, until, size, from }),
    ),
  status: () => get<AuditPipelineStatus>(at`/logs/_status`),
  repair: () => post(at`/logs/_repair`),
  // Needs the whole response instead of just its data, because the file name comes from a header.
  // When the request fails, the promise rejects before `saveFile` is reached, and no file is
  // saved.
  exportCsv: async ({ since, until, event_type, actor_type, size }: AuditSearch = {}): Promise<void> => {
    const answer = await apiRequestWithResponse<Blob>({
      path: `/logs/export${form({ since, until, event_type, actor_type, size })}`,
      response: 'blob',
    })
    saveFile(answer.data, fileNameOf(answer.headers))
  },
}
