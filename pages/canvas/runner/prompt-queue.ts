import { useCallback, useState } from 'react'
import { useTimeout } from '@/core/clock'
import { untilTypingPauses } from '@/core/writing-place'

export type AskPrompt = <Answer>(prompt: () => Promise<Answer>) => Promise<Answer>

/** One question at a time, in the order asked. Those that wait count towards the limit, and so does the one that shows. */
export function createPromptQueue(limit = 5): AskPrompt {
  let counted = 0
  let last: Promise<unknown> = Promise.resolve()
  return async (prompt) => {
    if (counted >= limit) throw new Error('Too many prompts are waiting for an answer')
    counted += 1
    const answer = last.then(prompt)
    // The next one comes whatever becomes of this one.
    last = answer.then(
      () => (counted -= 1),
      () => (counted -= 1),
    )
    return answer
  }
}

/** More in half a minute mean that the canvas takes no refusal for an answer. */
const MOST_REFUSALS = 5
const REFUSALS_COUNT_MS = 30_000

/** Each question covers the page, so nobody would get away from one that comes back for ever. */
export function limitRefusals(ask: AskPrompt, onTooMany: () => void): AskPrompt {
  let refusals: number[] = []
  return (prompt) =>
    ask(async () => {
      if (refusals.length > MOST_REFUSALS) throw new Error('Too many questions were refused')
      const answer = await prompt()
      if (answer !== null && answer !== false) return answer
      const now = Date.now()
      refusals = [...refusals.filter((time) => now - time < REFUSALS_COUNT_MS), now]
      if (refusals.length > MOST_REFUSALS) onTooMany()
      return answer
    })
}

/** A question that shows, with the way back to whoever asked it. */
export interface OpenPrompt<Request, Answer> {
  id: string
  request: Request
  answer: (answer: Answer | null) => void
}

/** A question that a dialog shows until it is answered. */
export function usePrompt<Request, Answer>(): [
  OpenPrompt<Request, Answer> | null,
  (request: Request) => Promise<Answer | null>,
] {
  const [prompt, setPrompt] = useState<OpenPrompt<Request, Answer> | null>(null)
  const open = useCallback(async (request: Request) => {
    await untilTypingPauses()
    return new Promise<Answer | null>((resolve) => {
      const answer = (given: Answer | null) => {
        setPrompt(null)
        resolve(given)
      }
      setPrompt({ id: crypto.randomUUID(), request, answer })
    })
  }, [])
  return [prompt, open]
}

const PROMPT_ARM_DELAY_MS = 500

/** Whether the question has been there long enough: a click that was meant for the canvas can't answer it. */
export function usePromptArmed(prompt: object | null | undefined): boolean {
  const [armed, setArmed] = useState<object | null>(null)
  useTimeout(() => setArmed(prompt ?? null), PROMPT_ARM_DELAY_MS, prompt)
  return Boolean(prompt) && armed === prompt
}
