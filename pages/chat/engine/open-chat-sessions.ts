import { createAtomStore } from '@/core/stores/atom-store'

interface OpenChatSessions {
  /** Of the conversations that are on screen; once for each place that shows one. */
  ids: readonly string[]
  /** Answers the function that takes it back. */
  open: (sessionId: string) => () => void
}

/** Tells the notifications what the user is looking at. */
export const useOpenChatSessions = createAtomStore<OpenChatSessions>((set) => ({
  ids: [],
  open(sessionId) {
    set(({ ids }) => ({ ids: [...ids, sessionId] }))
    let isOpen = true
    return () => {
      if (!isOpen) return
      isOpen = false
      set(({ ids }) => {
        const first = ids.indexOf(sessionId)
        return { ids: ids.filter((_id, index) => index !== first) }
      })
    }
  },
}))
