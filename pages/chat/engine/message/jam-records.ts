/** The mark by which a message of the system carries the record of a finished call. */
import { senderKeyOf } from '@/core/accounts/user-key'
import { isRecord, parseJsonRecord } from '@/core/json-record'
import type { JamCallRecord } from './chat-message'

/** On an answer that belongs to a call. */
export const JAM_MARKER = /<!-- jam:([0-9a-f-]{36}) -->/i

export const stripJamMarker = (text: string): string => text.replace(JAM_MARKER, '').trimEnd()

const JAM_RECORD_MARKER = /<!-- jam-record:(\{.*?\}) -->/

const peopleOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string').map(senderKeyOf) : []

export function parseJamRecordMarker(text: string): JamCallRecord | undefined {
  const record = parseJsonRecord(JAM_RECORD_MARKER.exec(text)?.[1])
  if (!isRecord(record) || typeof record.jam_id !== 'string') return undefined
  const { jam_id: jamId, started_by, duration_sec } = record
  return {
    jamId,
    startedBy: typeof started_by === 'string' ? senderKeyOf(started_by) : '',
    participants: peopleOf(record.participants),
    missed: peopleOf(record.missed),
    durationSec: typeof duration_sec === 'number' ? duration_sec : 0,
  }
}

export const stripJamRecordMarker = (text: string): string => text.replace(JAM_RECORD_MARKER, '').trimEnd()
