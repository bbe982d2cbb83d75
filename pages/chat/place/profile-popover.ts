import { useBrowserPanelStore } from '@/core/browser-panel'
import { createAtomStore } from '@/core/stores/atom-store'

interface ProfilePopoverState {
  open: boolean
  userId: string | null
  /** Asked again for the same user, it closes the profile. */
  openProfile: (userId: string) => void
  close: () => void
}

/** Whose profile shows beside the page. */
export const useProfilePopover = createAtomStore<ProfilePopoverState>((set, get) => ({
  open: false,
  userId: null,
  openProfile: (asked) => {
    const userId = asked.trim()
    if (!userId) return
    if (get().open && get().userId === userId) get().close()
    else {
      useBrowserPanelStore.getState().close()
      set({ open: true, userId })
    }
  },
  close: () => set({ open: false, userId: null }),
}))
