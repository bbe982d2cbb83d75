/*
 * Holds which message of which thread has its discussion open; both ids are null while none is.
 */
import { createAtomStore } from '@/core/stores/atom-store'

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
  open: (threadId, messageId) => set({ threadId, messageId }),
  // Compares the message alone: toggling the open one closes it, and any other replaces it without
  // a close in between.
  toggle: (threadId, messageId) => {
    if (get().messageId === messageId) get().close()
    else set({ threadId, messageId })
  },
  close: () => set({ threadId: null, messageId: null }),
}))
