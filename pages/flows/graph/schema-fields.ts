/** What JSON schemas say of the data that steps take and hand on. They come from tools that anyone may have written. */
import { isFilledText, isRecord, type JsonRecord } from '@/core/json-record'
import { lookUp } from '@/core/look-up'

const DEFINITION = /^#\/(?:\$defs|definitions)\/(.+)$/s
const MAX_REFERENCES = 8

/** Follows references to the definitions of the root schema. */
export function resolveSchemaRef(schema: unknown, root: unknown, depth = 0): unknown {
  if (!isRecord(schema) || !isRecord(root) || depth > MAX_REFERENCES) return schema
  const name = typeof schema['$ref'] === 'string' && DEFINITION.exec(schema['$ref'])?.[1]
  const definitions = root['$defs'] ?? root['definitions']
  const definition = name && isRecord(definitions) ? lookUp(definitions, name) : undefined
  return definition === undefined ? schema : resolveSchemaRef(definition, root, depth + 1)
}

/** The properties with their schemas, in order. */
export const schemaProperties = (schema: unknown): [name: string, schema: unknown][] =>
  isRecord(schema) && isRecord(schema['properties']) ? Object.entries(schema['properties']) : []

/** The names that must be given. A `required` of another form names none. */
const requiredNames = (schema: unknown): ReadonlySet<unknown> =>
  new Set(isRecord(schema) && Array.isArray(schema['required']) ? schema['required'] : [])

/** What a schema says of one of its values. */
export interface SchemaProperty {
  name: string
  schema: unknown
  required: boolean
  description: string | undefined
}

/** The properties with all that is said of them. References are followed where the root is given. */
export function describedProperties(schema: unknown, root?: unknown): SchemaProperty[] {
  const required = requiredNames(schema)
  return schemaProperties(schema).map(([name, unresolved]) => {
    const property = resolveSchemaRef(unresolved, root)
    const description = isRecord(property) ? property['description'] : undefined
    return {
      name,
      schema: property,
      required: required.has(name),
      description: isFilledText(description) ? description : undefined,
    }
  })
}

/** What a value is; of several types the first that isn't null. */
export function schemaTypeOf(schema: unknown): string {
  if (!isRecord(schema)) return 'any'
  const { type } = schema
  const declared = Array.isArray(type) ? (type.find((word) => word !== 'null') ?? 'any') : type
  if (isFilledText(declared)) return declared
  if (schema['properties']) return 'object'
  return schema['items'] ? 'array' : 'any'
}

/** "string[]" */
export function schemaTypeLabel(schema: unknown): string {
  const type = schemaTypeOf(schema)
  if (type !== 'array') return type
  const item = schemaTypeOf((schema as JsonRecord)['items'])
  return item === 'any' ? type : `${item}[]`
}

/** Whether a part of a path counts in a list. */
export const isIndex = (segment: string): boolean => /^\d+$/.test(segment)

/** "results.0.title" reads "results[n].title". */
export const indexPlaceholderLabel = (path: string): string =>
  path
    .split('.')
    .map((segment, place) => (isIndex(segment) ? '[n]' : place ? `.${segment}` : segment))
    .join('')

/** One field that a schema describes, by its path. */
interface SchemaFieldPath {
  path: string
  label: string
  kind: string
}

/** Beyond these, a schema lists what it holds without what lies inside: some grow with each definition they name. */
const MAX_FIELD_PATHS = 10_000
const MAX_FIELD_DEPTH = 64

const isList = (schema: JsonRecord): boolean => schema['type'] === 'array' || Boolean(schema['items'])

/** All fields with those inside them. A definition that holds itself is named there, and not entered again. */
export function schemaFieldPaths(schema: unknown, prefix = '', root: unknown = schema): SchemaFieldPath[] {
  const found: SchemaFieldPath[] = []
  const open = new Set<unknown>()
  const emit = (path: string, kind: string) => {
    found.push({ path, label: indexPlaceholderLabel(path), kind })
  }
  const mayEnter = (schema: unknown) =>
    !open.has(schema) && open.size < MAX_FIELD_DEPTH && found.length < MAX_FIELD_PATHS

  const walk = (unresolved: unknown, path: string, isProperty: boolean) => {
    const schema = resolveSchemaRef(unresolved, root)
    if (isRecord(schema) && isList(schema)) {
      walkList(schema, path || 'items')
      return
    }
    const hasFields = isRecord(schema) && isRecord(schema['properties']) && mayEnter(schema)
    // An item of a list is there by its fields, if it has any.
    if (isProperty || (path && isRecord(schema) && !hasFields)) emit(path, schemaTypeOf(schema))
    if (!hasFields) return
    open.add(schema)
    for (const [name, property] of schemaProperties(schema))
      walk(property, path ? `${path}.${name}` : name, true)
    open.delete(schema)
  }
  const walkList = (schema: JsonRecord, path: string) => {
    emit(path, 'array')
    emit(`${path}.length`, 'number')
    if (!mayEnter(schema)) return
    open.add(schema)
    walk(schema['items'], `${path}.0`, false)
    open.delete(schema)
  }

  walk(schema, prefix, false)
  return found
}

export const OUTPUT_FIELD_TYPES = [
  'string',
  'number',
  'integer',
  'boolean',
  'object',
  'array',
  'any',
] as const
export const OUTPUT_ITEM_TYPES = ['string', 'number', 'integer', 'boolean', 'object', 'any'] as const

export type FieldType = (typeof OUTPUT_FIELD_TYPES)[number]
export type ItemType = (typeof OUTPUT_ITEM_TYPES)[number]

/** A field of a structure that people put together. */
export interface SchemaField {
  name: string
  type: FieldType
  required: boolean
  description?: string | undefined
  /** Only of lists; texts when it is missing. */
  itemType?: ItemType | undefined
  /** Of objects, and of lists of objects. */
  children?: SchemaField[] | undefined
}

const isOneOf = <Word extends string>(words: readonly Word[], value: unknown): value is Word =>
  (words as readonly unknown[]).includes(value)

const isFieldSpec = (value: unknown): boolean =>
  typeof value === 'string' ||
  (isRecord(value) && ['type', 'properties', 'description'].some((key) => Object.hasOwn(value, key)))

/** Also reads what some tools write in place of a schema: a plain record from names to types. */
function looseProperties(schema: JsonRecord): JsonRecord {
  const entries = Object.entries(schema).filter(([key]) => !['type', 'required', 'description'].includes(key))
  if (!entries.every(([, value]) => isFieldSpec(value))) return {}
  return Object.fromEntries(
    entries.map(([name, value]) => [name, typeof value === 'string' ? { type: value } : value]),
  )
}

export function schemaFieldList(schema: unknown): SchemaField[] {
  if (!isRecord(schema)) return []
  const required = requiredNames(schema)
  const properties = isRecord(schema['properties']) ? schema['properties'] : looseProperties(schema)
  return Object.entries(properties).map(([name, property]) =>
    propertySchemaToField(name, property, required.has(name)),
  )
}

const isObjectSchema = (schema: unknown): boolean =>
  isRecord(schema) && (schema['type'] === 'object' || (!schema['type'] && isRecord(schema['properties'])))

function propertySchemaToField(name: string, schema: unknown, required: boolean): SchemaField {
  if (!isRecord(schema)) return { name, type: 'any', required }
  const { type, items, description } = schema
  const field = { name, required, ...(isFilledText(description) && { description }) }
  if (isObjectSchema(schema)) return { ...field, type: 'object', children: schemaFieldList(schema) }
  if (type !== 'array') return { ...field, type: isOneOf(OUTPUT_FIELD_TYPES, type) ? type : 'any' }
  if (isRecord(items) && (items['type'] === 'object' || isRecord(items['properties'])))
    return { ...field, type, itemType: 'object', children: schemaFieldList(items) }
  const itemType = isRecord(items) ? items['type'] : undefined
  return { ...field, type, itemType: isOneOf(OUTPUT_ITEM_TYPES, itemType) ? itemType : 'any' }
}

const schemaOfItems = ({ itemType = 'string', children = [] }: SchemaField): JsonRecord => {
  if (itemType === 'object') return schemaFromFieldList(children)
  return itemType === 'any' ? {} : { type: itemType }
}

const schemaOfType = (field: SchemaField): JsonRecord => {
  if (field.type === 'any') return {}
  if (field.type === 'object') return schemaFromFieldList(field.children ?? [])
  return field.type === 'array' ? { type: 'array', items: schemaOfItems(field) } : { type: field.type }
}

const fieldToPropertySchema = (field: SchemaField): JsonRecord => ({
  ...schemaOfType(field),
  ...(field.description && { description: field.description }),
})

/** A field without a name is left out; of two with the same name the later one holds. */
export function schemaFromFieldList(fields: readonly SchemaField[]): JsonRecord {
  const named = fields
    .map((field) => ({ ...field, name: field.name.trim() }))
    .filter(({ name }) => name !== '')
  const required = [...new Set(named.filter((field) => field.required).map(({ name }) => name))]
  return {
    type: 'object',
    properties: Object.fromEntries(named.map((field) => [field.name, fieldToPropertySchema(field)])),
    ...(required.length > 0 && { required }),
  }
}

export function newOutputField(fields: readonly SchemaField[]): SchemaField {
  const names = new Set(fields.map(({ name }) => name))
  let number = 1
  while (names.has(`field_${number}`)) number++
  return { name: `field_${number}`, type: 'string', required: false }
}
