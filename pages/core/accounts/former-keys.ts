/** What former versions kept on this device under keys that named nobody. */
import { readStored, storedKeys, tryToStore, writeStored } from '../page-storage'
import { readKnownAccounts } from './known-accounts'
import { getActiveCustomAuthSessionId } from './sessions'

const FORMER =
  /^(orvel:(draft:new-agent|draft:new-topic|global-search-history|pushed-branch):|orvel:dashboard-nav-history$|lk-jam-background-selection$)\S*$/

/** It goes to the account that was there last. Where all have signed out, it should have gone with them. */
export function claimFormerKeys(): void {
  const owner = getActiveCustomAuthSessionId() ?? readKnownAccounts().at(-1)?.sessionId
  for (const key of storedKeys('localStorage').filter((key) => FORMER.test(key))) {
    if (!owner || tryToStore('localStorage', `${key} ${owner}`, readStored('localStorage', key)))
      writeStored('localStorage', key, null)
  }
}
