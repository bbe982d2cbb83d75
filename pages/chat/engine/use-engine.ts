import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { ChatEngine } from './chat-engine'
import type { ChatEngineState } from './engine-core'
import type { ChatEngineOptions } from './engine-contract'

/**
 * The engine of the screen's conversation, for as long as the screen stands. It redraws nothing by itself: the parts of
 * the screen read what they show with `useChatEngineState`, and act through `engine.operations`.
 */
export function useEngine(options: ChatEngineOptions): ChatEngine {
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
