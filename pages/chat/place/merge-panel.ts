import type { GitSession } from '@/core/records'
import { createAtomStore } from '@/core/stores/atom-store'
import { openPullRequestArtifact } from './artifact-panel'

interface MergePanelState {
  activeProjectId: string | null
  activeSessionId: string | null
  dialogOpen: boolean
  /** As the merge dialog was last told. */
  sessionState: GitSession | null
  openMergeDialog: (projectId: string, sessionId: string) => void
  openPrPanel: (projectId: string, sessionId: string) => void
  closeMergeDialog: () => void
  setSessionState: (sessionState: GitSession | null) => void
  reset: () => void
}

const CLOSED = { activeProjectId: null, activeSessionId: null, dialogOpen: false, sessionState: null }

/** The git session whose changes are being merged or reviewed. */
export const useMergePanelStore = createAtomStore<MergePanelState>((setState) => ({
  ...CLOSED,
  openMergeDialog: (activeProjectId, activeSessionId) =>
    setState({ activeProjectId, activeSessionId, dialogOpen: true }),
  /** The pull request shows among the artifacts beside the conversation. */
  openPrPanel: (activeProjectId, activeSessionId) => {
    setState({ activeProjectId, activeSessionId, dialogOpen: false })
    openPullRequestArtifact(activeProjectId, activeSessionId)
  },
  closeMergeDialog: () => setState({ dialogOpen: false }),
  setSessionState: (sessionState) => setState({ sessionState }),
  reset: () => setState(CLOSED),
}))
