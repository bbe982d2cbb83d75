/** Where the user's own camera shows: among the others, small in a corner, or large over them. */
import { useMemo, useState } from 'react'
import { provide } from '@/core/provided'

function useSelfView() {
  const [mode, setMode] = useState<'grid' | 'minimized' | 'pinned'>('grid')
  return useMemo(() => ({ mode, setMode }), [mode])
}

export const [JamSelfViewProvider, useJamSelfView] = provide(
  useSelfView,
  'useJamSelfView must be used within a JamSelfViewProvider',
)
