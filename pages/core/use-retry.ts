import { useInterval } from './clock'
import { useWindowEvent } from './use-window-event'

/** In case nothing tells that the service is back. */
const RETRY_MS = 10_000

/** Tries again what could not be read for want of a connection, until it isn't wanted any more. */
export function useRetry(isWanted: boolean, retry: () => unknown): void {
  useInterval(retry, RETRY_MS, { enabled: isWanted, runInBackground: true })
  useWindowEvent('online', retry, isWanted)
}
