/** A date may be shifted, moved to a time zone and formatted behind its path: `now.add(1d).tz("Asia/Tokyo").date()`. */
import dayjs from 'dayjs'
import advancedFormat from 'dayjs/plugin/advancedFormat'
import timezonePlugin from 'dayjs/plugin/timezone'
import utcPlugin from 'dayjs/plugin/utc'

dayjs.extend(advancedFormat)
dayjs.extend(utcPlugin)
dayjs.extend(timezonePlugin)

interface ChainStep {
  name: string
  args: readonly string[]
  /** Written with parentheses. */
  call: boolean
}

export const SHIFT_UNITS = {
  s: 'seconds',
  m: 'minutes',
  h: 'hours',
  d: 'days',
  w: 'weeks',
} as const

export type ShiftUnit = keyof typeof SHIFT_UNITS

interface DateFormat {
  label: string
  /** On chips. */
  short: string
  /** For the date library; none for ISO 8601, and for what people write themselves. */
  pattern?: string
}

export const DATE_OUTPUT_FORMATS = {
  iso: { label: 'ISO 8601', short: 'ISO' },
  date: { label: 'Date', short: 'date', pattern: 'YYYY-MM-DD' },
  time: { label: 'Time', short: 'time', pattern: 'HH:mm:ss' },
  datetime: { label: 'Date and time', short: 'date+time', pattern: 'YYYY-MM-DD HH:mm:ss' },
  unix: { label: 'Unix seconds', short: 'unix', pattern: 'X' },
  unix_ms: { label: 'Unix milliseconds', short: 'unix ms', pattern: 'x' },
  custom: { label: 'Custom pattern…', short: 'custom' },
} satisfies Record<string, DateFormat>

export type DateOutputFormat = keyof typeof DATE_OUTPUT_FORMATS

export const DEFAULT_DATE_PATTERN = 'YYYY-MM-DD HH:mm'

export interface DateTransform {
  shift?: { amount: number; unit: ShiftUnit } | undefined
  timezone?: string | undefined
  format?: DateOutputFormat | undefined
  /** Only of the custom format. */
  pattern?: string | undefined
}

interface Read<Value> {
  value: Value
  rest: string
}

/** A text in quotes, in which a backslash takes the next character as it is, or whatever stands before "," or ")". */
function parseChainArg(text: string): Read<string> | undefined {
  if (!text) return undefined
  const quote = text[0]
  if (quote !== '"' && quote !== "'") {
    const end = text.search(/[,)]/)
    const bare = end === -1 ? text : text.slice(0, end)
    return { value: bare.trim(), rest: text.slice(bare.length) }
  }
  let value = ''
  for (let at = 1; at < text.length; at++) {
    if (text[at] === quote) return { value, rest: text.slice(at + 1) }
    if (text[at] === '\\') at++
    value += text[at] ?? ''
  }
  return undefined
}

function parseCallArgs(text: string): Read<string[]> | undefined {
  const value: string[] = []
  let rest = text.slice(1).trimStart()
  while (!rest.startsWith(')')) {
    const arg = parseChainArg(rest)
    if (!arg) return undefined
    value.push(arg.value)
    rest = arg.rest.trimStart()
    if (rest.startsWith(',')) rest = rest.slice(1).trimStart()
    else if (!rest.startsWith(')')) return undefined
  }
  return { value, rest: rest.slice(1) }
}

function parseChainSteps(text: string): ChainStep[] | undefined {
  const steps: ChainStep[] = []
  let rest = text.trim()
  while (rest) {
    const name = /^\.(\w+)\s*/.exec(rest)
    if (!name) return undefined
    rest = rest.slice(name[0].length)
    const call = rest.startsWith('(')
    const args = call ? parseCallArgs(rest) : { value: [], rest }
    if (!args) return undefined
    steps.push({ name: name[1]!, args: args.value, call })
    rest = args.rest.trimStart()
  }
  return steps
}

interface VariableExpression {
  path: string
  chain: readonly ChainStep[]
}

/** A chain begins at the first call: "created_at.date" is a field, "now.add(1d).date" isn't. */
export function splitVariableExpression(expression: string): VariableExpression {
  const whole = expression.trim()
  const head = /^([^(]+)\.\w+\(/.exec(whole)
  const path = head?.[1]!.trim()
  const chain = path && parseChainSteps(whole.slice(head![1]!.length))
  return path && chain && chain.length > 0 ? { path, chain } : { path: whole, chain: [] }
}

const UNIT_WORDS: Record<ShiftUnit, string[]> = {
  s: ['s', 'sec', 'secs', 'second', 'seconds'],
  m: ['m', 'min', 'mins', 'minute', 'minutes'],
  h: ['h', 'hr', 'hrs', 'hour', 'hours'],
  d: ['d', 'day', 'days'],
  w: ['w', 'week', 'weeks'],
}

const unitOfWord = new Map(
  Object.entries(UNIT_WORDS).flatMap(([unit, words]) => words.map((word) => [word, unit as ShiftUnit])),
)

/** "2 days" */
function parseShiftAmount(text: string): { amount: number; unit: ShiftUnit } | undefined {
  const [, amount, word = ''] = /^(\d+(?:\.\d+)?)\s*([a-z]+)$/i.exec(text.trim()) ?? []
  const unit = unitOfWord.get(word.toLowerCase())
  return unit && { amount: Number(amount), unit }
}

/** What a step is called after, but for the one that takes a pattern. */
const isFormatName = (name: string): name is DateOutputFormat =>
  name !== 'custom' && Object.hasOwn(DATE_OUTPUT_FORMATS, name)

/** What one step of a chain does to a date; nothing for a step that does something else. */
function readDateStep({ name, args, call }: ChainStep): DateTransform | undefined {
  const format = name === 'rfc3339' ? 'iso' : name
  if (isFormatName(format)) return { format, pattern: undefined }
  const [arg] = args
  if (!call || arg === undefined || args.length > 1) return undefined
  switch (name) {
    case 'add':
    case 'sub':
    case 'subtract': {
      const shift = parseShiftAmount(arg)
      return shift && { shift: { ...shift, amount: name === 'add' ? shift.amount : -shift.amount } }
    }
    case 'tz':
      return { timezone: arg }
    case 'format':
      return { format: 'custom', pattern: arg }
    default:
      return undefined
  }
}

/** Nothing for a chain that was written by hand for something else. */
export function parseDateChain(chain: readonly ChainStep[]): DateTransform | undefined {
  if (chain.length === 0) return undefined
  const changes = chain.map(readDateStep)
  return changes.every((change) => change !== undefined) ? Object.assign({}, ...changes) : undefined
}

const shiftOf = ({ shift }: DateTransform) => (shift?.amount ? shift : undefined)
const zoneOf = ({ timezone }: DateTransform) => (timezone && timezone !== 'UTC' ? timezone : undefined)

export const isEmptyDateTransform = (transform: DateTransform): boolean =>
  !shiftOf(transform) && !zoneOf(transform) && !transform.format

/** The reader takes the character behind a backslash as it is. */
const quoted = (text: string): string => `"${text.replaceAll(/["\\]/g, String.raw`\$&`)}"`

/** Always in the same order: shift, time zone, format. */
export function serializeDateChain(path: string, transform: DateTransform): string {
  const shift = shiftOf(transform)
  const zone = zoneOf(transform)
  const { format, pattern } = transform
  const steps = [
    shift && `${shift.amount > 0 ? 'add' : 'sub'}(${Math.abs(shift.amount)}${shift.unit})`,
    zone && `tz(${quoted(zone)})`,
    format === 'custom' ? pattern && `format(${quoted(pattern)})` : format && `${format}()`,
  ]
  return [path, ...steps].filter(Boolean).join('.')
}

/** The library counts the seconds of the epoch by the clock of the date's time zone. They are the same everywhere. */
const withEpoch = (pattern: string, time: number): string =>
  pattern.replaceAll(/\[[^\]]*\]|x/gi, (token) => {
    if (token === 'X') return String(Math.floor(time / 1000))
    return token === 'x' ? String(time) : token
  })

const UNIT_SECONDS: Record<ShiftUnit, number> = { s: 1, m: 60, h: 3600, d: 86_400, w: 604_800 }

/** Nothing for a time zone that this platform doesn't know, or a time beyond all calendars. */
export function previewDateChain(transform: DateTransform, time: Date = new Date()): string | undefined {
  const shift = shiftOf(transform)
  const zone = zoneOf(transform)
  const shifted = shift ? shift.amount * UNIT_SECONDS[shift.unit] * 1000 : 0
  let date = dayjs.utc(time.getTime() + shifted)
  if (!date.isValid()) return undefined
  try {
    if (zone) date = date.tz(zone)
  } catch (failure) {
    if (failure instanceof RangeError) return undefined
    throw failure
  }
  const { format, pattern } = transform
  const written: DateFormat | undefined = format && DATE_OUTPUT_FORMATS[format]
  const chosen = format === 'custom' ? pattern : written?.pattern
  return date.format(
    withEpoch(chosen || `YYYY-MM-DDTHH:mm:ss${zone ? 'Z' : '[Z]'}`, time.getTime() + shifted),
  )
}

/** "+2h · Paris · date" */
export function describeDateTransform(transform: DateTransform): string {
  const shift = shiftOf(transform)
  return [
    shift && `${shift.amount > 0 ? '+' : '−'}${Math.abs(shift.amount)}${shift.unit}`,
    zoneOf(transform)?.split('/').at(-1),
    transform.format && DATE_OUTPUT_FORMATS[transform.format].short,
  ]
    .filter(Boolean)
    .join(' · ')
}

const DATE_WORD = /date|time|(?:^|_)(?:at|deadline|due|expiry|expires)(?:_|$)/i

/** Whether a field is probably a date, by its name. */
export const looksLikeDateField = (path: string, kind?: string): boolean =>
  (kind === undefined || ['string', 'number', 'integer'].includes(kind)) &&
  DATE_WORD.test(path.split('.').at(-1)!)

const FEW_TIME_ZONES = [
  'UTC',
  'America/New_York',
  'America/Los_Angeles',
  'Europe/London',
  'Europe/Paris',
  'Asia/Tokyo',
]

export function flowTimeZoneOptions(): string[] {
  const known = Intl.supportedValuesOf?.('timeZone') ?? []
  return known.length > 0 ? known : FEW_TIME_ZONES
}
