/*
 * Draws the heading of one schema field: its name, a badge with its type and, where it applies, a
 * mark that it is required.
 */
import { schemaTypeLabel } from '../graph/schema-fields'

const SchemaTypeBadge = ({ schema }: { schema: unknown }) => (
  <span className="shrink-0 rounded border border-border px-1 font-mono text-2xs text-muted-foreground">
    {schemaTypeLabel(schema)}
  </span>
)

interface SchemaFieldHeaderProps {
  name: string
  schema: unknown
  required: boolean
}

/**
 * A long name may break at any character, while the badge keeps its width.
 */
export const SchemaFieldHeader = ({ name, schema, required }: SchemaFieldHeaderProps) => (
  <span className="flex min-w-0 flex-wrap items-baseline gap-x-2 gap-y-0.5">
    <span className="min-w-0 font-mono text-sm wrap-anywhere">{name}</span>
    <SchemaTypeBadge schema={schema} />
    {required && <span className="text-2xs font-medium text-muted-foreground uppercase">required</span>}
  </span>
)
