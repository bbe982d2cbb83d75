import { useEffect, useState } from 'react'

const LEAVING_MS = 300

/**
 * A drawer is first drawn outside of the window and moves in afterwards; closed, it stays until it has left.
 * `mounted`: to be drawn at all; `entered`: in its place.
 */
export function useDrawerTransition(open: boolean): { mounted: boolean; entered: boolean } {
  const [mounted, setMounted] = useState(open)
  const [entered, setEntered] = useState(false)
  if (open && !mounted) setMounted(true)
  if (!open && entered) setEntered(false)
  useEffect(() => {
    if (!open) {
      const timer = setTimeout(() => setMounted(false), LEAVING_MS)
      return () => clearTimeout(timer)
    }
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setEntered(true))
    })
    return () => cancelAnimationFrame(frame)
  }, [open])
  return { mounted, entered }
}
