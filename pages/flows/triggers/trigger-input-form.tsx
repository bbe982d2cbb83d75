/*
 * Draws one labelled control for each input field of a run and reports every edit as a whole new
 * record of texts, which the caller holds. All values are strings while they are edited, even that
 * of a switch, and `triggerInputKind` decides which control is drawn. No text is turned into its
 * value here, so half-typed JSON can stay in its box.
 */
import { Switch } from '@/ui/choice'
import { Field } from '@/ui/field'
import { Input, TextArea } from '@/ui/input'
import { useFirstFields } from '../inputs/use-first-fields'
import { type InputTexts, isUnfinishedJson, type TriggerInputField, triggerInputKind } from './trigger-inputs'

interface TriggerInputFormProps {
  fields: readonly TriggerInputField[]
  values: InputTexts
  onChange: (values: InputTexts) => void
}

/** Asks for what a run is given. */
export function TriggerInputForm({ fields, values, onChange }: TriggerInputFormProps) {
  const { drawn, more } = useFirstFields(fields)
  return (
    <div className="flex flex-col gap-3">
      {drawn.map((field) => {
        // The value is looked up below among own members only, so a field named `constructor`
        // starts empty instead of with what objects inherit.
        const { name, type, required, description } = field
        // Shown beside the label, except for JSON, where the type says whether an array or an
        // object is wanted.
        const kind = triggerInputKind(field)
        return (
          <Field
            key={name}
            label={required ? `${name} *` : name}
            aside={<span className="text-xs text-muted-foreground">{kind === 'json' ? type : kind}</span>}
            hint={description}
          >
            <ValueControl
              field={field}
              value={Object.hasOwn(values, name) ? values[name]! : ''}
              onChange={(value) => onChange({ ...values, [name]: value })}
            />
          </Field>
        )
      })}
      {more}
    </div>
  )
}

interface ValueControlProps {
  field: TriggerInputField
  value: string
  onChange: (value: string) => void
}

/**
 * Has no entry for boolean and JSON, which `ValueControl` returns for before it looks here.
 */
const INPUT_TYPES = { date: 'date', datetime: 'datetime-local', number: 'number', text: 'text' }

function ValueControl({ field, value, onChange }: ValueControlProps) {
  const { type, required } = field
  const kind = triggerInputKind(field)
  if (kind === 'boolean') {
    // An untouched switch looks off but its text stays '', not 'false', so an optional one is left
    // out of the input.
    const isOn = value === 'true'
    return (
      <Switch checked={isOn} onCheckedChange={(checked) => onChange(String(checked))}>
        {String(isOn)}
      </Switch>
    )
  }
  if (kind === 'json') {
    // Long numbers are mentioned because `[1, 9007199254740993]` is well-formed and still counts
    // as unfinished: reading it would change the number.
    const example = type === 'array' ? '[1, 2, 3]' : '{"name": "Ada"}'
    // The ref is a new function in each render, so React calls it again and the validity follows
    // the text. An empty message clears it; any other one stops the form from being submitted.
    return (
      <TextArea
        // Said when somebody wants to run with it.
        ref={(field) =>
          field?.setCustomValidity(
            isUnfinishedJson(value) ? `Write it as in ${example}, and very long numbers in quotes.` : '',
          )
        }
        required={required}
        value={value}
        placeholder={type === 'array' ? '[]' : '{}'}
        spellCheck={false}
        onChange={({ target }) => onChange(target.value)}
        className="font-mono text-sm"
      />
    )
  }
  // A number input without `step` accepts whole numbers only, so 1.5 would be invalid. That
  // default is kept for integers alone.
  return (
    <Input
      type={INPUT_TYPES[kind]}
      required={required}
      step={kind === 'number' && type !== 'integer' ? 'any' : undefined}
      value={value}
      onChange={({ target }) => onChange(target.value)}
    />
  )
}
