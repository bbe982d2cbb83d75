import { createAtomStore } from '@/core/stores/atom-store'
import { openPullRequestArtifact } from './artifact-panel'

interface MergePanelState {
  activeProjectId: string | null
  activeSessionId: string | null
  dialogOpen: boolean
  openMergeDialog: (projectId: string, sessionId: string) => void
  openPrPanel: (projectId: string, sessionId: string) => void
  closeMergeDialog: () => void
}

/** The git session whose changes are being merged or reviewed. */
export const useMergePanelStore = createAtomStore<MergePanelState>((setState) => ({
  activeProjectId: null,
  activeSessionId: null,
  dialogOpen: false,
  openMergeDialog: (activeProjectId, activeSessionId) =>
    setState({ activeProjectId, activeSessionId, dialogOpen: true }),
  /** The pull request shows among the artifacts beside the conversation. */
  openPrPanel: (activeProjectId, activeSessionId) => {
    setState({ activeProjectId, activeSessionId, dialogOpen: false })
    openPullRequestArtifact(activeProjectId, activeSessionId)
  },
  closeMergeDialog: () => setState({ dialogOpen: false }),
}))
