import { useEffect, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { isUser, userKeyOf } from '@/core/accounts/user-key'
import { isRecord } from '@/core/json-record'
import {
  onStoredElsewhere,
  readStored,
  readStoredRecord,
  writeStored,
  writeStoredValue,
} from '@/core/page-storage'
import { conversationDraftKey, joinTexts, keepUnsentText } from '@/core/stores/drafts'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { useConversationPlace } from '../place/conversation-place'
import type { AskAnswerState } from './ask-payloads'

/** By the place of the question. */
type Answers = Readonly<Record<number, AskAnswerState>>

const isText = (value: unknown): value is string => typeof value === 'string'

const answerOf = (stored: unknown): AskAnswerState => {
  const { selected, customText, textAnswer }: Record<string, unknown> = isRecord(stored) ? stored : {}
  return {
    selected: Array.isArray(selected) ? selected.filter(isText) : [],
    customText: isText(customText) ? customText : '',
    textAnswer: isText(textAnswer) ? textAnswer : '',
  }
}

const useAnswersKey = (toolCallId: string): string | null =>
  conversationDraftKey(userKeyOf(useAuth().dbUser), 'answers', toolCallId)

interface Answering {
  answers: Answers
  /** The place of the question that is shown. */
  step: number
}

/**
 * Tells that the answers are on their way to the agent, or there. It stands apart from them, as they may be written on
 * in another window meanwhile.
 */
const handedInKey = (key: string): string => `${key}:handed-in`

function readAnswering(key: string | null): Answering {
  const { step, ...answers } = key ? readStoredRecord('localStorage', key) : {}
  return {
    answers: Object.fromEntries(
      Object.entries(answers).map(([place, answer]) => [Number(place), answerOf(answer)]),
    ),
    step: typeof step === 'number' ? step : 0,
  }
}

/** What is being answered stays while its card is out of the page: further down, in another conversation, reloaded. */
export function useKeptAnswers(toolCallId: string) {
  const key = useAnswersKey(toolCallId)
  const [answering, setAnswering] = useState(() => readAnswering(key))
  // What is answered in another window goes on here: both write the whole of it. A new step would take the focus.
  useEffect(() => {
    if (!key) return undefined
    const follow = () => setAnswering(({ step }) => ({ ...readAnswering(key), step }))
    return onStoredElsewhere(key, (kept) => kept && follow())
  }, [key])
  const change = (change: Partial<Answering>) => {
    const next = { ...answering, ...change }
    setAnswering(next)
    if (key) writeStoredValue('localStorage', key, { ...next.answers, step: next.step })
  }
  const noteHandedIn = (isHandedIn: boolean) => {
    if (key) writeStored('localStorage', handedInKey(key), isHandedIn ? '1' : null)
  }
  const forget = () => {
    if (key) forgetAnswers(key)
  }
  return { answering, change, noteHandedIn, forget }
}

function forgetAnswers(key: string): void {
  for (const place of [key, handedInKey(key)]) writeStored('localStorage', place, null)
}

/**
 * What was done for an agent that doesn't know yet. It is done once, also where only the answer got lost, and the page
 * was loaded anew since.
 */
export function useDoneOnce<Result>(toolCallId: string, work: () => Promise<Result>): () => Promise<Result> {
  const key = useAnswersKey(toolCallId)
  return async () => {
    const stored = key ? readStoredRecord('localStorage', key) : {}
    if ('done' in stored) return stored.done as Result
    const done = await work()
    if (key) writeStoredValue('localStorage', key, { done: done ?? null })
    return done
  }
}

/**
 * Once the agent has its answer. When it is somebody else's, what was being written here goes on as a message: it
 * waits in the composer of the conversation, and until that is in sight where it was.
 */
export function useAnswersForgotten(policy: ToolCallPolicy, given = ''): void {
  const { tool_call_id, status, decision_by_user_id } = policy
  const key = useAnswersKey(tool_call_id)
  const { draftKey } = useConversationPlace()
  const { dbUser } = useAuth()
  const isNamed = Boolean(decision_by_user_id)
  const isNamedOwn = isUser(dbUser, decision_by_user_id)
  const hasFailed = status === 'failed'
  useEffect(() => {
    if (!key) return
    // Not every service names who has answered.
    const isOwn = !hasFailed && (isNamed ? isNamedOwn : readStored('localStorage', handedInKey(key)) !== null)
    const texts = Object.values(readAnswering(key).answers)
      .flatMap(({ customText, textAnswer }) => [customText.trim(), textAnswer.trim()])
      .filter((text) => !given.includes(text))
    if (texts.length > 0 && !isOwn) {
      if (!draftKey) return
      const text = joinTexts(...texts)
      // Another window may have been first.
      if (!readStored('localStorage', draftKey)?.includes(text)) keepUnsentText(draftKey, text)
    }
    forgetAnswers(key)
  }, [key, draftKey, isNamed, isNamedOwn, hasFailed, given])
}
