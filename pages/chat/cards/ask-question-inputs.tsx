/** Where one question is answered: by choosing, by typing, or by either. */
import { Check } from 'lucide-react'
import { useId, useState } from 'react'
import type { MentionLookups } from '@/core/markup/mention-labels'
import { markupToPlainText } from '@/core/markup/plain-text'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Input, TextArea } from '@/ui/input'
import type { AskAnswerState, AskQuestion } from './ask-payloads'

/**
 * Draws the controls that answer one question: a text area for the text kind, otherwise a list of
 * options with an optional field for own words. The answer isn't held here: each change hands
 * onChange a full copy of the given state with one field replaced. AskQuestionInputs picks the
 * controls and passes its props on to Options, whose only state is how many options are in view.
 * The native inputs there are invisible, so AskOptionIndicator draws their mark.
 */
const AskOptionIndicator = ({ multiple, checked }: { multiple: boolean; checked: boolean }) => (
  <span
    aria-hidden
    className={cn(
      'grid size-4 shrink-0 place-items-center border bg-surface-main',
      multiple ? 'rounded-sm' : 'rounded-full',
      checked ? 'border-primary bg-primary text-primary-foreground' : 'border-border-control',
    )}
  >
    {checked &&
      (multiple ? (
        <Check className="size-3 stroke-3" />
      ) : (
        <span className="size-1.5 rounded-full bg-primary-foreground" />
      ))}
  </span>
)

/**
 * Enabled, disabled and focus looks are read from the input inside through has-*, so they need no
 * arguments. "relative" is what holds that unseen input to its own row.
 */
const optionClass = (checked: boolean, compact: boolean): string =>
  cn(
    'relative flex w-full min-w-0 items-center gap-2.5 rounded-lg border px-3 transition-colors',
    'has-enabled:hover:bg-hover has-disabled:opacity-60 has-focus-visible:outline-2 has-focus-visible:outline-offset-1 has-focus-visible:outline-ring',
    compact ? 'min-h-7 py-0.5' : 'min-h-9 py-1.5',
    checked ? 'border-primary bg-primary-soft' : 'border-border',
  )

interface AskQuestionInputsProps {
  question: AskQuestion
  answer: AskAnswerState
  onChange: (answer: AskAnswerState) => void
  disabled: boolean
  compact: boolean
  names: MentionLookups
}

export function AskQuestionInputs(props: AskQuestionInputsProps) {
  const { question, answer, onChange, disabled, compact } = props
  // An aria-label can hold only plain text, so the markup is taken out.
  const label = markupToPlainText(question.question)
  if (question.kind === 'text') {
    return (
      <TextArea
        aria-label={label}
        placeholder="Type your answer..."
        rows={compact ? 2 : 3}
        disabled={disabled}
        value={answer.textAnswer}
        onChange={({ target }) => onChange({ ...answer, textAnswer: target.value })}
      />
    )
  }
  return (
    <div className={cn('flex flex-col', compact ? 'gap-1' : 'gap-1.5')}>
      <Options {...props} label={label} />
      {question.allow_custom && (
        <Input
          aria-label={`Your own answer: ${label}`}
          placeholder="Or type your own..."
          disabled={disabled}
          value={answer.customText}
          onChange={({ target }) => onChange({ ...answer, customText: target.value })}
        />
      )}
    </div>
  )
}

const FIRST_OPTIONS = 40

function Options({
  question: { kind, options },
  answer,
  onChange,
  disabled,
  compact,
  label,
  names,
}: AskQuestionInputsProps & { label: string }) {
  const { selected } = answer
  // Worked out once, on mounting, so that no chosen option starts out of view. With the last
  // choice at index 57 it is max(40, 58) = 58; with none, findLastIndex gives -1 and 40 stands.
  const [most, setMost] = useState(() =>
    Math.max(FIRST_OPTIONS, 1 + options.findLastIndex((option) => selected.includes(option))),
  )
  // Zero or less when everything is in view: 12 options give -28, and no button is shown.
  const hidden = options.length - most
  // Several questions may be mounted at once; a name for each keeps their radio buttons from
  // acting as one group.
  const name = useId()
  const multiple = kind === 'multi_select'
  const choose = (option: string) => {
    // For a single choice nothing is carried over, so the new option replaces the old. With
    // several, choosing A from ['A', 'B'] leaves ['B'], which is shorter, so A is switched off;
    // choosing C leaves both, and C is added at the end.
    const others = multiple ? selected.filter((one) => one !== option) : []
    onChange({
      ...answer,
      selected: multiple && others.length < selected.length ? others : [...others, option],
    })
  }
  return (
    <>
      <fieldset
        role={multiple ? undefined : 'radiogroup'}
        aria-label={label}
        disabled={disabled}
        className={cn('flex min-w-0 flex-col', compact ? 'gap-1' : 'gap-1.5')}
      >
        {options.slice(0, most).map((option) => {
          // Choices are known by their text, not by their place in the list.
          const checked = selected.includes(option)
          return (
            <label key={option} className={optionClass(checked, compact)}>
              <input
                type={multiple ? 'checkbox' : 'radio'}
                name={name}
                checked={checked}
                onChange={() => choose(option)}
                className="pointer-events-none absolute inset-0 appearance-none outline-none"
              />
              <AskOptionIndicator multiple={multiple} checked={checked} />
              <span className="min-w-0 flex-1 wrap-anywhere">{markupToPlainText(option, names)}</span>
            </label>
          )
        })}
      </fieldset>
      {hidden > 0 && (
        <Button variant="ghost" className="self-start" onClick={() => setMost(most * 4)}>
          Show more options ({hidden.toLocaleString()})
        </Button>
      )}
    </>
  )
}
