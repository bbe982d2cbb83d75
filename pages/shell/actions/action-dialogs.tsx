import type { ShellActionsInput } from './layout-access'
import { NewProject } from './new-project'
import { ProjectSettings } from './project-settings'
import { RenameWorktree } from './rename-worktree'
import type { ShellActions } from './use-shell-actions'

type ActionDialogsProps = Pick<
  ShellActionsInput,
  'selectedProjectId' | 'setSelectedProjectId' | 'reloadProjectFiles'
> &
  Pick<ShellActions, 'onRenameProject'>

/** The dialogs that the shell's actions open. */
export function ActionDialogs({
  selectedProjectId,
  setSelectedProjectId,
  reloadProjectFiles,
  onRenameProject,
}: ActionDialogsProps) {
  return (
    <>
      <NewProject setSelectedProjectId={setSelectedProjectId} />
      {selectedProjectId && (
        <ProjectSettings
          key={selectedProjectId}
          projectId={selectedProjectId}
          onRenameProject={onRenameProject}
        />
      )}
      <RenameWorktree reloadProjectFiles={reloadProjectFiles} />
    </>
  )
}
