/** What was said last in a call, as lines. Speech comes in segments, each of which may still grow. */
import type { JamTranscriptSegment } from '@/core/endpoints/jams'

const MOST_LINES = 4

export interface CaptionLine {
  /** The newest segment's. */
  key: string
  userId: string
  fallbackName: string | undefined
  text: string
  isFinal: boolean
}

type Nullable<Fields> = { [Name in keyof Fields]?: Fields[Name] | null }

export function toCaptionLine(segment: Nullable<JamTranscriptSegment>): CaptionLine {
  const { id, participant_user_id, participant_name, spoken_at, is_final } = segment
  const text = segment.text?.trim() ?? ''
  const fallbackName = participant_name?.trim() || undefined
  // A guest has no account, and is told from others by the name.
  const userId = participant_user_id || fallbackName || ''
  return {
    key: id || `${userId}:${spoken_at ?? ''}:${text}`,
    userId,
    fallbackName,
    text,
    isFinal: is_final ?? true,
  }
}

/** A segment that comes again has grown. What one person says in a row is one line. */
export function joinCaptions(segments: readonly CaptionLine[]): readonly CaptionLine[] {
  const lines: CaptionLine[] = []
  for (const segment of new Map(segments.map((one) => [one.key, one])).values()) {
    if (!segment.text) continue
    const before = lines.at(-1)
    const goesOn = before?.userId === segment.userId
    if (goesOn) lines.pop()
    lines.push(goesOn ? { ...segment, text: `${before.text} ${segment.text}` } : segment)
  }
  return lines.slice(-MOST_LINES)
}

const ADDRESS = /\S+@\S+\.\S+/

/** A name without the e-mail address in it, or what stands before the "@" when there is no other name. */
export function speakerLabel(name: string): string {
  const address = ADDRESS.exec(name)?.[0]
  if (!address) return name.trim() || 'Participant'
  return name.replace(address, '').trim() || address.split('@', 1)[0] || 'Participant'
}
