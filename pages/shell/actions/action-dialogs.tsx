import { later } from '@/core/later'
import { actionState } from '../action-state'
import { PageBoundary } from '../page-boundary'
import type { ShellActions } from './use-shell-actions'

const NewProject = later(() => import('./new-project'), 'NewProject')
const ProjectSettings = later(() => import('./project-settings'), 'ProjectSettings')
const RenameWorktree = later(() => import('./rename-worktree'), 'RenameWorktree')

interface ActionDialogsProps extends Pick<ShellActions, 'onRenameProject'> {
  selectedProjectId: string | null
}

/** The dialogs that the shell's actions open. */
export function ActionDialogs({ selectedProjectId, onRenameProject }: ActionDialogsProps) {
  const { isNewProjectOpen, projectSettings, worktreeToRename } = actionState()
  return (
    <PageBoundary loading={null}>
      {isNewProjectOpen && <NewProject />}
      {projectSettings && selectedProjectId && (
        <ProjectSettings
          key={selectedProjectId}
          projectId={selectedProjectId}
          section={projectSettings}
          onRenameProject={onRenameProject}
        />
      )}
      {worktreeToRename && <RenameWorktree key={worktreeToRename.sessionId} worktree={worktreeToRename} />}
    </PageBoundary>
  )
}
