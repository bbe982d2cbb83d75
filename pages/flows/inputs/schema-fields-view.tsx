import { useMemo, useState } from 'react'
import { Button } from '@/ui/button'
import { type SchemaProperty, schemaTypeLabel } from '../graph/schema-fields'
import { type SchemaRow, schemaRows } from './schema-rows'

interface SchemaFieldsViewProps {
  schema?: unknown
  /** Shown for a schema without fields. */
  empty?: string
}

const STEP = 100

/** What a step takes or hands on, to be read. */
export function SchemaFieldsView({ schema, empty = 'No fields defined.' }: SchemaFieldsViewProps) {
  const [most, setMost] = useState(STEP)
  const { rows, hasMore } = useMemo(() => schemaRows(schema, most), [schema, most])
  if (rows.length === 0) return <NoFields>{empty}</NoFields>
  return (
    <ul className="divide-y divide-border rounded-lg border border-border">
      {rows.map((row) => (
        <SchemaFieldRow key={row.path} row={row} />
      ))}
      {hasMore && (
        <li className="p-1.5">
          <Button variant="ghost" size="sm" onClick={() => setMost(most + STEP)}>
            Show more fields
          </Button>
        </li>
      )}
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
