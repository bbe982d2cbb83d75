import { useEffect } from 'react'
import { useRightPanelStore } from '@/workspace/layout-store'

/** A window too narrow for a page and a panel closes the panel; widened again, it opens it. */
export function useNarrowWindow(): void {
  useEffect(() => {
    const { setOpen } = useRightPanelStore.getState()
    const narrow = matchMedia('(max-width: 1099px)')
    if (narrow.matches) setOpen(false)
    const follow = () => setOpen(!narrow.matches)
    narrow.addEventListener('change', follow)
    return () => narrow.removeEventListener('change', follow)
  }, [])
}
