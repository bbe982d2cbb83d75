/** What former versions kept on this device under keys that named nobody. */
import { readStored, storedKeys, tryToStore, writeStored } from '../page-storage'
import { sessionKey } from './connected-workspaces'
import { readKnownAccounts } from './known-accounts'
import { hasStoredUser } from './oidc'
import { getActiveCustomAuthSessionId } from './sessions'

const FORMER =
  /^(orvel:(draft:new-agent|draft:new-topic|global-search-history|pushed-branch):|orvel:dashboard-nav-history$|lk-jam-background-selection$)\S*$/

/**
 * It goes to the account that was there last, unless it belongs to a workspace of others alone. Where all have signed
 * out, it should have gone with them.
 */
export function claimFormerKeys(): void {
  const accounts = readKnownAccounts()
  const isSignedIn = getActiveCustomAuthSessionId() !== null || hasStoredUser()
  const latest = isSignedIn ? sessionKey() : accounts.at(-1)?.sessionId
  for (const key of storedKeys('localStorage').filter((key) => FORMER.test(key))) {
    const places = key.split(':')
    const members = accounts
      .filter(({ workspaces }) => workspaces.some(({ companyId }) => places.includes(companyId)))
      .map(({ sessionId }) => sessionId)
    const owner = members.length === 0 || members.includes(latest!) ? latest : members[0]
    const own = `${key} ${owner}`
    // A window of the former version may still write. A text of it waits until there is room for it.
    const isTaken = owner !== undefined && readStored('localStorage', own) !== null
    if (isTaken && key.startsWith('orvel:draft:')) continue
    if (!owner || isTaken || tryToStore('localStorage', own, readStored('localStorage', key)))
      writeStored('localStorage', key, null)
  }
}
