/*
 * Connects the settings dialog of one project to the shared action state, which holds the open
 * section. Switching sections writes the new one there, and closing writes null.
 */
import { useProjects } from '@/core/data/shared-lists'
import { ProjectSettingsDialog } from '@/projects/dialogs/project-settings-dialog'
import type { ProjectSettingsSection } from '@/workspace/outlet-context'
import { actionState } from '../action-state'
import { ProjectToolsPanel } from '../project-panel/tools/project-tools-panel'
import { useShell } from './use-shell-actions'

interface ProjectSettingsProps {
  projectId: string
  section: ProjectSettingsSection
}

/** The settings of the selected project, once it is known to be one of the workspace. */
export function ProjectSettings({ projectId, section }: ProjectSettingsProps) {
  // Nothing is drawn while the list lacks the project. The section stays set, so the dialog
  // appears by itself once the project is in the list.
  const project = useProjects().projects.find(({ id }) => id === projectId)
  const { onRenameProject } = useShell()
  return (
    project && (
      <ProjectSettingsDialog
        section={section}
        onSectionChange={(projectSettings) => actionState.setState({ projectSettings })}
        onClose={() => actionState.setState({ projectSettings: null })}
        project={project}
        onRename={(name) => onRenameProject(projectId, name)}
        tools={<ProjectToolsPanel projectId={projectId} />}
      />
    )
  )
}
