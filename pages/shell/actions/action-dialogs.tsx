/*
 * Draws whichever dialogs the shared action state calls for and loads the code of each on first
 * need. Closing one means clearing its field in that state.
 */
import type { ReactNode } from 'react'
import { DialogFrame } from '@/ui/dialog'
import { later } from '@/ui/later'
import { actionState } from '../action-state'
import { PageBoundary } from '../page-boundary'

/**
 * The loading frame doesn't know which dialog it stands in for, so closing it clears all three
 * fields.
 */
const closeAll = () =>
  actionState.setState({ isNewProjectOpen: false, projectSettings: null, worktreeToRename: null })

const inDialog = {
  hasField: true,
  // Gives the notice a dialog of its own, which can be closed before the real one has arrived.
  frame: (notice: ReactNode) => (
    <DialogFrame open title="Loading" onOpenChange={closeAll} className="max-w-100">
      {notice}
    </DialogFrame>
  ),
}

const NewProjectDialog = later(
  () => import('@/projects/dialogs/new-project-dialog'),
  'NewProjectDialog',
  inDialog,
)
const ProjectSettings = later(() => import('./project-settings'), 'ProjectSettings', inDialog)
const RenameWorktree = later(() => import('./rename-worktree'), 'RenameWorktree', inDialog)

/** The dialogs that the shell's actions open. */
export function ActionDialogs({ selectedProjectId }: { selectedProjectId: string | null }) {
  // The keys give another project or worktree a fresh dialog, so nothing typed for the one before
  // carries over.
  const { isNewProjectOpen, projectSettings, worktreeToRename } = actionState()
  return (
    <PageBoundary hasField loading={null}>
      {isNewProjectOpen && (
        <NewProjectDialog onClose={() => actionState.setState({ isNewProjectOpen: false })} />
      )}
      {projectSettings && selectedProjectId && (
        <ProjectSettings key={selectedProjectId} projectId={selectedProjectId} section={projectSettings} />
      )}
      {worktreeToRename && <RenameWorktree key={worktreeToRename.sessionId} worktree={worktreeToRename} />}
    </PageBoundary>
  )
}
