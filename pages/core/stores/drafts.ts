import { createAtomStore } from './atom-store'

export const draftPresenceStore = createAtomStore<{ keysWithDraft: ReadonlySet<string>; reset: () => void }>(
  (setState) => ({ keysWithDraft: new Set(), reset: () => setState({ keysWithDraft: new Set() }) }),
)

/** Removes the drafts of a user who signs out. */
export function clearStoredDrafts(userId: string | undefined): void {
  if (!userId) return
  const prefixes = [`orvel:draft:conv:${userId}:`, 'orvel:draft:new-agent:', 'orvel:draft:new-topic:']
  for (const key of Object.keys(localStorage)) {
    if (prefixes.some((prefix) => key.startsWith(prefix))) localStorage.removeItem(key)
  }
}
