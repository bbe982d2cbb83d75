import { useEffect, useLayoutEffect } from 'react'
import { useLatest } from '@/core/use-latest'

/** Panels at the right of the page take each other's place. */
let hasMadeRoom = false

/** What had the focus may have gone with the panel before: its user then goes on in this one. */
export function usePanelFocus(takeFocus: () => void): void {
  const latest = useLatest(takeFocus)
  useEffect(() => {
    if (!hasMadeRoom) return undefined
    hasMadeRoom = false
    // The header of the panel shows once its width is known.
    const frame = requestAnimationFrame(() => {
      if (document.activeElement === document.body) latest()()
    })
    return () => cancelAnimationFrame(frame)
  }, [latest])
  useLayoutEffect(
    () => () => {
      hasMadeRoom = true
    },
    [],
  )
}
