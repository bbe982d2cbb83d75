/*
 * Draws a form from a JSON schema and hands each edit up as a new value object. Rows lead to
 * SchemaValueInput, which picks an input by type and, for an object with known properties, leads
 * back to rows one level deeper. Every level merges its change into its own object, so the owner
 * at the top receives the complete value. Numbers, lists and free objects are typed as text and
 * converted on each change; text that can't be converted is kept as it is, so half-written input
 * and references survive.
 */
import { useId, useMemo, useState } from 'react'
import { isFilledText, isRecord, type JsonRecord } from '@/core/json-record'
import { Switch } from '@/ui/choice'
import { Input } from '@/ui/input'
import { Select, SelectItem, SelectItems } from '@/ui/select'
import {
  describedProperties,
  schemaProperties,
  type SchemaProperty,
  schemaTypeLabel,
  schemaTypeOf,
} from '../graph/schema-fields'
import { isTemplate } from '../variables/template-text'
import { isExactNumber, readJson, writeText } from './json-text'
import { NoFields, SchemaFieldHeader } from './schema-fields-view'
import { TemplateInput } from './template-input'
import { useFirstFields } from './use-first-fields'
import { useTypedText } from './use-typed-text'

type FormValue = JsonRecord

interface SchemaInputFormProps {
  schema?: unknown
  value: FormValue
  /**
   * Gets the whole object with one entry replaced. A cleared field leaves its name in there with
   * the value undefined.
   */
  onChange: (value: Record<string, unknown>) => void
  /** The step that the values belong to. */
  nodeId: string
}

/** One field for each value that an action takes. All may refer to earlier steps. */
export const SchemaInputForm = ({ schema, ...form }: SchemaInputFormProps) =>
  schemaProperties(schema).length > 0 ? (
    <SchemaInputRows schema={schema} depth={0} {...form} />
  ) : (
    <NoFields>This action has no inputs.</NoFields>
  )

/**
 * The rest, place, carries nodeId and depth unchanged to each row; only a nested object raises the
 * depth.
 */
function SchemaInputRows({ schema, value, onChange, ...place }: SchemaInputFormProps & { depth: number }) {
  const fields = useMemo(() => describedProperties(schema), [schema])
  const { drawn, more } = useFirstFields(fields)
  return (
    <div className="flex flex-col gap-4">
      {drawn.map(({ name, ...field }) => (
        <SchemaInputRow
          key={name}
          name={name}
          {...field}
          value={Object.hasOwn(value, name) ? value[name] : undefined}
          onChange={(next) => onChange({ ...value, [name]: next })}
          {...place}
        />
      ))}
      {more}
    </div>
  )
}

interface SchemaValueProps {
  name: string
  schema: unknown
  value: unknown
  onChange: (value: unknown) => void
  nodeId: string
  /** 0 for the values of the action itself. */
  depth: number
}

/**
 * Takes off what only the heading shows; the remaining props go to the input as they are.
 */
function SchemaInputRow({ required, description, ...value }: SchemaValueProps & SchemaProperty) {
  const id = useId()
  const { name, schema } = value
  return (
    <fieldset aria-labelledby={id} className="flex min-w-0 flex-col gap-1.5">
      <span id={id}>
        <SchemaFieldHeader name={name} schema={schema} required={required} />
      </span>
      {description && <p className="-mt-0.5 text-sm text-muted-foreground">{description}</p>}
      <SchemaValueInput {...value} />
    </fieldset>
  )
}

/** Deeper objects are written as JSON. */
const DEEPEST_FORM = 6

/**
 * Shown as a placeholder only and never written into the value. Without a default it is undefined,
 * so that a caller can fall back to a hint of its own.
 */
const defaultOf = (schema: unknown): string | undefined =>
  isRecord(schema) && schema.default !== undefined ? writeText(schema.default) : undefined

function SchemaValueInput(props: SchemaValueProps) {
  const { name, schema, value, onChange, nodeId, depth } = props
  const type = schemaTypeOf(schema)
  if (type === 'boolean') {
    const title = isRecord(schema) && isFilledText(schema.title) ? schema.title : name
    return (
      <Switch checked={Boolean(value)} onCheckedChange={onChange}>
        {title}
      </Switch>
    )
  }
  if (type === 'number' || type === 'integer')
    return <NumberValueInput {...props} isWhole={type === 'integer'} />
  if (type === 'object') {
    // An object without known properties has no rows to draw. The depth limit bounds the nesting:
    // rows are drawn at depths 0 to 6, and an object found in a row at depth 6 is edited as JSON.
    if (schemaProperties(schema).length === 0 || depth >= DEEPEST_FORM)
      return <JsonValueInput {...props} isList={false} />
    return (
      <div className="rounded-lg border border-border p-3">
        <SchemaInputRows
          schema={schema}
          value={isRecord(value) ? value : {}}
          onChange={onChange}
          nodeId={nodeId}
          depth={depth + 1}
        />
      </div>
    )
  }
  if (type === 'array') return <JsonValueInput {...props} isList />
  const choices =
    isRecord(schema) && Array.isArray(schema.enum) ? schema.enum.map((member) => writeText(member)) : []
  // A reference isn't one of the choices and the list couldn't show it, so it gets the text field.
  // When the reference is gone, the list returns.
  if (choices.length > 0 && !isTemplate(value))
    return <ChoiceInput name={name} choices={choices} value={value} onChange={onChange} />
  return (
    <TemplateInput
      label={name}
      nodeId={nodeId}
      value={writeText(value)}
      onChange={onChange}
      placeholder={defaultOf(schema)}
    />
  )
}

/**
 * Can't clash with a choice, even one called "none", because choices are known by their places:
 * "0", "1" and so on.
 */
const NONE = 'none'

interface ChoiceInputProps {
  name: string
  choices: readonly string[]
  value: unknown
  onChange: (value: string | undefined) => void
}

/** Choices go by their places: the list reads an empty value as no choice at all. */
function ChoiceInput({ name, choices, value, onChange }: ChoiceInputProps) {
  // Both sides are compared as text, so a stored 2 finds the member 2. A missing value is written
  // as an empty text and would match an empty choice, which is why undefined is checked for
  // separately below.
  const chosen = choices.indexOf(writeText(value))
  return (
    <Select
      label={name}
      value={chosen === -1 || value === undefined ? NONE : String(chosen)}
      onValueChange={(place) => onChange(place === NONE ? undefined : choices[Number(place)])}
    >
      <SelectItem value={NONE}>Select…</SelectItem>
      <SelectItems of={choices.map((choice, place) => [String(place), choice])} />
    </Select>
  )
}

/** A number, a text that refers to one, or what was typed when it is neither. */
function readNumber(text: string, isWhole: boolean): unknown {
  // Number('') is 0, so an emptied field would otherwise become a zero.
  if (text.trim() === '') return undefined
  // Of "1,500" no part alone is what was meant.
  if (!isExactNumber(text)) return text
  // Cuts towards zero: for a whole number "2.7" gives 2 and "-2.7" gives -2. A numeral too long to
  // be kept exactly, such as "12345678901234567890", has already been returned as text.
  return isWhole ? Math.trunc(Number(text)) : Number(text)
}

function NumberValueInput({
  name,
  schema,
  value,
  onChange,
  nodeId,
  isWhole,
}: SchemaValueProps & { isWhole: boolean }) {
  // Once a reference has begun, the field holds chips, and stays while somebody writes in it.
  const [hasReference, setHasReference] = useState(false)
  const { text, type, tidy } = useTypedText(value, writeText, (text) => readNumber(text, isWhole))
  const change = (next: string) => {
    // Goes from false to true and never back while mounted. Deleting the reference therefore
    // doesn't swap the field under the person typing.
    setHasReference(hasReference || isTemplate(next))
    onChange(type(next))
  }
  // The state is set by typing alone, so it also tells when the plain input has just been replaced
  // and the new field has to take over the focus. A value that was a reference from the start
  // doesn't claim it.
  if (hasReference || isTemplate(value)) {
    return (
      <TemplateInput
        label={name}
        nodeId={nodeId}
        value={text}
        onChange={change}
        placeholder={defaultOf(schema) ?? 'number or {{ variable }}'}
        startsFocused={hasReference}
      />
    )
  }
  return (
    <Input
      // A field of type "number" would refuse the braces of a reference.
      inputMode={isWhole ? 'numeric' : 'decimal'}
      aria-label={name}
      value={text}
      placeholder={defaultOf(schema)}
      onChange={({ target }) => change(target.value)}
      onKeyDown={(event) => {
        const step = { ArrowUp: 1, ArrowDown: -1 }[event.key]
        // An empty field counts from 0, so the first ArrowUp gives 1. A value kept as text, such
        // as "1,500", can't be stepped, and the key keeps its usual effect.
        if (!step || typeof (value ?? 0) !== 'number') return
        // The arrows would also move the caret to an end of the text.
        event.preventDefault()
        // Goes through the same path as typing: from 4, ArrowUp makes the text "5", which is read
        // back as the number 5.
        change(String(Number(value ?? 0) + step))
      }}
      onBlur={tidy}
    />
  )
}

/** With a reference in it, a list is filled in as text. */
const readList = (text: string): unknown => (isTemplate(text) ? text : readJson(text))

/** For a list, or an object whose fields nobody knows. */
function JsonValueInput({
  name,
  schema,
  value,
  onChange,
  nodeId,
  isList,
}: SchemaValueProps & { isList: boolean }) {
  // The list ["{{ a }}"] would parse as JSON but stays text because of its reference; {"k": "{{ a
  // }}"} in an object field is parsed, with the reference as a string inside.
  const { text, type } = useTypedText(value, writeText, isList ? readList : readJson)
  const items = isRecord(schema) && schema.items
  return (
    <TemplateInput
      label={name}
      nodeId={nodeId}
      value={text}
      onChange={(next) => onChange(type(next))}
      placeholder={isList ? `[${items ? schemaTypeLabel(items) : ''}]` : '{}'}
      multiline
      rows={isList ? 2 : 3}
    />
  )
}
