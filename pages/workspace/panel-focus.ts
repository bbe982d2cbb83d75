import { useEffect } from 'react'
import { useLatest } from '@/core/use-latest'

/** Panels at the right of the page take each other's place. */
let hasMadeRoom = false

/** What had the focus may have gone with the panel before: its user then goes on in this one. */
export function usePanelFocus(takeFocus: () => void): void {
  const latest = useLatest(takeFocus)
  useEffect(() => {
    if (hasMadeRoom && document.activeElement === document.body) latest()()
    hasMadeRoom = false
    return () => {
      hasMadeRoom = true
    }
  }, [latest])
}
