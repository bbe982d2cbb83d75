import { createAtomStore } from '@/core/stores/atom-store'

interface MergePanelState {
  activeProjectId: string | null
  activeSessionId: string | null
  dialogOpen: boolean
  openMergeDialog: (projectId: string, sessionId: string) => void
  openPrPanel: (projectId: string, sessionId: string) => void
  closeMergeDialog: () => void
}

/** The git session whose changes are being merged or reviewed. */
export const useMergePanelStore = createAtomStore<MergePanelState>((setState) => {
  const show = (dialogOpen: boolean) => (activeProjectId: string, activeSessionId: string) =>
    setState({ activeProjectId, activeSessionId, dialogOpen })
  return {
    activeProjectId: null,
    activeSessionId: null,
    dialogOpen: false,
    openMergeDialog: show(true),
    openPrPanel: show(false),
    closeMergeDialog: () => setState({ dialogOpen: false }),
  }
})
