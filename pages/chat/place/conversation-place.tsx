import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { useSteady } from '@/core/use-latest'

/**
 * Where the conversation around a text is, and how it opens what is mentioned there. What it can't open is only named.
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
  openSchedule?: ((scheduleId: string) => void) | undefined
  openFlow?: ((flowId: string) => void) | undefined
}

const PlaceContext = createContext<ConversationPlace>({})

export const useConversationPlace = (): ConversationPlace => useContext(PlaceContext)

/** Stands around a conversation, or without a place around a text that was written elsewhere. */
export function PlaceOfConversation({ children, ...place }: ConversationPlace & { children: ReactNode }) {
  const { threadId, projectId, sessionId, worktreeSessionId, draftKey } = place
  const openFile = useSteady(place.openFile)
  const openSchedule = useSteady(place.openSchedule)
  const openFlow = useSteady(place.openFlow)
  const value = useMemo<ConversationPlace>(
    () => ({ threadId, projectId, sessionId, worktreeSessionId, draftKey, openFile, openSchedule, openFlow }),
    [threadId, projectId, sessionId, worktreeSessionId, draftKey, openFile, openSchedule, openFlow],
  )
  return <PlaceContext value={value}>{children}</PlaceContext>
}
