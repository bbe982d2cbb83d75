/**
 * What a failure says for itself, else the given words. What code says that stumbles over an answer helps nobody, nor does
 * a mere status, or the page with which a gateway stands in for the service.
 */
export const messageOf = (thrown: unknown, otherwise: string): string => {
  const isCode = thrown instanceof TypeError || thrown instanceof SyntaxError
  const own = thrown instanceof Error && !isCode ? thrown.message : ''
  return /^\s*<|^HTTP \d+$/.test(own) ? otherwise : own || otherwise
}
