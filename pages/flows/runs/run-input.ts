/** What a run is started with by hand: one text for each field that the trigger declares. */
import type { FlowTriggerConfig } from '@/core/flow-graph'
import { type SchemaField, schemaFieldList } from '../graph/schema-fields'
import { triggerInputSchema } from '../steps/trigger-kinds'

export const runInputFields = (trigger: FlowTriggerConfig | undefined): SchemaField[] =>
  schemaFieldList(triggerInputSchema(trigger))

/**
 * Both types are read with `Number`, so "1.5" passes for an integer too.
 */
export const isNumeric = ({ type }: SchemaField): boolean => type === 'number' || type === 'integer'

function readValue(field: SchemaField, text: string): unknown {
  if (field.type === 'boolean') return text === 'true' || text === '1'
  // Blank text has to be caught here, since `Number('')` is 0 and an empty field would become a
  // zero.
  if (!isNumeric(field) || text.trim() === '') return text
  const number = Number(text)
  // Text such as "abc" goes on unchanged instead of as NaN.
  return Number.isFinite(number) ? number : text
}

/**
 * Each field gets an entry: without a text, a boolean becomes false and others an empty string.
 */
export const readRunInput = (
  fields: readonly SchemaField[],
  texts: ReadonlyMap<string, string>,
): Record<string, unknown> =>
  Object.fromEntries(fields.map((field) => [field.name, readValue(field, texts.get(field.name) ?? '')]))
