import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { useSteady } from '@/core/use-latest'

/**
 * Where the conversation around a text is, and how it opens the files that are mentioned there. Without a way to do so,
 * it only names them, and flows and schedules too.
 * Chips and cards read it themselves, so nothing on the way to them needs to know of a new one.
 */
export interface ConversationPlace {
  /** The thread, channel or direct message. */
  threadId?: string | undefined
  projectId?: string | undefined
  /** Of the conversation with its agent. */
  sessionId?: string | undefined
  /** The git session whose worktree holds the files that are named. */
  worktreeSessionId?: string | undefined
  /** Where the text is kept that is being written in its composer. */
  draftKey?: string | null | undefined
  openFile?: ((path: string, options?: { contentChanged?: boolean }) => void) | undefined
}

const PlaceContext = createContext<ConversationPlace>({})

export const useConversationPlace = (): ConversationPlace => useContext(PlaceContext)

/** Stands around a conversation, or without a place around a text that was written elsewhere. */
export function PlaceOfConversation({ children, ...place }: ConversationPlace & { children: ReactNode }) {
  const { threadId, projectId, sessionId, worktreeSessionId, draftKey } = place
  const openFile = useSteady(place.openFile)
  const value = useMemo<ConversationPlace>(
    () => ({ threadId, projectId, sessionId, worktreeSessionId, draftKey, openFile }),
    [threadId, projectId, sessionId, worktreeSessionId, draftKey, openFile],
  )
  return <PlaceContext value={value}>{children}</PlaceContext>
}
