import { NewProject } from './new-project'
import { ProjectSettings } from './project-settings'
import { RenameWorktree } from './rename-worktree'
import type { ShellActions } from './use-shell-actions'

interface ActionDialogsProps extends Pick<ShellActions, 'onRenameProject'> {
  selectedProjectId: string | null
}

/** The dialogs that the shell's actions open. */
export function ActionDialogs({ selectedProjectId, onRenameProject }: ActionDialogsProps) {
  return (
    <>
      <NewProject />
      {selectedProjectId && (
        <ProjectSettings
          key={selectedProjectId}
          projectId={selectedProjectId}
          onRenameProject={onRenameProject}
        />
      )}
      <RenameWorktree />
    </>
  )
}
