import { useMatches } from '@/core/use-matches'

const REDUCED = '(prefers-reduced-motion: reduce)'

/** As it is now, for what moves by code. */
export const prefersReducedMotion = (): boolean => matchMedia(REDUCED).matches

export const usePrefersReducedMotion = (): boolean => useMatches(REDUCED)
