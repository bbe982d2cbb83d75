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

/** None for an absent or broken text, and for any value but an object. */
export const parseJsonRecord = (text: string | null | undefined): JsonRecord | null => {
  if (!text?.trim()) return null
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : null
  } catch {
    // Half a record is no record.
    return null
  }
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

export const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== ''
