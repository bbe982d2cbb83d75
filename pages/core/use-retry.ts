import { useEffect } from 'react'
import { useLatest } from './use-latest'

/** In case nothing tells that the service is back. */
const RETRY_MS = 10_000

/** Tries again what could not be read for want of a connection, until it isn't wanted any more. */
export function useRetry(isWanted: boolean, retry: () => unknown): void {
  const latest = useLatest(retry)
  useEffect(() => {
    if (!isWanted) return undefined
    const tryAgain = () => void latest()()
    const timer = setInterval(tryAgain, RETRY_MS)
    window.addEventListener('online', tryAgain)
    return () => {
      clearInterval(timer)
      window.removeEventListener('online', tryAgain)
    }
  }, [isWanted, latest])
}
