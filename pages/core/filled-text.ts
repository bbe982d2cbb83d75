/** For what comes from outside: an answer, a storage. */
export const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== ''
