/** Branches and remotes are named by the pages and the backend, and stand among git's own arguments. */

/** The trimmed name, or the other one when there is none. Fails for one that git would take for an option. */
export function gitName(kind: 'branch' | 'remote', name: string | undefined, otherwise = ''): string {
  const trimmed = name?.trim() || otherwise
  if (trimmed.startsWith('-')) throw new Error(`invalid ${kind} name: ${trimmed}`)
  return trimmed
}
