import type { JsonRecord } from '@/core/json-record'
import {
  describedProperties,
  resolveSchemaRef,
  type SchemaProperty,
  schemaTypeOf,
} from '../graph/schema-fields'

export interface SchemaRow extends SchemaProperty {
  /** Tells it from all others of the schema. */
  path: string
  /** 0 for the fields of the schema itself. */
  depth: number
}

const DEEPEST = 4

/** The schema whose properties are shown below a field: its own, or that of its items. */
function nestedSchema(schema: unknown, root: unknown): unknown {
  const type = schemaTypeOf(schema)
  if (type === 'object') return schema
  const items = type === 'array' ? resolveSchemaRef((schema as JsonRecord).items, root) : undefined
  return schemaTypeOf(items) === 'object' ? items : undefined
}

/** Line by line, so that a schema which grows with each level costs no more than the lines that are read. */
function* walk(schema: unknown, root: unknown, path: string, depth: number): Generator<SchemaRow> {
  for (const property of describedProperties(schema, root)) {
    const row = { ...property, path: `${path}/${property.name}`, depth }
    yield row
    if (depth < DEEPEST) yield* walk(nestedSchema(row.schema, root), root, row.path, depth + 1)
  }
}

/** The first lines of what a schema describes, five levels deep, and whether there are more. */
export function schemaRows(schema: unknown, most: number): { rows: SchemaRow[]; hasMore: boolean } {
  const rows: SchemaRow[] = []
  for (const row of walk(resolveSchemaRef(schema, schema), schema, '', 0)) {
    if (rows.length === most) return { rows, hasMore: true }
    rows.push(row)
  }
  return { rows, hasMore: false }
}
