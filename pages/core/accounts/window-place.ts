/**
 * Where a window is: its account, and the workspace of that. It keeps them in its session storage, which outlasts a
 * reload and goes along into the windows that its page opens. The desktop's host opens windows too: it puts what the page
 * hands it into their address. Any other window begins where the user was last, which all windows note in local storage.
 */
import { isDesktopApp } from '../desktop/bridge'
import { readStored, writeStored } from '../page-storage'

const ownPlace = (key: string): string | null => readStored('sessionStorage', key)

const handedPlace = (key: string): string | null =>
  isDesktopApp() ? new URLSearchParams(location.hash.split('?')[1]).get(key) : null

export const readPlace = (key: string): string | null =>
  ownPlace(key) ?? handedPlace(key) ?? readStored('localStorage', key)

/** From now on the window stays there, wherever the user goes in others. */
export function settlePlace(key: string): string | null {
  const place = readPlace(key)
  if (ownPlace(key) === null) writeStored('sessionStorage', key, place)
  return place
}

/** What stays as it is isn't noted as the latest: the user may be in another window. */
export function writePlace(key: string, text: string | null): void {
  if (text !== null && ownPlace(key) === text) return
  for (const area of ['sessionStorage', 'localStorage'] as const) writeStored(area, key, text)
}

/** To be called where the user is. */
export function notePlace(key: string): void {
  const own = ownPlace(key)
  if (own !== null && own !== readStored('localStorage', key)) writeStored('localStorage', key, own)
}
