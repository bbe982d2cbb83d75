/** Where the user's own camera shows: among the others, small in a corner, or large over them. */
import { createContext, type ReactNode, useMemo, useState } from 'react'
import { useProvided } from '@/core/provided'

type SelfViewMode = 'grid' | 'minimized' | 'pinned'

interface SelfView {
  mode: SelfViewMode
  setMode: (mode: SelfViewMode) => void
}

const SelfViewContext = createContext<SelfView | null>(null)

export function JamSelfViewProvider({ children }: { children: ReactNode }) {
  const [mode, setMode] = useState<SelfViewMode>('grid')
  const value = useMemo(() => ({ mode, setMode }), [mode])
  return <SelfViewContext value={value}>{children}</SelfViewContext>
}

export const useJamSelfView = (): SelfView =>
  useProvided(SelfViewContext, 'useJamSelfView must be used within a JamSelfViewProvider')
