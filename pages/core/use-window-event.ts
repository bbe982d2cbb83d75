import { useEffect } from 'react'
import { useLatest } from './use-latest'

/** Calls back with each such event of the window while the screen stands, or for as long as it is wanted there. */
export function useWindowEvent<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => unknown,
  isWanted = true,
): void {
  const latest = useLatest(listener)
  useEffect(() => {
    if (!isWanted) return undefined
    const listening = new AbortController()
    window.addEventListener(name, (event) => latest()(event), listening)
    return () => listening.abort()
  }, [name, isWanted, latest])
}
