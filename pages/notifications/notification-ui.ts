import { createAtomStore } from '@/core/stores/atom-store'

interface NotificationUiState {
  inboxOpen: boolean
  /** The notification whose details show. */
  detailId: string | null
  /** Whether the inbox opens again when the details close. */
  returnToInbox: boolean
  /** The notification whose details showed last: the inbox goes on there. */
  returnedFrom: string | null
  setInboxOpen: (inboxOpen: boolean) => void
  openDetail: (detailId: string, returnToInbox?: boolean) => void
  /** `leaving`: the user goes on to another page, where no inbox should open. */
  closeDetail: (options?: { leaving?: boolean }) => void
}

export const useNotificationUiStore = createAtomStore<NotificationUiState>((set) => ({
  inboxOpen: false,
  detailId: null,
  returnToInbox: false,
  returnedFrom: null,
  setInboxOpen: (inboxOpen) => set({ inboxOpen, returnedFrom: null }),
  openDetail: (detailId, returnToInbox = false) => set({ inboxOpen: false, detailId, returnToInbox }),
  closeDetail: ({ leaving = false } = {}) =>
    set(({ returnToInbox, detailId }) => ({
      inboxOpen: returnToInbox && !leaving,
      returnedFrom: detailId,
      detailId: null,
      returnToInbox: false,
    })),
}))
