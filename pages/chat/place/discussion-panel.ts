import { useBrowserPanelStore } from '@/core/browser-panel'
import { createAtomStore } from '@/core/stores/atom-store'
import { useProfilePopover } from './profile-popover'

interface DiscussionPanelState {
  threadId: string | null
  messageId: string | null
  open: (threadId: string, messageId: string) => void
  toggle: (threadId: string, messageId: string) => void
  close: () => void
}

/** The message of an agent thread that people discuss beside it. */
export const useDiscussionPanelStore = createAtomStore<DiscussionPanelState>((set, get) => ({
  threadId: null,
  messageId: null,
  open: (threadId, messageId) => {
    clearPlaceBeside()
    set({ threadId, messageId })
  },
  toggle: (threadId, messageId) => {
    if (get().messageId === messageId) get().close()
    else get().open(threadId, messageId)
  },
  close: () => set({ threadId: null, messageId: null }),
}))

/** There is room for one panel beside a conversation: what the user opens there now must not lie behind another. */
export function clearPlaceBeside(): void {
  useBrowserPanelStore.getState().close()
  useProfilePopover.getState().close()
  useDiscussionPanelStore.getState().close()
}
