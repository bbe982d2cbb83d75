/** What a failure says for itself, else the given words. What code says that stumbles over an answer helps nobody. */
export const messageOf = (thrown: unknown, otherwise: string): string =>
  (thrown instanceof Error && !(thrown instanceof TypeError) && thrown.message) || otherwise
