/*
 * Checks how a schema becomes fields, how each field gets its kind, and how values turn into texts
 * and back. The fields come from `triggerInputFields` rather than being written by hand, so each
 * case also covers the reading of the schema.
 */
import { expect, it } from 'vitest'
import { readTriggerInput, triggerInputFields, triggerInputKind, writeTriggerInput } from './trigger-inputs'

const fieldsOf = (properties: Record<string, unknown>, required?: unknown) =>
  triggerInputFields({ properties, required })

// Names count only where format and type leave it open, so `due_date` stays a boolean. `datetime`
// is a date because the date pattern is tried first and fits its start; `last_datetime_seen` fits
// only the time pattern.
it.each([
  ['start', { type: 'string', format: 'Date' }, 'date'],
  ['start', { format: 'date-time' }, 'datetime'],
  ['due_date', { type: ['null', 'boolean'] }, 'boolean'],
  ['count', { type: 'integer' }, 'number'],
  ['owner', { properties: {} }, 'json'],
  ['datetime', {}, 'date'],
  ['first_day', {}, 'date'],
  ['birthday', {}, 'text'],
  ['created_at', {}, 'datetime'],
  ['last_datetime_seen', {}, 'datetime'],
  ['timeMin', {}, 'datetime'],
  ['name', null, 'text'],
])('asks for %s of %j as %s', (name, schema, kind) => {
  expect(fieldsOf({ [name]: schema }).map(triggerInputKind)).toEqual([kind])
})

// What can't be an exact number comes back as typed: 1e999 would become Infinity and the twenty
// digits would be rounded. 0.30000000000000004 is read, being just how 0.1 + 0.2 prints.
it.each([
  ['number', '12', 12],
  ['integer', '12a', '12a'],
  ['number', ' ', ' '],
  ['number', '1e999', '1e999'],
  ['number', '-01.50e3', -1500],
  ['number', '0.30000000000000004', 0.1 + 0.2],
  ['integer', '12345678901234567890', '12345678901234567890'],
  ['boolean', '1', true],
  ['array', '[1, 2, 3]', [1, 2, 3]],
  ['array', '[1, 9007199254740993]', '[1, 9007199254740993]'],
  ['string', ' 12 ', ' 12 '],
])('reads %s %j as %j', (type, text, value) => {
  expect(readTriggerInput(fieldsOf({ it: { type } }), { it: text })).toEqual({ it: value })
  // Older schemas list their fields alone.
  expect(readTriggerInput(triggerInputFields({ it: { type } }), { it: text })).toEqual({ it: value })
})

it('keeps values of their own kinds, and what can not be read as it was typed', () => {
  // `constructor` is in the schema but not in the input, so it must be left out and not filled
  // with the inherited member.
  const fields = fieldsOf(
    {
      on: { type: 'boolean' },
      count: { type: 'number' },
      rows: { type: 'array' },
      owner: { type: 'object' },
      seen_at: {},
      note: {},
      constructor: {},
    },
    ['on', 'rows', 'note'],
  )
  // A whole minute, since the text holds no seconds and any would be lost on the way back.
  const time = '2026-03-01T10:30:00.000Z'
  const input = { on: true, count: 1.5, rows: [1], owner: { a: 1 }, seen_at: time, note: 'x' }
  const texts = writeTriggerInput(fields, input)
  expect(readTriggerInput(fields, texts)).toEqual(input)
  // The text is in local time, so 10:30 UTC on 1 March can fall on 28 February or 2 March,
  // depending on the zone of the machine.
  expect(texts.seen_at).toMatch(/^2026-0[23]-\d\dT\d\d:\d\d$/)
  // Only the three required fields come back, each with the empty value of its kind.
  expect(readTriggerInput(fields, {})).toEqual({ on: false, rows: [], note: '' })
  expect(readTriggerInput(fields, { count: '1x', owner: '{', seen_at: 'soon' })).toMatchObject({
    count: '1x',
    owner: '{',
    seen_at: 'soon',
  })
})
