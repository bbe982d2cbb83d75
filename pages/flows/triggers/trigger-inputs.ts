/** What each run of a flow is given, as people enter it: one text for each field. */
import { isFilledText, isRecord } from '@/core/json-record'
import { fromTimeField, toTimeField } from '@/core/time-text'
import {
  describedProperties,
  schemaFieldList,
  schemaFromFieldList,
  schemaProperties,
  schemaTypeOf,
} from '../graph/schema-fields'
import { isExactNumber, readJson, writeText } from '../inputs/json-text'

export interface TriggerInputField {
  name: string
  type: string
  format: string | undefined
  required: boolean
  description: string | undefined
}

type TriggerInputKind = 'date' | 'datetime' | 'boolean' | 'number' | 'json' | 'text'

export function triggerInputFields(stored: unknown): TriggerInputField[] {
  // Older ones list the fields without saying that they do.
  const schema = schemaProperties(stored).length > 0 ? stored : schemaFromFieldList(schemaFieldList(stored))
  // Name, required and description pass through; the property's own schema is read for type and
  // format and then dropped. A property that is no record, such as null, simply has no format.
  return describedProperties(schema).map(({ schema: property, ...field }) => {
    const format = isRecord(property) ? property.format : undefined
    return {
      ...field,
      type: schemaTypeOf(property),
      format: isFilledText(format) ? format.toLowerCase() : undefined,
    }
  })
}

/**
 * Between underscores `day` must stand alone, so `first_day` fits and `birthday` doesn't, while
 * `date` may also begin or end a longer word. Names are lowered first, so `dueDate` fits by its
 * end.
 */
const DATE_NAME = /(?:^|_)(?:date|day)(?:_|$)|date$|^date/
/**
 * `time` counts only with min or max after it: `timeMin` and `time_max` fit, `timeout` doesn't.
 */
const TIME_NAME = /datetime|_at$|timestamp$|time_?(?:min|max)/

/** Fields that don't say that they hold a date often do so by their name. */
export function triggerInputKind({ name, type, format }: TriggerInputField): TriggerInputKind {
  // Format goes before type and type before name, so the guess by name is left to fields that
  // neither of them settles.
  if (format === 'date') return 'date'
  if (format === 'date-time' || format === 'datetime') return 'datetime'
  if (type === 'boolean') return 'boolean'
  if (type === 'number' || type === 'integer') return 'number'
  if (type === 'object' || type === 'array') return 'json'
  if (DATE_NAME.test(name.toLowerCase())) return 'date'
  return TIME_NAME.test(name.toLowerCase()) ? 'datetime' : 'text'
}

export type InputTexts = Readonly<Record<string, string>>

function writeValue(field: TriggerInputField, value: unknown): string {
  const kind = triggerInputKind(field)
  // Null is treated like a missing value. In an optional field it doesn't come back, as an empty
  // text is left out when read.
  if (value === undefined || value === null) return ''
  if (kind === 'boolean') return String(value === true || value === 'true')
  // When `toTimeField` gives no text, the value is kept as it came instead of being lost.
  if (kind === 'datetime' && typeof value === 'string') return toTimeField(value) || value
  // Cuts 2026-03-01T10:30:00Z to 2026-03-01, the form a date input takes.
  if (kind === 'date' && typeof value === 'string') return value.slice(0, 10)
  return writeText(value, 2)
}

/**
 * Each field gets a text, '' if the input lacks it or is no record. Members of the input that no
 * field names are not carried over.
 */
export const writeTriggerInput = (fields: readonly TriggerInputField[], input: unknown): InputTexts =>
  Object.fromEntries(
    fields.map((field) => [
      field.name,
      writeValue(field, isRecord(input) && Object.hasOwn(input, field.name) ? input[field.name] : undefined),
    ]),
  )

/**
 * `readJson` gives back the text itself when it can't read it, so equality means failure. A blank
 * text is fine, as `readValue` makes an empty array or object of it.
 */
export const isUnfinishedJson = (text: string): boolean => text.trim() !== '' && readJson(text) === text

function readValue(field: TriggerInputField, text: string): unknown {
  switch (triggerInputKind(field)) {
    case 'boolean':
      return text === 'true' || text === '1'
    case 'number':
      // `Number` alone would turn a space into 0 and round 12345678901234567890, so such texts
      // stay as typed.
      return isExactNumber(text) ? Number(text) : text
    case 'json':
      if (text.trim() === '') return field.type === 'array' ? [] : {}
      return readJson(text)
    case 'datetime': {
      // Checked before `toISOString`, which throws on an invalid date.
      const date = fromTimeField(text)
      return Number.isNaN(date.getTime()) ? text : date.toISOString()
    }
    default:
      return text
  }
}

/** An optional field that is empty is left out. */
export const readTriggerInput = (
  fields: readonly TriggerInputField[],
  texts: InputTexts,
): Record<string, unknown> =>
  Object.fromEntries(
    fields.flatMap((field) => {
      // Only '' counts as empty: a space typed into an optional text field is kept as its value.
      const text = Object.hasOwn(texts, field.name) ? texts[field.name]! : ''
      return text === '' && !field.required ? [] : [[field.name, readValue(field, text)]]
    }),
  )
