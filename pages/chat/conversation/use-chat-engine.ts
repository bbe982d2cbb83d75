import { useMemo } from 'react'
import type { ChatEngine } from '../engine/chat-engine'
import type { ChatEngineState } from '../engine/engine-core'
import type { ChatEngineOptions } from '../engine/engine-contract'
import { useChatEngineState, useEngine } from '../engine/use-engine'
import { useFileConflictStore } from '../place/conflict-panel'
import { showAppliedFlow } from '../place/flow-artifacts'
import { useUnreadDivider } from '../timeline/use-unread-divider'

const resolvedConflictKeys = () => useFileConflictStore.getState().resolvedKeys

/** The engine of the screen's conversation, which knows what lies beside it. */
export const useConversationEngine = (options: ChatEngineOptions): ChatEngine =>
  useEngine({ resolvedConflictKeys, onFlowApplied: showAppliedFlow, ...options })

const wholeState = (state: ChatEngineState) => state

type ChatEngineResult = ChatEngineState & ChatEngine['operations'] & { dividerLastReadAt: string | null }

/** All of a conversation at once: the caller is drawn again with each piece of text that arrives. */
export function useChatEngine(options: ChatEngineOptions): ChatEngineResult {
  const engine = useConversationEngine(options)
  const state = useChatEngineState(engine, wholeState)
  const dividerLastReadAt = useUnreadDivider(
    engine,
    options.readState?.threadKey ?? null,
    options.currentUserId,
  )
  return useMemo(
    () => ({ ...state, ...engine.operations, dividerLastReadAt }),
    [state, engine, dividerLastReadAt],
  )
}
