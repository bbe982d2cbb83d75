import { useEffect, useState } from 'react'

const GRACE_MS = 800

/** Whether something has been true for a while: what lasts a moment only would flicker. */
export function useLasting(isTrue: boolean): boolean {
  const [hasLasted, setHasLasted] = useState(false)
  if (!isTrue && hasLasted) setHasLasted(false)
  useEffect(() => {
    if (!isTrue) return undefined
    const timer = setTimeout(() => setHasLasted(true), GRACE_MS)
    return () => clearTimeout(timer)
  }, [isTrue])
  return isTrue && hasLasted
}
