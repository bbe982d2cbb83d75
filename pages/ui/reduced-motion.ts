import { useSyncExternalStore } from 'react'

const preference = () => matchMedia('(prefers-reduced-motion: reduce)')

const subscribe = (changed: () => void) => {
  const query = preference()
  query.addEventListener('change', changed)
  return () => query.removeEventListener('change', changed)
}

export const usePrefersReducedMotion = (): boolean =>
  useSyncExternalStore(subscribe, () => preference().matches)
