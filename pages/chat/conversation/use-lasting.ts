import { useState } from 'react'
import { useTimeout } from '@/core/clock'

const GRACE_MS = 800

/** Whether something has been true for a while: what lasts a moment only would flicker. */
export function useLasting(isTrue: boolean): boolean {
  const [hasLasted, setHasLasted] = useState(false)
  if (!isTrue && hasLasted) setHasLasted(false)
  useTimeout(() => setHasLasted(true), GRACE_MS, isTrue)
  return isTrue && hasLasted
}
