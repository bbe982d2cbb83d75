import { later } from '@/core/later'
import { actionState } from '../action-state'
import { PageBoundary } from '../page-boundary'

const NewProjectDialog = later(() => import('@/projects/dialogs/new-project-dialog'), 'NewProjectDialog')
const ProjectSettings = later(() => import('./project-settings'), 'ProjectSettings')
const RenameWorktree = later(() => import('./rename-worktree'), 'RenameWorktree')

/** The dialogs that the shell's actions open. */
export function ActionDialogs({ selectedProjectId }: { selectedProjectId: string | null }) {
  const { isNewProjectOpen, projectSettings, worktreeToRename } = actionState()
  return (
    <PageBoundary loading={null}>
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
