/** What happened in a workspace, for its activity log. */
import { accountOf } from './people'
import { isoNow, worldPart } from './world'
import type { World } from './world'

export interface AuditEntry {
  '@timestamp': string
  ingested_at: string
  event_type: string
  actor: { type: 'user' | 'worker' | 'workflow' | 'system'; id: string; name: string }
  session_id?: string
  metadata: Record<string, unknown>
}

const entries = worldPart(() => new Map<string, AuditEntry[]>())

/** Newest first. */
export const auditEntries = (world: World, companyId: string): readonly AuditEntry[] =>
  entries(world).get(companyId) ?? []

/** Notes that a person did something; `event` is one of the log's dotted names. */
export function noteEvent(
  { world, companyId, userId }: { world: World; companyId: string; userId: string },
  event: string,
  metadata: Record<string, unknown> = {},
  now = isoNow(world),
): void {
  const entry: AuditEntry = {
    '@timestamp': now,
    ingested_at: now,
    event_type: event,
    actor: { type: 'user', id: userId, name: accountOf(world, userId).name },
    metadata,
  }
  entries(world).set(companyId, [entry, ...auditEntries(world, companyId)])
}
