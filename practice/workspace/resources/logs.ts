/** The activity log of a workspace: search and export. */
import type { AuditEvent } from '@/core/endpoints/usage-logs'

import { auditEntries } from '../audit'
import type { AuditEntry } from '../audit'
import { get, post, Reply } from '../call'
import type { CallContext } from '../call'
import { requireAdmin } from '../people'

const PAGE_SIZE = 50

function findEntries(context: CallContext): AuditEntry[] {
  requireAdmin(context)
  const { world, companyId, query } = context
  const [eventType, actorType, actorId] = ['event_type', 'actor_type', 'actor_id'].map((name) =>
    query.get(name),
  )
  const since = query.get('since') ?? ''
  const until = query.get('until') ?? '9999'
  return auditEntries(world, companyId).filter(
    ({ event_type, actor, '@timestamp': time }) =>
      (!eventType || event_type === eventType) &&
      (!actorType || actor.type === actorType) &&
      (!actorId || actor.id === actorId) &&
      time >= since &&
      time <= until,
  )
}

/** Quoted, and never a formula to the program that opens the table. */
const cell = (value: string) => `"${value.replace(/^[=+\-@]/, "'$&").replaceAll('"', '""')}"`

export const logs = [
  get<{ hits: AuditEvent[]; total: number }>('/logs/search', (context) => {
    const entries = findEntries(context)
    const from = Number(context.query.get('from') ?? 0)
    const size = Number(context.query.get('size') ?? PAGE_SIZE)
    return { hits: entries.slice(from, from + size), total: entries.length }
  }),

  get<{ opensearch_configured: boolean; healthy: boolean; problem?: string }>('/logs/_status', () => ({
    opensearch_configured: true,
    healthy: true,
  })),

  post('/logs/_repair', () => ({ opensearch_configured: true, healthy: true })),

  get('/logs/export', (context) => {
    const rows = findEntries(context).map((entry) =>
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
    const table = ['time,event,actor type,actor,details', ...rows].join('\r\n')
    const day = context.world.now().toISOString().slice(0, 10)
    return new Reply(200, table, {
      'Content-Type': 'text/csv; charset=utf-8',
      'Content-Disposition': `attachment; filename="orvel-audit-${day}.csv"`,
    })
  }),
]
