/**
 * What a failure says for itself, else the given words. What code says that stumbles over an answer helps nobody, nor does
 * the page with which a gateway stands in for the service.
 */
export const messageOf = (thrown: unknown, otherwise: string): string => {
  const own = thrown instanceof Error && !(thrown instanceof TypeError) ? thrown.message : ''
  return own.trim().startsWith('<') ? otherwise : own || otherwise
}
