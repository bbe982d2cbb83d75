import type { ChatMessage } from './chat-message'

/**
 * What each member of a message is: something to see ("content"), what the agent does while it works ("work"), or what
 * is told about the message ("about"). Lists, merges and snapshots ask here, so that none forgets a new member.
 */
const MEMBERS: Readonly<Record<keyof ChatMessage, 'content' | 'work' | 'about'>> = {
  message: 'content',
  media: 'content',
  forwardedFrom: 'content',
  fileConflicts: 'content',
  jamId: 'content',
  jamRecord: 'content',

  streamStatus: 'work',
  activityLabel: 'work',
  agentTrace: 'work',
  toolDetails: 'work',
  plan: 'work',
  subagents: 'work',

  id: 'about',
  clientId: 'about',
  workerId: 'about',
  workerName: 'about',
  timestamp: 'about',
  isUser: 'about',
  status: 'about',
  reactions: 'about',
  senderUserId: 'about',
  senderIconUrl: 'about',
  senderIconEmoji: 'about',
  senderIsAgent: 'about',
  in_reply_to: 'about',
  editedAt: 'about',
  isStreaming: 'about',
  thinkingSteps: 'about',
  thinkingStartTime: 'about',
  thinkingDuration: 'about',
  hasTrace: 'about',
  isToolCall: 'about',
  toolName: 'about',
  piiValues: 'about',
  isError: 'about',
  isUnsent: 'about',
}

const namesOf = (kind: 'content' | 'work') =>
  (Object.keys(MEMBERS) as (keyof ChatMessage)[]).filter((name) => MEMBERS[name] === kind)

const CONTENT = namesOf('content')
const WORK = namesOf('work')

const isFilled = (value: unknown): boolean => {
  if (typeof value === 'string') return value.trim() !== ''
  return Array.isArray(value) ? value.length > 0 : Boolean(value)
}

/** Whether the message has something to see, whatever becomes of the agent's work. */
export const hasContent = (row: ChatMessage): boolean => CONTENT.some((name) => isFilled(row[name]))

/** Whether anything is known of what the agent does. */
export const hasWork = (row: ChatMessage): boolean => WORK.some((name) => isFilled(row[name]))

/** Where the backend keeps the files of an answer apart from its words. */
export const mediaRowId = (id: string): string => `${id}:media`

/** Of an answer that goes on, with what another account of it has told and this one lacks. */
export function withContentOf(
  row: ChatMessage,
  other: ChatMessage,
  listed: readonly ChatMessage[] = [],
): ChatMessage {
  const hasMediaRow = other.media !== undefined && listed.some(({ id }) => id === mediaRowId(row.id))
  const missing = CONTENT.filter(
    (name) => !isFilled(row[name]) && isFilled(other[name]) && !(name === 'media' && hasMediaRow),
  )
  return missing.length === 0
    ? row
    : { ...row, ...Object.fromEntries(missing.map((name) => [name, other[name]])) }
}
