/*
 * Listens for keydown on the whole window and turns two Ctrl or Command combinations into the
 * callbacks handed in: K for the search, backslash for the sidebar.
 */
import { shortcutLetter } from '@/core/shortcut-letter'
import { useWindowEvent } from '@/core/use-window-event'

/** The keys of the whole shell, wherever the focus is. */
export function useShellShortcuts(actions: { openSearch: () => void; toggleSidebar: () => void }): void {
  useWindowEvent('keydown', (event) => {
    if (!(event.metaKey || event.ctrlKey)) return
    if (shortcutLetter(event) === 'k') {
      // Only a combination that is answered here loses what the browser does with it.
      event.preventDefault()
      actions.openSearch()
    } else if (event.key === '\\' && !event.altKey && !event.shiftKey) {
      event.preventDefault()
      actions.toggleSidebar()
    }
  })
}
