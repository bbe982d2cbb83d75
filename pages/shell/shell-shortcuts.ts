import { useEffect } from 'react'
import { shortcutLetter } from '@/core/shortcut-letter'
import { useLatest } from '@/core/use-latest'

/** The keys of the whole shell, wherever the focus is. */
export function useShellShortcuts(actions: { openSearch: () => void; toggleSidebar: () => void }): void {
  const latest = useLatest(actions)
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      if (!(event.metaKey || event.ctrlKey)) return
      if (shortcutLetter(event) === 'k') {
        event.preventDefault()
        latest().openSearch()
      } else if (event.key === '\\' && !event.altKey && !event.shiftKey) {
        event.preventDefault()
        latest().toggleSidebar()
      }
    }
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [latest])
}
