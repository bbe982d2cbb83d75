/** Who is writing in a conversation. */
import { senderKeyOf } from '@/core/accounts/user-key'
import { isRecord, type JsonRecord } from '@/core/json-record'

/** By user id: until when they count as writing, in milliseconds since the epoch. */
type TypingUsers = ReadonlyMap<string, number>

export const NOBODY_TYPING: TypingUsers = new Map()

/** Longer than the pause between two notices of somebody who types on. */
const SHOWN_MS = 5000

/** Answers the very same state when the frame tells nothing new. */
export function typingAfterFrame(
  users: TypingUsers,
  frame: JsonRecord,
  currentUserId: string | null,
  now: number,
): TypingUsers {
  const payload = frame.type === 'message' && isRecord(frame.data) ? frame.data : frame
  const sender = payload.sender_user_id
  if (typeof sender !== 'string' || sender === '' || senderKeyOf(sender) === currentUserId) return users
  if (frame.type === 'typing') return new Map(users).set(sender, now + SHOWN_MS)
  if (payload.role !== 'user' || !users.has(sender)) return users
  return new Map([...users].filter(([id]) => id !== sender))
}

export function stillTyping(users: TypingUsers, now: number): TypingUsers {
  const left = [...users].filter(([, until]) => until > now)
  return left.length === users.size ? users : new Map(left)
}

const MOST_NAMES = 3

interface SentencePart {
  text: string
  isName: boolean
}

export function typingSentence(names: readonly string[]): SentencePart[] {
  if (names.length > MOST_NAMES) return [{ text: 'Several people are typing…', isName: false }]
  const parts = new Intl.ListFormat('en', { type: 'conjunction' })
    .formatToParts(names)
    .map(({ type, value }) => ({ text: value, isName: type === 'element' }))
  return [...parts, { text: names.length === 1 ? ' is typing…' : ' are typing…', isName: false }]
}
