/**
 * The account to go back to once another one has been added from the workspace selection. It belongs to this
 * window only.
 */
import { readStored, writeStored } from '@/core/page-storage'

const STORAGE_KEY = 'orvel_add_account_return_session'

export const setAddAccountReturnSession = (sessionId: string | null): void =>
  writeStored('sessionStorage', STORAGE_KEY, sessionId)

export const peekAddAccountReturnSession = (): string | null => readStored('sessionStorage', STORAGE_KEY)

export const takeAddAccountReturnSession = (): string | null => {
  const sessionId = peekAddAccountReturnSession()
  setAddAccountReturnSession(null)
  return sessionId
}
