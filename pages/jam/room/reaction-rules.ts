/** Reactions as they travel through a call's media room. Whatever else arrives is none. */
import { isFilledText, parseJsonRecord } from '@/core/json-record'

/**
 * Serves as the picker's order, as the source of the type below and as the list of what is
 * accepted on arrival: an emoji removed here is also refused from senders who still have it.
 */
export const JAM_REACTIONS = ['💖', '👍', '🎉', '👏', '😂', '😮', '😢', '🤔', '👎'] as const
export type JamReactionEmoji = (typeof JAM_REACTIONS)[number]

export const REACTION_TOPIC = 'reaction'

export interface JamReaction {
  type: 'reaction'
  emoji: JamReactionEmoji
  senderIdentity: string
  /** The sender's clock. */
  ts: number
}

export const encodeJamReaction = (reaction: JamReaction): Uint8Array<ArrayBuffer> =>
  new TextEncoder().encode(JSON.stringify(reaction))

/**
 * Text that can't be parsed to a record leaves all fields undefined and fails the check below.
 */
export function decodeJamReaction(bytes: Uint8Array): JamReaction | undefined {
  const { type, emoji: given, senderIdentity, ts } = parseJsonRecord(new TextDecoder().decode(bytes)) ?? {}
  // Returns the list's own element, which gives the unknown value its narrow type without a cast.
  const emoji = JAM_REACTIONS.find((one) => one === given)
  if (type !== 'reaction' || !emoji || !isFilledText(senderIdentity) || typeof ts !== 'number')
    return undefined
  // Built anew from the four checked fields, so extra ones in the message are dropped.
  return { type, emoji, senderIdentity, ts }
}

/** First and last name, without addresses. */
export function shortName(name: string): string {
  // "Ann Marie Lee" becomes "Ann Lee", a single word stays as it is, and a name that is only an
  // email address becomes empty.
  const words = name.split(/\s+/).filter((word) => word && !word.includes('@'))
  return words.length > 1 ? `${words[0]} ${words.at(-1)}` : (words[0] ?? '')
}
