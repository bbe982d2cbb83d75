/** What a failure says for itself, else the given words. */
export const messageOf = (thrown: unknown, otherwise: string): string =>
  (thrown instanceof Error && thrown.message) || otherwise
