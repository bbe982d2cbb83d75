/** Fills in what stands between double braces: "Hello {{ trigger.input.name }}, today is {{ now.date() }}". */
import { randomBytes, randomInt } from 'node:crypto'

import dayjs from 'dayjs'
import timezone from 'dayjs/plugin/timezone.js'
import utc from 'dayjs/plugin/utc.js'

import { newId } from '../world'

// The timezone plugin builds on the utc one, and `writeDate` needs both.
dayjs.extend(utc)
dayjs.extend(timezone)

/** What a step can read, by the first word of its path. */
export interface Values {
  now: Date
  input: unknown
  trigger: { input: unknown }
  /** What each step has handed on, by its id. */
  steps: Readonly<Record<string, unknown>>
  store: Readonly<Record<string, unknown>>
  run: { id: string }
  flow: { id: string }
  item?: unknown
  index?: number
  items?: unknown[]
  items_count?: number
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

/**
 * Follows own fields only, so "constructor" finds nothing, and a gap on the way gives undefined
 * instead of an error. List items go by their place, as in `items.0.title`; `length` is read from
 * lists alone.
 */
function valueAt(root: unknown, names: readonly string[]): unknown {
  let value = root
  for (const name of names) {
    if (!isObject(value) || !(name === 'length' ? Array.isArray(value) : Object.hasOwn(value, name)))
      return undefined
    value = value[name]
  }
  return value
}

function readPath(path: string, values: Values): unknown {
  const names = path.split('.')
  if (names[0] === 'steps') {
    const [, id = '', ...rest] = names
    if (id === 'trigger') return valueAt(values.trigger, rest)
    // The word `output` may be left out: `steps.a.output.title` and `steps.a.title` read the same
    // value.
    return valueAt(valueAt(values.steps, [id]), rest[0] === 'output' ? rest.slice(1) : rest)
  }
  return valueAt(values, names)
}

const UNITS = { s: 'second', m: 'minute', h: 'hour', d: 'day', w: 'week' } as const

const FORMATS: Readonly<Record<string, string>> = {
  date: 'YYYY-MM-DD',
  time: 'HH:mm:ss',
  datetime: 'YYYY-MM-DD HH:mm:ss',
}

/** Shifts a date, moves it to a zone and writes it, one call after the other: `.add(1d).tz("Asia/Tokyo").date()`. */
function writeDate(start: unknown, calls: string): string {
  let date = dayjs.utc(start as Date)
  // Order counts. With `.add(1d).tz("Asia/Tokyo").date()`, 20:00 UTC on the 1st becomes 20:00 on
  // the 2nd, then 05:00 on the 3rd in Tokyo, and the 3rd is written. The first call that writes
  // ends the chain; unknown calls are passed over.
  for (const [, name = '', given = ''] of calls.matchAll(/\.(\w+)\(([^)]*)\)/g)) {
    const argument = given.trim().replaceAll(/^["']|["']$/g, '')
    const [, amount, unit] = /^(\d+)\s*([smhdw])/.exec(argument) ?? []
    // A number with a unit makes the call a shift: forward for `add`, back for every other name.
    if (unit) date = date.add(Number(amount) * (name === 'add' ? 1 : -1), UNITS[unit as keyof typeof UNITS])
    else if (name === 'tz') date = date.tz(argument)
    else if (name === 'unix') return String(date.unix())
    else if (name === 'unix_ms') return String(date.valueOf())
    else if (name === 'format') return date.format(argument)
    else if (FORMATS[name]) return date.format(FORMATS[name])
  }
  return date.toISOString()
}

function valueOf(expression: string, values: Values): unknown {
  if (expression === 'uuid') return newId()
  const [, lowest, highest] = /^random\.int\((\d+),\s*(\d+)\)$/.exec(expression) ?? []
  // `randomInt` leaves out its upper end, so one is added: `random.int(1, 6)` can give 6.
  if (lowest !== undefined) return randomInt(Number(lowest), Number(highest) + 1)
  const [, letters] = /^random\.hex\((\d{1,3})\)$/.exec(expression) ?? []
  // Each byte makes two digits, so twice as many as wanted are made and the rest is cut off.
  if (letters !== undefined) return randomBytes(Number(letters)).toString('hex').slice(0, Number(letters))
  // Parts the path from the calls behind it: `now.add(1d).date()` gives `now` and
  // `.add(1d).date()`. An expression of another shape leaves the path empty and ends as undefined.
  const [, path = '', calls] = /^([^(]+?)((?:\.\w+\([^)]*\))*)$/.exec(expression) ?? []
  const value = readPath(path, values)
  // A date without calls is written too, so `now` alone gives an ISO text and never a Date object.
  return calls || value instanceof Date ? writeDate(value, calls ?? '') : value
}

const REFERENCE = /\{\{([^{}]+)\}\}/g

/** What the references of a text stand for, in their order. */
export const valuesIn = (template: string, values: Values): unknown[] =>
  Array.from(template.matchAll(REFERENCE), ([, expression = '']) => valueOf(expression.trim(), values))

const asText = (value: unknown): string =>
  typeof value === 'string' ? value : value === undefined || value === null ? '' : JSON.stringify(value)

/** A text that is one reference becomes the value itself, whatever its kind. */
export function fillIn(template: unknown, values: Values): unknown {
  if (typeof template === 'string') {
    // With 5 as the value, "{{ item }}" stays the number 5, while "No. {{ item }}" becomes the
    // text "No. 5".
    const [whole, expression] = /^\s*\{\{([^{}]+)\}\}\s*$/.exec(template) ?? []
    if (whole !== undefined) return valueOf(expression!.trim(), values)
    // A function is used so that a "$&" within a value stays as it is; in a replacement text it
    // would be expanded.
    return template.replaceAll(REFERENCE, (_, expression: string) =>
      asText(valueOf(expression.trim(), values)),
    )
  }
  if (Array.isArray(template)) return template.map((one) => fillIn(one, values))
  if (!isObject(template)) return template
  // Only values are filled in; field names stay as written.
  return Object.fromEntries(Object.entries(template).map(([name, one]) => [name, fillIn(one, values)]))
}
