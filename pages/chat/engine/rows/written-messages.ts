/**
 * What people have written here, among the messages of the conversation. It stands there as it was typed until a stored
 * message holds its words: only then is it known to have arrived.
 */
import { deepEqual } from '@/core/deep-equal'
import { extractPiiValues } from '@/core/markup/pii'
import { isUuid } from '@/core/uuid'
import { answersLast } from './assistant-rows'
import type { ChatMessage } from '../message/chat-message'
import { LOCAL_ECHO_PREFIX, repointReplies, settleAnsweredUserMessages } from '../message/message-status'

export interface WrittenMessage {
  /** As it is shown. */
  row: ChatMessage
  payload: { content: string; media?: readonly string[] } | null
  /** How often it has gone out. */
  times: number
  /** What the service had when it went out first. Without it, it can't be stored. */
  sentAfter?: Moment | undefined
  /** It doesn't go out again by itself. */
  hasGivenUp?: boolean
}

/** By what the service had: its clock may be hours off from the user's. */
export interface Moment {
  /** Nothing that is stored later is older. */
  time: number
  /** People's messages that were there already. Their times may still change: as soon as the agent begins with them. */
  ids: string[]
}

/** Whether the user has sent the message from this page: it keeps the name that it had then. */
export const isSentHere = ({ clientId, isUser }: ChatMessage): boolean =>
  isUser && clientId !== undefined && clientId.startsWith(LOCAL_ECHO_PREFIX)

/** Of HTML, which some services leave out, put around a text or escape. What people and files are named by is none. */
const TAG = /(?<!<)<\/?[a-z][^<>]*>(?!>)/g

/** What stays of a text however a service tidies its blanks, quotes, marks, tags and capitals, or escapes them. */
export const lettersOf = (text: string): string =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replaceAll(/&(?:lt|#60|#x3c);/g, '<')
    .replaceAll(/&(?:gt|#62|#x3e);/g, '>')
    .replaceAll(TAG, '')
    .replaceAll(/&#?\w+;|[^\p{L}\p{M}\p{N}]/gu, '') || text.trim()

/** Whether the stored text is what was typed: personal data may be masked in it. */
const isSameText = (typed: string, stored: string): boolean =>
  lettersOf(typed) === lettersOf(stored) || extractPiiValues(typed.trim(), stored.trim()) !== null

/** Unless the message is signed by somebody else. */
export const mayBeBy = (
  author: Partial<Pick<ChatMessage, 'senderUserId' | 'workerName'>>,
  { isUser, senderUserId, workerName }: ChatMessage,
): boolean =>
  isUser &&
  (!(senderUserId || workerName) || senderUserId === author.senderUserId || workerName === author.workerName)

/** Whether the stored message may be the written one, whatever its words are by now. */
export function mayBeCopy({ row, sentAfter }: WrittenMessage, stored: ChatMessage): boolean {
  const { id, timestamp } = stored
  if (!sentAfter || !isUuid(id) || isSentHere(stored)) return false
  return mayBeBy(row, stored) && +timestamp >= sentAfter.time && !sentAfter.ids.includes(id)
}

const holdsWords = ({ payload }: WrittenMessage, { message, media }: ChatMessage): boolean =>
  payload?.content ? isSameText(payload.content, message) : !message && deepEqual(payload?.media, media)

/** Those that are stored, with their copies. Of equal ones, the last has gone out when the others had arrived. */
export function findCopies(
  messages: readonly ChatMessage[],
  written: Iterable<WrittenMessage>,
): [WrittenMessage, ChatMessage][] {
  const found: [WrittenMessage, ChatMessage][] = []
  for (const one of [...written].toReversed()) {
    // One that is known to have arrived keeps its name here. Another window may not know it yet.
    const isKnown = ({ id, clientId }: ChatMessage) => clientId === one.row.id && id !== clientId
    const isCopy = (row: ChatMessage) =>
      found.every(([, taken]) => taken !== row) &&
      (isKnown(row) || (mayBeCopy(one, row) && holdsWords(one, row)))
    const copy = messages.find(isCopy)
    if (copy) found.push([one, copy])
  }
  return found
}

/** The stored copy of the user's own message takes the place of the page's: the drawn row stays the same. */
export function reconcileUserEcho(
  messages: ChatMessage[],
  { row }: WrittenMessage,
  copy: ChatMessage,
): ChatMessage[] {
  const echo = messages.find(({ id }) => id === row.id) ?? row
  const isListed = messages.some(({ id }) => id === copy.id)
  const stored: ChatMessage = {
    ...copy,
    clientId: row.id,
    workerName: copy.workerName || echo.workerName,
    media: copy.media ?? echo.media,
    // Until now the page has guessed whether the agent begins with it or lets it wait.
    status: copy.status ?? echo.status,
    piiValues: extractPiiValues(echo.message, copy.message) ?? undefined,
  }
  const rows = messages
    .filter((message) => !isListed || message !== echo)
    .map((message) => (message.id === (isListed ? copy : echo).id ? stored : message))
  // The answer may have been quicker than its question.
  return settleAnsweredUserMessages(answersLast(repointReplies(rows, row.id, copy.id)))
}
