/** The questions of an agent, one at a time, and what was answered. */
import { Check, CircleQuestionMark } from 'lucide-react'
import { type ReactNode, useId, useMemo, useRef, useState } from 'react'
import { markupToPlainText } from '@/core/markup/plain-text'
import { messageOf } from '@/core/message-of'
import { useChange } from '@/core/use-change'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { isPolicyAwaitingApproval, mayDecide, policyStatusRank } from '../engine/message/policy'
import { usePolicyCallbacks } from './policy-decisions'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { ASK_RESPONSE_TIMEOUT_MS, respondToAsk } from './ask-answer'
import { AskCardShell, AtWork, longTextClass } from './ask-card-shell'
import { useMentionDisplayLookups } from '../mentions/mention-lookups'
import { renderMentionTokens } from './ask-mentions'
import {
  type AskAnswer,
  type AskQuestion,
  NO_ANSWER,
  parseAskPayload,
  parseAskResultSummary,
  validateAskAnswer,
} from './ask-payloads'
import { AskQuestionInputs } from './ask-question-inputs'
import { useAnswersForgotten, useKeptAnswers } from './kept-answers'
import { ResolvedLine } from './resolved-line'
import { useFailure } from './use-failure'
import { usePolicyAnnouncement } from './use-policy-announcement'

/**
 * Shows an agent's questions one step at a time, sends the answers, and shows the outcome once the
 * request is settled. AskQuestionCard reads the arguments and picks between Outcome, a failure
 * line and Questions. In Questions the answers and the wanted step come from useKeptAnswers, while
 * the sending flag and the two kinds of error belong to the component. Submitting the form runs
 * goOn, which checks the shown question and then either moves one step on or calls submit, which
 * checks them all before sending.
 */
export interface AskQuestionCardProps {
  policy: ToolCallPolicy
  showStatusBadge?: boolean
  compact?: boolean | undefined
}

const KIND_HINTS: Readonly<Record<AskQuestion['kind'], string | undefined>> = {
  single_select: 'Choose one',
  multi_select: 'Choose one or more',
  text: undefined,
}

const askKindHint = (kind: AskQuestion['kind']): string | undefined => KIND_HINTS[kind]

interface OutcomeProps {
  policy: ToolCallPolicy
  questions: readonly AskQuestion[]
}

/** What came of it, whichever card asked. */
function Outcome({ policy, questions }: OutcomeProps) {
  const { status, result_summary } = policy
  const names = useMentionDisplayLookups()
  const pairs = useMemo(
    () => parseAskResultSummary(result_summary, questions) ?? [],
    [result_summary, questions],
  )
  // Must stay above the returns below, as hooks have to run in the same order on every render.
  useAnswersForgotten(policy, pairs.map(({ answer }) => answer).join('\n'))
  // Denied and failed are settled before the pairs are looked at, since any filled summary gives a
  // pair, even one that is no answer.
  if (status === 'denied') return <ResolvedLine outcome="Dismissed" end="refused" />
  if (status === 'failed') return <ResolvedLine outcome="Failed to submit" end="failed" />
  if (pairs.length === 0) return <ResolvedLine outcome="Answered." end="done" />
  // The place is the key because question texts may repeat or be empty.
  return pairs.map(({ question, answer }, place) => (
    <div key={place} className={cn('py-0.5 text-sm wrap-anywhere', longTextClass)}>
      {question.trim() && (
        <p className="text-muted-foreground">{renderMentionTokens(question.trim(), names.users)}</p>
      )}
      <p className="flex items-start gap-1.5 whitespace-pre-line">
        <Check aria-hidden className="mt-0.75 size-3.5 text-success" />
        {markupToPlainText(answer, names)}
      </p>
    </div>
  ))
}

/**
 * Up to this many steps are all mounted, stacked in one grid cell with the others hidden. From 11
 * on only the current one is rendered, so the height may change between steps.
 */
const MOST_STEPS_AT_ONCE = 10

/** A few steps take the room of the largest, so that the buttons below stay where they are. */
const Steps = ({ current, children }: { current: number; children: readonly ReactNode[] }) =>
  children.length === 1 || children.length > MOST_STEPS_AT_ONCE ? (
    children[current]
  ) : (
    <div className="grid">
      {children.map((child, place) => (
        <div
          key={place}
          data-shown={place === current || undefined}
          className="col-start-1 row-start-1 min-w-0"
          style={place === current ? undefined : { visibility: 'hidden' }}
        >
          {child}
        </div>
      ))}
    </div>
  )

/** Whoever goes to another step answers there: the button that brought them may be off. */
function useFocusOnNewStep(step: number) {
  const form = useRef<HTMLFormElement>(null)
  useChange(step, () => {
    // Stacked steps mark the current one with data-shown. A step rendered alone has no such mark,
    // so the whole form is searched.
    const place = form.current?.querySelector('[data-shown]') ?? form.current
    // The option already chosen comes first; otherwise the first field takes the focus.
    const control = place?.querySelector(':checked') ?? place?.querySelector('input, textarea')
    if (control instanceof HTMLElement) control.focus({ preventScroll: true })
  })
  return form
}

/**
 * One list for all renders: a new [] each time would make the memo in Outcome parse the summary
 * again.
 */
const NO_QUESTIONS: readonly AskQuestion[] = []

export function AskQuestionCard(props: AskQuestionCardProps) {
  const { policy } = props
  const { arguments_canonical } = policy
  // Depends on the text alone, so a new policy object with the same arguments keeps the same list
  // of questions.
  const questions = useMemo(() => parseAskPayload({ arguments_canonical }), [arguments_canonical])
  // Uses || because a trimmed text may be empty: a blank question falls back to the summary, and a
  // blank summary to the fixed words.
  const request = questions?.[0]?.question.trim() || policy.summary?.trim() || 'the agent has a question'
  usePolicyAnnouncement(policy, `Waiting for your answer: ${markupToPlainText(request)}`)

  // Tested before the questions are, so a settled request shows its outcome even when its
  // arguments can't be read.
  if (policyStatusRank(policy.status) === 3)
    return <Outcome policy={policy} questions={questions ?? NO_QUESTIONS} />
  if (!questions) {
    const outcome = 'The agent asked a question but the ask payload could not be parsed.'
    return <ResolvedLine outcome={outcome} end="failed" />
  }
  // A component of its own, because its hooks couldn't stand behind the returns above.
  return <Questions {...props} questions={questions} />
}

function Questions({
  policy,
  questions,
  showStatusBadge = true,
  compact = false,
}: AskQuestionCardProps & { questions: readonly AskQuestion[] }) {
  const formId = useId()
  const callbacks = usePolicyCallbacks()
  const names = useMentionDisplayLookups()
  const kept = useKeptAnswers(policy.tool_call_id)
  const { answers, step: wantedStep } = kept.answering
  const [isSubmitting, setSubmitting] = useState(false)
  /** Of the shown answer, and of sending them all. */
  const [mistake, setMistake] = useState<string | null>(null)
  const [failure, setFailure] = useFailure()
  // A mistake in an answer hides a failure of sending while both are set.
  const error = mistake ?? failure

  const last = questions.length - 1
  // On an array, "in" tests the index: with three questions a kept step of 2 stands, while 3 falls
  // back to the last, 2.
  const step = wantedStep in questions ? wantedStep : last
  const isLast = step === last
  const form = useFocusOnNewStep(step)
  const canRespond = mayDecide(policy, 'respond')
  const isExecuting = policy.status === 'executing'
  const isDisabled = !canRespond || isSubmitting
  // The fields also stay in view during execution, though they are off for whoever can't respond.
  const hasInputs = canRespond || isExecuting
  // parseAskPayload never gives an empty list, so there is a question at this step.
  const question = questions[step]!
  // Nothing to read, fill in or report leaves no card. This has to come after the last hook.
  if (!question.question.trim() && !hasInputs && !error) return null

  const check = (place: number) => validateAskAnswer(questions[place]!, answers[place] ?? NO_ANSWER)

  const submit = async () => {
    const values: AskAnswer[] = []
    // Earlier steps are checked again, not just the shown one. The first that fails is brought
    // back into view with its message, and nothing is sent.
    for (const place of questions.keys()) {
      const checked = check(place)
      if (!checked.ok) {
        kept.change({ step: place })
        setMistake(checked.error)
        return
      }
      values.push(checked.answer)
    }
    setSubmitting(true)
    // A lone answer goes out in both forms: 'A' becomes { answer: 'A', answers: ['A'] }. For
    // multi_select the value is itself a list, so answers holds a list within a list.
    const response = values.length === 1 ? { answer: values[0], answers: values } : { answers: values }
    setFailure(null)
    // Set before the wait and taken back on failure, so the mark holds while the request is under
    // way and after it succeeds.
    kept.noteHandedIn(true)
    const failed = await respondToAsk(policy, response, callbacks)
    if (failed) kept.noteHandedIn(false)
    // On either failure the kept answers stay, so the viewer can send them again; only success
    // forgets them.
    if (failed?.isTimeout)
      setFailure(`Request timed out after ${ASK_RESPONSE_TIMEOUT_MS / 1000}s — try again.`)
    else if (failed) setFailure(messageOf(failed.error, 'Failed to submit answer.'))
    else kept.forget()
    setSubmitting(false)
  }
  const goOn = () => {
    const shown = check(step)
    setMistake(shown.ok ? null : shown.error)
    if (!shown.ok) return
    if (isLast) void submit()
    else kept.change({ step: step + 1 })
  }
  const goBack = () => {
    // Both messages go, as they belong to the step or the attempt being left.
    setMistake(null)
    setFailure(null)
    // Can't fall below 0, since the Back button is rendered only when step is above 0.
    kept.change({ step: step - 1 })
  }

  // The badge wins while executing. With neither case true the value is false, which renders
  // nothing.
  const note =
    isExecuting && showStatusBadge ? <AtWork>Submitting</AtWork> : canRespond && 'Paused until you answer'
  return (
    <AskCardShell
      tone="question"
      icon={<CircleQuestionMark />}
      title={
        <Steps current={step}>
          {questions.map((one, place) => (
            <span key={place}>{renderMentionTokens(one.question.trim(), names.users)}</span>
          ))}
        </Steps>
      }
      subtitle={
        canRespond &&
        questions.some(({ kind }) => askKindHint(kind)) && (
          <Steps current={step}>
            {questions.map(({ kind }, place) => (
              <span key={place}>{askKindHint(kind)}</span>
            ))}
          </Steps>
        )
      }
      aside={questions.length > 1 && `${step + 1} of ${questions.length}`}
      progress={questions.length > 1 && canRespond ? { current: step, total: questions.length } : undefined}
      waiting={isPolicyAwaitingApproval(policy) && canRespond}
      note={note}
      error={error}
      actions={
        canRespond && (
          <>
            {step > 0 && (
              <Button variant="ghost" disabled={isDisabled} onClick={goBack}>
                Back
              </Button>
            )}
            <Button
              variant="primary"
              type="submit"
              form={formId}
              busy={isSubmitting}
              disabled={!isSubmitting && (isDisabled || !check(step).ok)}
            >
              {isLast ? 'Submit' : 'Continue'}
            </Button>
          </>
        )
      }
    >
      {hasInputs && (
        <form
          ref={form}
          id={formId}
          className="mt-3"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault()
            goOn()
          }}
        >
          <Steps current={step}>
            {questions.map((one, place) => (
              <AskQuestionInputs
                key={place}
                question={one}
                answer={answers[place] ?? NO_ANSWER}
                onChange={(answer) => kept.change({ answers: { ...answers, [place]: answer } })}
                disabled={isDisabled}
                compact={compact}
                names={names}
              />
            ))}
          </Steps>
        </form>
      )}
    </AskCardShell>
  )
}
