/** What a view has read of the log: from the newest event down, without a gap. */
import type { AuditLogEntry } from '@/core/endpoints/usage-logs'

export interface ReadEvent {
  /** The event itself: it has no id. */
  key: string
  entry: AuditLogEntry
}

export interface ReadEvents {
  events: readonly ReadEvent[]
  /** How many events of the log that are, also where some of them came twice. */
  depth: number
  total: number
}

export const NOTHING_READ: ReadEvents = { events: [], depth: 0, total: 0 }

export interface AuditAnswer {
  hits: readonly AuditLogEntry[]
  total: number
}

function keyed(hits: readonly AuditLogEntry[]): ReadEvent[] {
  const counts = new Map<string, number>()
  return hits.map((entry) => {
    const text = JSON.stringify(entry)
    const count = (counts.get(text) ?? 0) + 1
    counts.set(text, count)
    return { key: `${count} ${text}`, entry }
  })
}

function without(events: readonly ReadEvent[], others: readonly ReadEvent[]): ReadEvent[] {
  const keys = new Set(others.map(({ key }) => key))
  return events.filter(({ key }) => !keys.has(key))
}

/** Puts what has happened since on top. Where more has than an answer holds, the events below are read anew. */
export function withNewest(read: ReadEvents, { hits, total }: AuditAnswer): ReadEvents {
  const newest = keyed(hits)
  const older = without(read.events, newest)
  const known = read.events.length - older.length
  const depth = newest.length - known + (known > 0 ? read.depth : 0)
  return { events: known > 0 ? [...newest, ...older] : newest, depth, total: Math.max(total, depth) }
}

/** What happens while people read moves events that are known onto the next page. */
export function withOlder(read: ReadEvents, { hits, total }: AuditAnswer): ReadEvents {
  const depth = read.depth + hits.length
  return {
    events: [...read.events, ...without(keyed(hits), read.events)],
    // A page without any is the log's end, whatever it has counted.
    depth: hits.length > 0 ? depth : Math.max(total, depth),
    total: Math.max(total, depth),
  }
}
