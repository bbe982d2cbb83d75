import { useEffect, useLayoutEffect } from 'react'
import { useLatest } from '@/core/use-latest'

/** What had the focus when a panel at the right of the page went away. */
let lastFocused: Element | null = null

/** Panels take each other's place: who worked by keyboard in the one before goes on in this one. */
export function usePanelFocus(takeFocus: () => void): void {
  const latest = useLatest(takeFocus)
  useEffect(() => {
    const hasGone = lastFocused?.isConnected === false
    lastFocused = null
    if (!hasGone) return undefined
    // The header of the panel shows once its width is known.
    const frame = requestAnimationFrame(() => {
      if (document.activeElement === document.body) latest()()
    })
    return () => cancelAnimationFrame(frame)
  }, [latest])
  useLayoutEffect(
    () => () => {
      lastFocused = document.activeElement
    },
    [],
  )
}
