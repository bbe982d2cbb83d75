/** Where one question is answered: by choosing, by typing, or by either. */
import { Check } from 'lucide-react'
import { Checkbox, RadioGroup } from 'radix-ui'
import { markupToPlainText } from '@/core/markup/plain-text'
import { cn } from '@/ui/cn'
import { Input, TextArea } from '@/ui/input'
import type { MentionOptions } from './ask-mentions'
import type { AskAnswerState, AskQuestion } from './ask-payloads'

export const AskOptionIndicator = ({ multiple, checked }: { multiple: boolean; checked: boolean }) => (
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

const optionClass = (checked: boolean, compact: boolean): string =>
  cn(
    'flex w-full min-w-0 items-center gap-2.5 rounded-lg border px-3 text-left transition-colors',
    'not-disabled:hover:bg-hover disabled:opacity-60',
    compact ? 'min-h-7 py-0.5' : 'min-h-9 py-1.5',
    checked ? 'border-primary bg-primary-soft' : 'border-border',
  )

interface AskQuestionInputsProps extends MentionOptions {
  question: AskQuestion
  answer: AskAnswerState
  onChange: (answer: AskAnswerState) => void
  disabled: boolean
  compact: boolean
}

export function AskQuestionInputs(props: AskQuestionInputsProps) {
  const { question, answer, onChange, disabled, compact } = props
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

function Options({
  question: { kind, options },
  answer,
  onChange,
  disabled,
  compact,
  label,
  orgUsers,
  integrationConnections,
}: AskQuestionInputsProps & { label: string }) {
  const { selected } = answer
  const textOf = (option: string) =>
    markupToPlainText(option, { users: orgUsers, connections: integrationConnections })
  const listClass = cn('flex flex-col', compact ? 'gap-1' : 'gap-1.5')
  if (kind === 'single_select') {
    return (
      <RadioGroup.Root
        aria-label={label}
        value={selected[0] ?? ''}
        onValueChange={(option) => onChange({ ...answer, selected: [option] })}
        disabled={disabled}
        className={listClass}
      >
        {options.map((option) => (
          <RadioGroup.Item
            key={option}
            value={option}
            className={optionClass(selected.includes(option), compact)}
          >
            <AskOptionIndicator multiple={false} checked={selected.includes(option)} />
            <span className="min-w-0 flex-1 wrap-anywhere">{textOf(option)}</span>
          </RadioGroup.Item>
        ))}
      </RadioGroup.Root>
    )
  }
  const toggle = (option: string) => {
    const others = selected.filter((one) => one !== option)
    onChange({ ...answer, selected: others.length < selected.length ? others : [...selected, option] })
  }
  return (
    <fieldset aria-label={label} className={listClass}>
      {options.map((option) => {
        const checked = selected.includes(option)
        return (
          <Checkbox.Root
            key={option}
            checked={checked}
            disabled={disabled}
            onCheckedChange={() => toggle(option)}
            className={optionClass(checked, compact)}
          >
            <AskOptionIndicator multiple checked={checked} />
            <span className="min-w-0 flex-1 wrap-anywhere">{textOf(option)}</span>
          </Checkbox.Root>
        )
      })}
    </fieldset>
  )
}
