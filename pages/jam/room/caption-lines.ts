/** What was said last in a call, as lines. Speech comes in segments, each of which may still grow. */
import type { JamTranscriptSegment } from '@/core/endpoints/jams'

const MOST_LINES = 4

export interface CaptionLine {
  /** The newest segment's. */
  key: string
  userId: string
  fallbackName: string | undefined
  text: string
  /** The segments before the newest one, which changes no more of them. */
  settledText: string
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
    settledText: '',
    isFinal: is_final ?? true,
  }
}

/** A segment that shows already grows where it stands, also when somebody else speaks at the same time. */
export function mergeCaption(lines: readonly CaptionLine[], line: CaptionLine): readonly CaptionLine[] {
  if (!line.text) return lines
  const known = lines.findIndex(({ key }) => key === line.key)
  const at = known >= 0 ? known : lines.length - 1
  const before = lines[at]
  if (!before || (known < 0 && before.userId !== line.userId)) return [...lines, line].slice(-MOST_LINES)
  const settledText = known >= 0 ? before.settledText : before.text
  const grown = { ...line, settledText, text: `${settledText} ${line.text}`.trim() }
  return [...lines.slice(0, at), grown, ...lines.slice(at + 1)]
}

const ADDRESS = /\S+@\S+\.\S+/

/** A name without the e-mail address in it, or what stands before the "@" when there is no other name. */
export function speakerLabel(name: string): string {
  const address = ADDRESS.exec(name)?.[0]
  if (!address) return name.trim() || 'Participant'
  return name.replace(address, '').trim() || address.split('@', 1)[0] || 'Participant'
}
