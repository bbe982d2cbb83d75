/** Branches and remotes are named by the pages and the backend, and stand among git's own arguments. */

/** The trimmed name, or the other one when there is none. Fails for one that git would take for an option. */
export function gitName(kind: 'branch' | 'remote', name: string | undefined, otherwise = ''): string {
  const trimmed = name?.trim() || otherwise
  if (trimmed.startsWith('-')) throw new Error(`invalid ${kind} name: ${trimmed}`)
  return trimmed
}

/** Git keeps branches like files: none can be named like a folder of others. */
export const noRoomFor = (branch: string, other?: string): Error =>
  new Error(
    `"${branch}" can't be pushed beside ${other ? `the branch "${other}"` : 'another branch'}. Choose another name.`,
  )
