import { useEffect } from 'react'
import { useLatest } from '@/core/use-latest'
import { useInterval } from '@/core/clock'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import { ArtifactPanelStore } from '@/chat/place/artifact-panel'

/** Calls back each time the agent has come to an end. */
export function useRunEnd(engine: ChatEngine, onEnd: () => void): void {
  const latest = useLatest(onEnd)
  useEffect(() => {
    let isRunning = engine.getSnapshot().isProcessing
    return engine.subscribe(() => {
      const wasRunning = isRunning
      isRunning = engine.getSnapshot().isProcessing
      if (wasRunning && !isRunning) latest()()
    })
  }, [engine, latest])
}

/** What the agent makes in its next run may open the panel again, though the user has closed it. */
export const useArtifactsOfNextRun = (engine: ChatEngine): void =>
  useRunEnd(engine, () => ArtifactPanelStore.getState().clearAutoOpenSuppression())

const MINUTE = 60_000

/** Calls back each minute in which the agent works: whoever was told only of its start forgets a long run. */
export const useLongRun = (engine: Pick<ChatEngine, 'getSnapshot'>, onMinute: () => void): void =>
  useInterval(() => engine.getSnapshot().isProcessing && onMinute(), MINUTE, { runInBackground: true })
