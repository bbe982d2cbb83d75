/**
 * Where people have begun to sign in to outside services. They come back from there in a window of its own, or through a
 * link, and may have gone to another workspace or account meanwhile.
 */
import { type RequestPlace, sendFrom } from '../api/request-place'
import { isRecord } from '../json-record'
import { readStoredRecord, writeStoredValue } from '../page-storage'
import { accountKey, authState, pagePlace, placeOf } from './auth-state'

const STORAGE_KEY = 'orvel:begun-sign-ins'
/** Many are given up, and tell nobody. */
const MOST_KEPT = 20

const readBegun = () => Object.entries(readStoredRecord('localStorage', STORAGE_KEY))

const stateOf = (authorizeUrl: string): string | null =>
  URL.canParse(authorizeUrl) ? new URL(authorizeUrl).searchParams.get('state') : null

/** Whether nobody has come back from there yet. Without a state, each return may be the one from there. */
export const isSignInAwaited = (authorizeUrl: string): boolean =>
  readBegun().some(([known]) => known === stateOf(authorizeUrl))

/** Notes that the page's user signs in at this address now. What comes back from there is known by its state. */
export function noteBegunSignIn(authorizeUrl: string): void {
  const state = stateOf(authorizeUrl)
  if (!state) return
  const here = { account: accountKey(), companyId: authState.getState().activeWorkspaceId }
  const begun = [...readBegun(), [state, here]].slice(-MOST_KEPT)
  writeStoredValue('localStorage', STORAGE_KEY, Object.fromEntries(begun))
}

/**
 * Ends the sign-in where it was begun, whichever workspace and account the page shows by now. One that nobody has noted
 * here belongs to these.
 */
export async function endBegunSignIn<Answer>(
  state: string,
  end: () => Promise<Answer>,
): Promise<{ answer: Answer; companyId: string | null }> {
  const place = takePlace(state) ?? pagePlace()
  return { answer: await sendFrom(place, end), companyId: place.companyId }
}

function takePlace(state: string): RequestPlace | undefined {
  const begun = readBegun()
  const place = begun.find(([known]) => known === state)?.[1]
  if (!isRecord(place) || typeof place.account !== 'string' || typeof place.companyId !== 'string')
    return undefined
  const others = begun.filter(([known]) => known !== state)
  writeStoredValue('localStorage', STORAGE_KEY, Object.fromEntries(others))
  return placeOf(place.account, place.companyId)
}
