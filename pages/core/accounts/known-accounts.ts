/** The accounts that were once signed in on this machine, so that one can be offered for a new sign-in. */
import { isFilledText, isRecord } from '../json-record'
import { readStoredList, writeStoredValue } from '../page-storage'

const KEY = 'orvel_known_accounts'

export interface KnownWorkspace {
  readonly companyId: string
  readonly name: string
  readonly imageUrl: string | null
}

export interface KnownAccount {
  readonly sessionId: string
  /** The service's own id, which names the user in what is kept for them. */
  readonly userId?: string
  readonly email: string
  readonly name: string
  /** Those that were connected when the account's profile was last loaded. */
  readonly workspaces: readonly KnownWorkspace[]
  /** Milliseconds since the epoch. */
  readonly updatedAt: number
}

const isKnownAccount = (value: unknown): value is KnownAccount =>
  isRecord(value) && isFilledText(value.sessionId) && Array.isArray(value.workspaces)

const store = (accounts: KnownAccount[]): KnownAccount[] => {
  writeStoredValue('localStorage', KEY, accounts)
  return accounts
}

const without = (sessionId: string): KnownAccount[] =>
  readKnownAccounts().filter((account) => account.sessionId !== sessionId)

export const readKnownAccounts = (): KnownAccount[] =>
  readStoredList('localStorage', KEY).filter(isKnownAccount)

export const saveKnownAccount = (account: Omit<KnownAccount, 'updatedAt'>): KnownAccount[] =>
  store([...without(account.sessionId), { ...account, updatedAt: Date.now() }])

export const removeKnownAccount = (sessionId: string): KnownAccount[] => store(without(sessionId))

/** An account goes with its last workspace. */
export const removeKnownWorkspace = (sessionId: string, companyId: string): KnownAccount[] =>
  store(
    readKnownAccounts()
      .map((account) => {
        if (account.sessionId !== sessionId) return account
        return {
          ...account,
          workspaces: account.workspaces.filter((workspace) => workspace.companyId !== companyId),
        }
      })
      .filter(({ workspaces }) => workspaces.length > 0),
  )

/** The known accounts that are signed in no more, given those that are. */
export const knownAccountsNeedingReauth = (signedInSessionIds: readonly string[]): KnownAccount[] =>
  readKnownAccounts().filter(
    ({ sessionId, workspaces }) => !signedInSessionIds.includes(sessionId) && workspaces.length > 0,
  )
