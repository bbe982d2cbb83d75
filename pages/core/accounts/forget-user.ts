/** What a sign-out takes from this device. Whatever is kept for a user lies under a key that names them. */
import { clearChatSnapshots } from '../chat-snapshots'
import { isFilledText } from '../json-record'
import { forgetRecords } from '../page-database'
import { storedKeys, writeStored } from '../page-storage'
import { draftPresenceStore } from '../stores/drafts'
import { authState } from './auth-state'
import { readKnownAccounts } from './known-accounts'

/** What the sign-in itself has stored: which workspaces are open, for one. It tells nothing of anybody's work. */
const OF_THE_SIGN_IN = /^orvel_/

/** Each word by which keys may name the account's user. */
export function namesOf(sessionId: string): readonly string[] {
  const { dbUser, activeAccountSessionId } = authState.getState()
  const known = readKnownAccounts().find((account) => account.sessionId === sessionId)
  const shown = sessionId === activeAccountSessionId ? dbUser : null
  const names = [sessionId, known?.userId, known?.email, shown?.id, shown?.zitadel_user_id, shown?.email]
  return names.filter(isFilledText)
}

/** What somebody has written, and all else that their keys name. */
function clearStoredDrafts(isTheirs: (key: string) => boolean): void {
  for (const area of ['localStorage', 'sessionStorage'] as const) {
    const keys = storedKeys(area).filter((key) => !OF_THE_SIGN_IN.test(key) && isTheirs(key))
    for (const key of keys) writeStored(area, key, null)
  }
  draftPresenceStore.getState().forget(isTheirs)
}

/** What can be done at once is done when it returns; completes when nothing is left. */
export async function forgetUser(names: readonly string[]): Promise<void> {
  const isTheirs = (key: string) => key.split(/[: ]/).some((part) => names.includes(part))
  clearStoredDrafts(isTheirs)
  await Promise.all([clearChatSnapshots(), forgetRecords(isTheirs)])
}
