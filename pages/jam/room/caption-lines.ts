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

export function toCaptionLine(segment: Partial<JamTranscriptSegment>): CaptionLine {
  const { id, participant_user_id: userId = '', participant_name, spoken_at = '', is_final = true } = segment
  const text = segment.text?.trim() ?? ''
  return {
    key: id || `${userId}:${spoken_at}:${text}`,
    userId,
    fallbackName: participant_name?.trim() || undefined,
    text,
    settledText: '',
    isFinal: is_final,
  }
}

export function mergeCaption(lines: readonly CaptionLine[], line: CaptionLine): readonly CaptionLine[] {
  if (!line.text) return lines
  const last = lines.at(-1)
  const isSameSegment = last?.key === line.key
  if (!last || (!isSameSegment && last.userId !== line.userId)) return [...lines, line].slice(-MOST_LINES)
  const settledText = isSameSegment ? last.settledText : last.text
  return [...lines.slice(0, -1), { ...line, settledText, text: `${settledText} ${line.text}`.trim() }]
}

const ADDRESS = /\S+@\S+\.\S+/

/** A name without the e-mail address in it, or what stands before the "@" when there is no other name. */
export function speakerLabel(name: string): string {
  const address = ADDRESS.exec(name)?.[0]
  if (!address) return name.trim() || 'Participant'
  return name.replace(address, '').trim() || address.split('@', 1)[0] || 'Participant'
}
