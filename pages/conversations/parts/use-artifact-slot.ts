import { useLayoutEffect } from 'react'
import { ArtifactPanelStore } from '@/chat/place/artifact-panel'

/** Shows beside the page what belongs to its conversation. */
export function useArtifactSlot(companyId: string | null, threadKey: string | null): void {
  useLayoutEffect(() => {
    const { resetForScope, switchThread } = ArtifactPanelStore.getState()
    resetForScope(companyId)
    switchThread(threadKey)
  }, [companyId, threadKey])
}
