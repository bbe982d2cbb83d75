/*
 * Checks how date chains are read, written in one form, summed up and previewed. The first two
 * tables pass each expression through splitting, parsing and serializing, while previews start
 * from one fixed time. The hoisted block has to run before the imports, as it settles the order of
 * the plugins.
 */
import { expect, it, vi } from 'vitest'
import {
  describeDateTransform,
  isEmptyDateTransform,
  looksLikeDateField,
  parseDateChain,
  previewDateChain,
  serializeDateChain,
  splitVariableExpression,
} from './date-transform'

// Whoever loads the date library first decides in which order its plugins wrap each other.
await vi.hoisted(async () => {
  // A plugin is installed only once, so the later `extend(utc)` in the tested module changes
  // nothing and utc stays the innermost.
  const [{ default: dayjs }, { default: utc }] = await Promise.all([
    import('dayjs'),
    import('dayjs/plugin/utc'),
  ])
  dayjs.extend(utc)
})

const rewritten = (expression: string) => {
  const { path, chain } = splitVariableExpression(expression)
  const transform = parseDateChain(chain)
  return transform && [serializeDateChain(path, transform), describeDateTransform(transform)]
}

// Of two shifts the last one counts, so `sub(3d).add(1.5 Hours,)` leaves `add(1.5h)`. UTC is the
// default zone and vanishes when written.
it.each([
  ['now.add(1h).iso()', 'now.add(1h).iso()', '+1h · ISO'],
  ['now.tz("Europe/Paris").add(2 days)', 'now.add(2d).tz("Europe/Paris")', '+2d · Paris'],
  ['now.subtract( 1 day ) .date', 'now.sub(1d).date()', '−1d · date'],
  ['now.sub(3d).add(1.5 Hours,)', 'now.add(1.5h)', '+1.5h'],
  [
    'steps.a.output.when.add(2h).tz("Europe/Paris").date()',
    'steps.a.output.when.add(2h).tz("Europe/Paris").date()',
    '+2h · Paris · date',
  ],
  ['x.format(\'DD/MM, "YYYY"\')', String.raw`x.format("DD/MM, \"YYYY\"")`, 'custom'],
  [String.raw`x.format("[\\]")`, String.raw`x.format("[\\]")`, 'custom'],
  ['x.tz("UTC")', 'x', ''],
])('writes %s in one form', (expression, written, summary) => {
  expect(rewritten(expression)).toEqual([written, summary])
  // Writing the written form again must change nothing. A bare `x` has no chain to parse, hence
  // the fallback.
  expect(rewritten(written)?.[0] ?? written).toBe(written)
})

// One step that isn't understood rejects the whole chain. `x.date` has no call and is therefore a
// plain field, and `constructor` must not pass as a format through an inherited property.
it.each([
  'x.add(-1d)',
  'x.add(1fortnight)',
  'x.add(1d, 2d)',
  'x.upper()',
  'x.constructor()',
  'x.date',
  'x.tz',
  'x.format("open)',
  '.date()',
  'random(1)',
])('leaves %s to those who wrote it', (expression) => {
  expect(rewritten(expression)).toBeUndefined()
})

it('shows what a date becomes', () => {
  // Late evening in UTC on the last day of July is already August in Paris, so a missed zone shows
  // in the date too.
  const time = new Date('2026-07-31T22:30:00Z')
  const preview = (expression: string) =>
    previewDateChain(parseDateChain(splitVariableExpression(expression).chain)!, time)
  expect(preview('x.add(1.5d)')).toBe('2026-08-02T10:30:00Z')
  expect(preview('x.tz("Europe/Paris")')).toBe('2026-08-01T00:30:00+02:00')
  expect(preview('x.tz("Europe/Paris").datetime()')).toBe('2026-08-01 00:30:00')
  expect(preview('x.unix()')).toBe('1785537000')
  expect(preview('x.tz("Asia/Tokyo").unix()')).toBe('1785537000')
  expect(preview('x.unix_ms()')).toBe('1785537000000')
  // Text in square brackets is literal, so only the second `x` becomes milliseconds.
  expect(preview('x.format("[x] x")')).toBe('x 1785537000000')
  expect(preview('x.format("Do MMM")')).toBe('31st Jul')
  expect(preview('x.tz("Mars/Olympus")')).toBeUndefined()
  // That many weeks exceed what a JavaScript date can hold.
  expect(preview('x.add(99999999999w)')).toBeUndefined()
})

it('knows a date by its name', () => {
  // Only the last name of a path counts, and `at` needs an underscore or an end on both sides,
  // which `format` lacks.
  const names = ['created_at', 'due', 'expiry_date', 'startTime', 'a.updated_at']
  expect(names.every((name) => looksLikeDateField(name, 'string'))).toBe(true)
  expect(['title', 'format', 'at.name'].some((name) => looksLikeDateField(name))).toBe(false)
  expect(looksLikeDateField('due', 'boolean')).toBe(false)
  expect(isEmptyDateTransform({ shift: { amount: 0, unit: 'd' }, timezone: 'UTC' })).toBe(true)
})
