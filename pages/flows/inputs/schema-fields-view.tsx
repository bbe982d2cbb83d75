import { useMemo } from 'react'
import type { JsonRecord } from '@/core/json-record'
import {
  describedProperties,
  resolveSchemaRef,
  type SchemaProperty,
  schemaTypeLabel,
  schemaTypeOf,
} from '../graph/schema-fields'
import { useMoreFields } from './use-first-fields'

interface SchemaRow extends SchemaProperty {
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
function schemaRows(schema: unknown, most: number): { rows: SchemaRow[]; hasMore: boolean } {
  const rows: SchemaRow[] = []
  for (const row of walk(resolveSchemaRef(schema, schema), schema, '', 0)) {
    if (rows.length === most) return { rows, hasMore: true }
    rows.push(row)
  }
  return { rows, hasMore: false }
}

interface SchemaFieldsViewProps {
  schema?: unknown
  /** Shown for a schema without fields. */
  empty?: string
}

/** What a step takes or hands on, to be read. */
export function SchemaFieldsView({ schema, empty = 'No fields defined.' }: SchemaFieldsViewProps) {
  const { most, more } = useMoreFields(100)
  const { rows, hasMore } = useMemo(() => schemaRows(schema, most), [schema, most])
  if (rows.length === 0) return <NoFields>{empty}</NoFields>
  return (
    <ul className="divide-y divide-border rounded-lg border border-border">
      {rows.map((row) => (
        <SchemaFieldRow key={row.path} row={row} />
      ))}
      {hasMore && <li className="p-1.5">{more}</li>}
    </ul>
  )
}

const SchemaFieldRow = ({ row }: { row: SchemaRow }) => (
  <li className="flex px-2.5">
    {Array.from({ length: row.depth }, (_, level) => (
      <span key={level} className="ml-1 w-3 shrink-0 border-l border-border-strong" />
    ))}
    <div className="min-w-0 py-1.5">
      <SchemaFieldHeader {...row} />
      {row.description && <p className="mt-0.5 text-sm text-muted-foreground">{row.description}</p>}
    </div>
  </li>
)

export const NoFields = ({ children }: { children: string }) => (
  <p className="rounded-lg border border-dashed border-border-strong px-3 py-2.5 text-sm text-muted-foreground">
    {children}
  </p>
)

const SchemaTypeBadge = ({ schema }: { schema: unknown }) => (
  <span className="shrink-0 rounded border border-border px-1 font-mono text-2xs text-muted-foreground">
    {schemaTypeLabel(schema)}
  </span>
)

type SchemaFieldHeaderProps = Pick<SchemaProperty, 'name' | 'schema' | 'required'>

export const SchemaFieldHeader = ({ name, schema, required }: SchemaFieldHeaderProps) => (
  <span className="flex min-w-0 flex-wrap items-baseline gap-x-2 gap-y-0.5">
    <span className="min-w-0 font-mono text-sm wrap-anywhere">{name}</span>
    <SchemaTypeBadge schema={schema} />
    {required && <span className="text-2xs font-medium text-muted-foreground uppercase">required</span>}
  </span>
)
