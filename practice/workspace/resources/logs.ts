/** The activity log of a workspace: search and export. */
import type { AuditLogEntry } from '@/core/endpoints/usage-logs'

import { findAuditEntries } from '../audit'
import { get, post, Reply } from '../http/call'
import type { CallContext } from '../http/call'
import { requireAdmin } from '../people/people'

const PAGE_SIZE = 50

/**
 * The search and the export both come through here, so the admin check and the filters are the
 * same for each. A filter that is missing or empty in the query lets all values pass, and an entry
 * must satisfy every filter that is set.
 */
function findEntries(context: CallContext, from?: number, size?: number) {
  requireAdmin(context)
  const { world, companyId, query } = context
  const [eventType, actorType, actorId] = ['event_type', 'actor_type', 'actor_id'].map((name) =>
    query.get(name),
  )
  // Date.parse('') gives NaN, which is falsy, so an absent bound is skipped in the test below.
  // Both bounds are inclusive: an entry stamped exactly at since or until stays in.
  const [since, until] = ['since', 'until'].map((name) => Date.parse(query.get(name) ?? ''))
  return findAuditEntries(
    world,
    companyId,
    ({ event_type, actor, '@timestamp': time }) =>
      (!eventType || event_type === eventType) &&
      (!actorType || actor.type === actorType) &&
      (!actorId || actor.id === actorId) &&
      !(since && Date.parse(time) < since) &&
      !(until && Date.parse(time) > until),
    from,
    size,
  )
}

/** Quoted, and never a formula to the program that opens the table. */
const cell = (value: string) => `"${value.replace(/^[=+\-@]/, "'$&").replaceAll('"', '""')}"`

export const logs = [
  get<{ hits: AuditLogEntry[]; total: number }>('/logs/search', (context) => {
    // The fallback stands in only for a parameter that is absent: without size the page holds 50
    // entries, with size=20 it holds 20.
    const numberOf = (name: string, otherwise: number) => Number(context.query.get(name) ?? otherwise)
    return findEntries(context, numberOf('from', 0), numberOf('size', PAGE_SIZE))
  }),

  get<{ opensearch_configured: boolean; healthy: boolean; problem?: string }>('/logs/_status', () => ({
    opensearch_configured: true,
    healthy: true,
  })),

  post('/logs/_repair', () => ({ opensearch_configured: true, healthy: true })),

  get('/logs/export', (context) => {
    // No from or size goes along here, so the extent of the export rests on the defaults of
    // findAuditEntries.
    const rows = findEntries(context).hits.map((entry) =>
      [
        entry['@timestamp'],
        entry.event_type,
        entry.actor.type,
        entry.actor.name,
        JSON.stringify(entry.metadata),
      ]
        .map(cell)
        .join(','),
    )
    // The headings are fixed words without commas or quotes, so they need no cell(); rows end in
    // CRLF, as is usual for CSV.
    const table = ['time,event,actor type,actor,details', ...rows].join('\r\n')
    // The first ten characters of the ISO form are the UTC date, such as 2031-05-09.
    const day = context.world.now().toISOString().slice(0, 10)
    return new Reply(200, table, {
      'Content-Type': 'text/csv; charset=utf-8',
      'Content-Disposition': `attachment; filename="orvel-audit-${day}.csv"`,
    })
  }),
]
