/*
 * Checks how JSON schemas become field paths, type labels and editable fields, and how edited
 * fields become a schema again. The functions are pure, so each case only compares input with
 * output; the hostile ones guard against endless or exploding walks.
 */
import { describe, expect, it } from 'vitest'
import {
  newOutputField,
  resolveSchemaRef,
  schemaFieldList,
  schemaFieldPaths,
  schemaFromFieldList,
  schemaTypeLabel,
} from './schema-fields'

const text = { type: 'string' }
const objectOf = (properties: Record<string, unknown>) => ({ type: 'object', properties })
/**
 * Drops the label, so that each expected field fits in one string.
 */
const pathsOf = (schema: unknown) => schemaFieldPaths(schema).map(({ path, kind }) => `${path} ${kind}`)

describe('the fields of a schema', () => {
  it('are listed with those inside them', () => {
    const schema = {
      properties: {
        tags: { type: 'array', items: text },
        owner: { $ref: '#/$defs/person' },
        extra: { type: 'object' },
        note: { type: ['null', 'string'] },
      },
      $defs: { person: objectOf({ name: text }) },
    }
    // Depth first, in the order of the properties. A list gives itself, its length and then its
    // item under "0".
    expect(pathsOf(schema)).toEqual([
      'tags array',
      'tags.length number',
      'tags.0 string',
      'owner object',
      'owner.name string',
      'extra object',
      'note string',
    ])
    // A list at the root has no name, so its path starts with "items". Its item is an object with
    // fields and is present only through them: there is no "items.0".
    expect(pathsOf({ items: objectOf({ id: { type: 'integer' } }) })).toEqual([
      'items array',
      'items.length number',
      'items.0.id integer',
    ])
    // A bare value at the root has no path to be listed under, and properties that aren't a record
    // count as none.
    expect([undefined, 'string', text, { properties: [] }].flatMap(pathsOf)).toEqual([])
  })

  it('end where a definition holds itself', () => {
    const person = objectOf({ name: text, boss: { $ref: '#/$defs/person' }, team: { $ref: '#/$defs/team' } })
    const team = { type: 'array', items: { $ref: '#/$defs/person' } }
    // While person is being walked, boss and team.0 resolve to that same object, so both are named
    // but not entered.
    expect(pathsOf({ $ref: '#/$defs/person', $defs: { person, team } })).toEqual([
      'name string',
      'boss object',
      'team array',
      'team.length number',
      'team.0 object',
    ])
  })

  it('come at once from a schema that grows with each definition, and from a wide or a deep one', () => {
    const $defs = Object.fromEntries(
      Array.from({ length: 40 }, (_, level) => {
        // Each level names the next one twice, so a full walk would double 40 times. The limit on
        // found paths stops it from entering more.
        const next = { $ref: `#/$defs/level${level + 1}` }
        return [`level${level}`, objectOf({ left: next, right: next })]
      }),
    )
    // Twice the limit of 10,000 paths. The limit only bars entering, so plain siblings are still
    // listed in full after it is reached.
    const names = Array.from({ length: 20_000 }, (_, index) => `field${index}`)
    const wide = objectOf({
      grows: { $ref: '#/$defs/level0' },
      ...Object.fromEntries(names.map((name) => [name, text])),
    })
    const paths = schemaFieldPaths({ ...wide, $defs }).map(({ path }) => path)
    expect(paths.slice(-names.length)).toEqual(names)

    // Far deeper than the 64 levels that are entered, so the walk ends long before the nesting
    // does.
    let deep: object = text
    for (let level = 0; level < 5000; level++) deep = objectOf({ a: deep })
    expect(schemaFieldPaths(deep).length).toBeGreaterThan(10)
  })

  it('keep their type in a word', () => {
    const schemas = [
      undefined,
      { items: text },
      { type: 'array', items: {} },
      { type: ['null'] },
      { properties: {} },
    ]
    expect(schemas.map(schemaTypeLabel)).toEqual(['any', 'string[]', 'array', 'any', 'object'])
    // Every object inherits "constructor", which must not pass for a definition. A reference that
    // leads nowhere comes back unchanged.
    expect(resolveSchemaRef({ $ref: '#/$defs/constructor' }, { $defs: {} })).toEqual({
      $ref: '#/$defs/constructor',
    })
  })
})

describe('a structure that people put together', () => {
  const schema = {
    type: 'object',
    properties: {
      name: { type: 'string', description: 'Who it is' },
      rows: { type: 'array', items: { ...objectOf({ id: { type: 'integer' } }), required: ['id'] } },
      tags: { type: 'array', items: text },
      list: { type: 'array', items: {} },
      owner: objectOf({}),
      anything: {},
    },
    required: ['name'],
  }

  it('says the same after it was read and written', () => {
    expect(schemaFromFieldList(schemaFieldList(schema))).toEqual(schema)
  })

  it('is also read from a plain record of types', () => {
    expect(schemaFieldList({ name: 'string', age: { type: 'integer' } })).toEqual([
      { name: 'name', type: 'string', required: false },
      { name: 'age', type: 'integer', required: false },
    ])
    // One value that isn't a type or a schema rejects the whole record, and "type" alone is a
    // keyword, not a field.
    expect(
      [{ name: 5 }, { type: 'object' }, null, [text]].flatMap((loose) => schemaFieldList(loose)),
    ).toEqual([])
  })

  it('leaves out fields without a name, and numbers new ones without gaps', () => {
    const fields = [' a ', '', 'field_1', 'field_3'].map((name) => ({
      ...newOutputField([]),
      name,
      required: true,
    }))
    expect(schemaFromFieldList(fields).required).toEqual(['a', 'field_1', 'field_3'])
    // The first free number is taken, so the gap between 1 and 3 is filled before 4 is used.
    expect(newOutputField(fields).name).toBe('field_2')
  })
})
