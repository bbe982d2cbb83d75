import type { LoadFailure } from '../runtime'
import type { Session } from './connection'

type Reason = Pick<LoadFailure, 'code' | 'description'>

/** The engine's numbers for the failures that a user may meet. */
const netErrors: Record<string, number> & { ERR_FAILED: number } = {
  ERR_FAILED: -2,
  ERR_ABORTED: -3,
  ERR_TIMED_OUT: -7,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_ADDRESS_UNREACHABLE: -109,
  ERR_CONNECTION_TIMED_OUT: -118,
  ERR_EMPTY_RESPONSE: -324,
}

export const unknownFailure: Reason = { code: netErrors.ERR_FAILED, description: 'ERR_FAILED' }

/** The engine's error page is told before it is there as a whole. */
const ERROR_CODE = `new Promise((isRead) => {
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', isRead)
  else isRead()
}).then(() => document.querySelector('.error-code')?.textContent)`

/** Why the page shows an error: only the engine's own error page names the reason. */
export async function readFailure(session: Session | null): Promise<Reason> {
  const read = { expression: ERROR_CODE, awaitPromise: true, returnByValue: true }
  const shown = await session?.send('Runtime.evaluate', read).catch(() => null)
  const description = String(shown?.result.value ?? unknownFailure.description)
  return { code: netErrors[description] ?? netErrors.ERR_FAILED, description }
}
