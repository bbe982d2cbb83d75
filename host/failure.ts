/** What an operation answers that did not work: a sentence fit to show the user. */
export const failure = (error: string) => ({ success: false, error }) as const

/** Anything can be thrown. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))
