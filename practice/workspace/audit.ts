/** What happened in a workspace, for its activity log. */
import type { Conversation } from './talks/conversation-records'
import { accountOf } from './people/people'
import { isoNow, worldPart } from './world'
import type { World } from './world'

interface AuditEntry {
  '@timestamp': string
  ingested_at: string
  event_type: string
  actor: { type: 'user' | 'worker' | 'workflow' | 'system'; id: string; name: string }
  session_id?: string
  metadata: Record<string, unknown>
}

/** By workspace, oldest first: there may be a million of them. */
const entries = worldPart(() => new Map<string, AuditEntry[]>())

/** Newest first: how many there are that match, and those of one page. */
export function findAuditEntries(
  world: World,
  companyId: string,
  matches: (entry: AuditEntry) => boolean,
  from = 0,
  size = Infinity,
): { hits: AuditEntry[]; total: number } {
  const found = (entries(world).get(companyId) ?? []).filter(matches)
  const end = Math.max(0, found.length - from)
  return { hits: found.slice(Math.max(0, end - size), end).toReversed(), total: found.length }
}

interface Place {
  world: World
  companyId: string
}

function note(
  { world, companyId }: Place,
  entry: Omit<AuditEntry, '@timestamp' | 'ingested_at'>,
  now: string,
): void {
  const known = entries(world).get(companyId) ?? []
  entries(world).set(companyId, known)
  known.push({ '@timestamp': now, ingested_at: now, ...entry })
}

/** Notes that a person did something; `event` is one of the log's dotted names. */
export function noteEvent(
  place: Place & { userId: string },
  event: string,
  metadata: Record<string, unknown> = {},
  now = isoNow(place.world),
): void {
  const { world, userId } = place
  const actor = { type: 'user' as const, id: userId, name: accountOf(world, userId).name }
  note(place, { event_type: event, actor, metadata }, now)
}

/** The same for what an agent did in a conversation. */
export function noteAgentEvent(
  world: World,
  conversation: Conversation,
  event: string,
  metadata: Record<string, unknown>,
  now = isoNow(world),
): void {
  const { id, company_id, project_id, kind, session_id, title } = conversation
  const place = kind === 'topic' ? { title, topic_id: id } : { title, project_id, thread_id: id }
  const actor = { type: 'worker' as const, id: 'orvel', name: 'Orvel' }
  note(
    { world, companyId: company_id },
    { event_type: event, actor, session_id, metadata: { ...metadata, ...place } },
    now,
  )
}
