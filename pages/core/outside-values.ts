/** What a value is that comes from outside: from an answer, a storage, another window. */

export const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** No list and not null. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
