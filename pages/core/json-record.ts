/** Values that come from outside, where any member may be missing or of another kind. */

export type JsonRecord = Readonly<Record<string, unknown>>

/** No list and not null. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Those of a list, which some services call null while it is empty. Anything else is a failure, and no empty list. */
export function recordsOf<Row>(answer: readonly Row[] | null | undefined): Row[] {
  const rows = answer ?? []
  if (!Array.isArray(rows)) throw new TypeError('The answer is no list.')
  return rows.filter(isRecord) as Row[]
}

/** Shorter texts do no harm. */
const LONG_TEXT = 2000
const MOST_MARKS = 100

/** Some services spell a mark by its number. */
const spelled = (escape: string, code?: string): string => {
  const letter = code === undefined ? '' : String.fromCharCode(Number.parseInt(code, 16))
  return /\p{M}/u.test(letter) ? letter : escape
}

/**
 * What the service sends, in JSON, fit to be shown. A letter may carry any number of accents and other marks, and over
 * tens of thousands a browser stops for minutes, in a message as in a name: so each keeps as many as a script could need.
 */
export function withFewMarks(json: string): string {
  if (json.length < LONG_TEXT) return json
  const text = /\\u(?!00)/i.test(json) ? json.replaceAll(/\\(?:u([\da-f]{4})|.)/gi, spelled) : json
  return text.replaceAll(/\p{M}+/gu, (marks) => marks.slice(0, MOST_MARKS))
}

/** Broken text is worth no more than none. */
function parseJson(text: string | null | undefined): unknown {
  try {
    return JSON.parse(text || 'null')
  } catch {
    return null
  }
}

/** None for an absent or broken text, and for any value but an object. */
export const parseJsonRecord = (text: string | null | undefined): JsonRecord | null => {
  const value = parseJson(text)
  return isRecord(value) ? value : null
}

/** Empty for any value but a list. */
export const parseJsonList = (text: string | null | undefined): unknown[] => {
  const value = parseJson(text)
  return Array.isArray(value) ? value : []
}

/** A text as it stands, also an empty one. */
export const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

/** A text that says something, without the blanks around it. */
export const textValue = (value: unknown): string | undefined => textOf(value)?.trim() || undefined

export const numberValue = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined

/** The same for a number that may also be written as a text. */
export const numericValue = (value: unknown): number | undefined => {
  const text = textValue(value)
  return numberValue(text === undefined ? value : Number(text))
}

/** A list that says nothing of some of its items is one without them. */
export const withoutNulls = (value: unknown): unknown =>
  Array.isArray(value) && value.includes(null) ? value.filter((item) => item !== null) : value

export const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== ''
