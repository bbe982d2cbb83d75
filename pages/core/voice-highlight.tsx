/** Names one part of the screen to highlight for a few seconds. */
import { createContext, type ReactNode, useCallback, useMemo, useRef, useState } from 'react'
import { useProvided } from './provided'

interface VoiceHighlight {
  highlightTarget: string | null
  /**
   * A target replaces the one before it; null ends the highlight.
   */
  setHighlight: (target: string | null, durationMs?: number) => void
  clearHighlight: () => void
}

/**
 * Null where no provider stands above, which `useVoiceHighlight` has a message for.
 */
const VoiceHighlightContext = createContext<VoiceHighlight | null>(null)

export function VoiceHighlightProvider({ children }: { children: ReactNode }) {
  const [highlightTarget, setTarget] = useState<string | null>(null)
  // In a ref, since a new timer is no reason to draw again.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const setHighlight = useCallback((target: string | null, durationMs = 8000) => {
    // Comes first, so that the timer of an earlier target can't end this one.
    clearTimeout(timer.current)
    setTarget(target)
    if (target !== null) timer.current = setTimeout(() => setTarget(null), durationMs)
  }, [])
  // Goes through `setHighlight` to stop the timer as well.
  const clearHighlight = useCallback(() => setHighlight(null), [setHighlight])

  // Both callbacks stay the same, so users of the context redraw only when the target changes.
  const value = useMemo(
    () => ({ highlightTarget, setHighlight, clearHighlight }),
    [highlightTarget, setHighlight, clearHighlight],
  )
  return <VoiceHighlightContext value={value}>{children}</VoiceHighlightContext>
}

export const useVoiceHighlight = (): VoiceHighlight =>
  useProvided(VoiceHighlightContext, 'useVoiceHighlight must be used within a VoiceHighlightProvider')
