/*
 * Gives a component the window's inner width and renders it anew when a resize changes that
 * number.
 */
import { useSyncExternalStore } from 'react'

const onWindowResize = (changed: () => void) => {
  window.addEventListener('resize', changed)
  return () => window.removeEventListener('resize', changed)
}
const windowWidth = () => window.innerWidth

export const useWindowWidth = (): number => useSyncExternalStore(onWindowResize, windowWidth)
