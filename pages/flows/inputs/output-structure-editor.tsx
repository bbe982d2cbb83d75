/*
 * Edits a list of schema fields, each with a name, a type, a required mark and a description, and
 * calls itself for the fields of objects and of arrays of objects. It keeps no copy of the fields:
 * each change builds a new list from the props and hands it to onChange, and a nested editor's
 * list is put into its parent field on the way up. Rows are known by their places, so the row keys
 * have to be renewed when a rename makes rows go or change places. Long lists are drawn in part,
 * and a field can be added only once all are drawn.
 */
import { ArrowDown, ArrowUp, Plus, Trash2 } from 'lucide-react'
import { Button } from '@/ui/button'
import { Switch } from '@/ui/choice'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import {
  OUTPUT_FIELD_TYPES,
  type FieldType,
  OUTPUT_ITEM_TYPES,
  type ItemType,
  newOutputField,
  type SchemaField,
} from '../graph/schema-fields'
import { KeyInput, useRowKeys } from './key-input'
import { NoFields } from './schema-fields-view'
import { useMoreFields } from './use-first-fields'

interface OutputStructureEditorProps {
  fields: readonly SchemaField[]
  /**
   * Gets the complete list of this level, not the one field that changed.
   */
  onChange: (fields: SchemaField[]) => void
  label?: string
  /** 0 for the structure itself. */
  depth?: number
}

/**
 * Editors exist at depths 0 to 3, so four levels in all. At depth 3 a field can still be made an
 * object, but no editor for its fields appears below it.
 */
const DEEPEST = 3

/**
 * Changes the type and drops what the new one has no use for: an object that becomes a string
 * loses its children. One that becomes an array gets 'string' items but keeps its children, so
 * choosing 'object' as the item type next brings the same fields back.
 */
function withType(field: SchemaField, type: FieldType): SchemaField {
  const { children, itemType, ...rest } = field
  if (type === 'object') return { ...rest, type, children: children ?? [] }
  return type === 'array' ? { ...rest, type, itemType: itemType ?? 'string', children } : { ...rest, type }
}

/**
 * Only object items have fields of their own. Going from 'object' to another item type discards
 * the children, and going back starts with an empty list.
 */
const withItemType = (field: SchemaField, itemType: ItemType): SchemaField => ({
  ...field,
  itemType,
  children: itemType === 'object' ? (field.children ?? []) : undefined,
})

/** Puts together what a step takes or hands on, field by field. */
export function OutputStructureEditor({ fields, onChange, label, depth = 0 }: OutputStructureEditorProps) {
  const { most, setMost, more } = useMoreFields()
  // Names can't serve as keys, as they change with each letter typed. After onMoved all keys of
  // this level differ, so its rows are mounted anew.
  const { keyOf, onMoved } = useRowKeys()
  // Copies the list and leaves the prop as it was; place has to be within the list, or with()
  // throws.
  const replace = (place: number, field: SchemaField) => onChange(fields.with(place, field))
  // Swaps two fields. Both are read from the unchanged list, so neither is lost: in [a, b, c],
  // moving 2 to 1 gives [a, c, b]. The buttons are disabled at the ends, which keeps the target in
  // range.
  const move = (place: number, to: number) =>
    onChange(fields.with(place, fields[to]!).with(to, fields[place]!))
  return (
    <fieldset aria-label={label} className="flex min-w-0 flex-col gap-2">
      {label && <p className="text-sm font-medium">{label}</p>}
      {fields.length === 0 && <NoFields>No fields defined.</NoFields>}
      {fields.slice(0, most).map((field, place) => (
        <div key={keyOf(place)} className="flex flex-col gap-2 rounded-lg border border-border p-2.5">
          <KeyInput
            label="Field name"
            placeholder="field_name"
            name={field.name}
            others={fields.filter((other) => other !== field).map(({ name }) => name)}
            onChange={(name) => replace(place, { ...field, name })}
            onMoved={onMoved}
          />
          <div className="flex flex-wrap items-center gap-1">
            <Select
              label="Type"
              value={field.type}
              onValueChange={(type) => replace(place, withType(field, type))}
              className="w-24"
            >
              <SelectItems of={OUTPUT_FIELD_TYPES} />
            </Select>
            {field.type === 'array' && (
              <Select
                label="Item type"
                value={field.itemType ?? 'string'}
                onValueChange={(type) => replace(place, withItemType(field, type))}
                placeholder="item type"
                className="w-26"
              >
                <SelectItems of={OUTPUT_ITEM_TYPES.map((type) => [type, `${type}[]`])} />
              </Select>
            )}
            <div className="ml-1 text-sm">
              <Switch
                checked={field.required}
                onCheckedChange={(required) => replace(place, { ...field, required })}
              >
                <span title="Required">req</span>
              </Switch>
            </div>
            <span className="ml-auto flex">
              <IconButton
                label="Move up"
                size="sm"
                disabled={place === 0}
                onClick={() => move(place, place - 1)}
              >
                <ArrowUp />
              </IconButton>
              <IconButton
                label="Move down"
                size="sm"
                disabled={place === fields.length - 1}
                onClick={() => move(place, place + 1)}
              >
                <ArrowDown />
              </IconButton>
              <IconButton label="Remove field" size="sm" onClick={() => onChange(fields.toSpliced(place, 1))}>
                <Trash2 />
              </IconButton>
            </span>
          </div>
          <Input
            aria-label="Description"
            value={field.description ?? ''}
            placeholder="Description for the agent (optional)"
            onChange={({ target }) => replace(place, { ...field, description: target.value || undefined })}
          />
          {(field.type === 'object' || (field.type === 'array' && field.itemType === 'object')) &&
            depth < DEEPEST && (
              <OutputStructureEditor
                label={field.type === 'array' ? 'Array item fields' : 'Object fields'}
                fields={field.children ?? []}
                onChange={(children) => replace(place, { ...field, children })}
                depth={depth + 1}
              />
            )}
        </div>
      ))}
      {fields.length > most ? (
        more
      ) : (
        <Button
          variant="ghost"
          icon={<Plus />}
          onClick={() => {
            // Makes room for the new row first. With 20 fields and a limit of 20, the 21st would
            // otherwise stay hidden and this button would give way to the one for more.
            setMost(Math.max(most, fields.length + 1))
            onChange([...fields, newOutputField(fields)])
          }}
          className="self-start"
        >
          Add field
        </Button>
      )}
    </fieldset>
  )
}
