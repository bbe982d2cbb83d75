import { useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { useUnreadDivider } from '../messages/use-unread-divider'
import { ChatEngine } from './chat-engine'
import type { ChatMessage } from './chat-message'
import type { ChatEngineState } from './engine-core'
import type { ChatEngineOptions, ChatEngineResult } from './engine-contract'

/**
 * The engine of the screen's conversation, for as long as the screen stands. It redraws nothing by itself: the parts of
 * the screen read what they show with `useChatEngineState`, and act through `engine.operations`.
 */
export function useConversationEngine(options: ChatEngineOptions): ChatEngine {
  const [engine] = useState(() => new ChatEngine(options))
  useLayoutEffect(() => engine.setOptions(options))
  useLayoutEffect(() => {
    engine.start()
    return () => engine.end()
  }, [engine])
  useEffect(() => {
    const listening = new AbortController()
    const look = () => {
      if (!document.hidden) engine.noteVisible()
    }
    document.addEventListener('visibilitychange', look, listening)
    return () => listening.abort()
  }, [engine])
  return engine
}

/** Redraws when the selected value changes. Select what stands in the state, and make no record of it. */
export const useChatEngineState = <Selected>(
  engine: ChatEngine,
  select: (state: ChatEngineState) => Selected,
): Selected => useSyncExternalStore(engine.subscribe, () => select(engine.getSnapshot()))

const NO_MESSAGES: ChatMessage[] = []

/** For the list of messages: the time that the line above the news stands at. */
export function useEngineDivider(
  engine: ChatEngine,
  options: Pick<ChatEngineOptions, 'readState' | 'currentUserId'>,
): string | null {
  const messages = useChatEngineState(engine, (state) =>
    state.isHistoryCurrent ? state.messages : NO_MESSAGES,
  )
  const { readState, currentUserId } = options
  const { dividerLastReadAt } = useUnreadDivider({
    threadKey: readState?.threadKey ?? null,
    projectId: readState?.projectId,
    enabled: readState?.enabled,
    messages,
    currentUserId,
  })
  return dividerLastReadAt
}

const wholeState = (state: ChatEngineState) => state

/** All of a conversation at once: the caller is drawn again with each piece of text that arrives. */
export function useChatEngine(options: ChatEngineOptions): ChatEngineResult {
  const engine = useConversationEngine(options)
  const state = useChatEngineState(engine, wholeState)
  const dividerLastReadAt = useEngineDivider(engine, options)
  return useMemo(
    () => ({ ...state, ...engine.operations, dividerLastReadAt }),
    [state, engine, dividerLastReadAt],
  )
}
