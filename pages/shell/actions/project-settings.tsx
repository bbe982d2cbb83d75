import { useOrgDirectory, useProjects } from '@/core/data/shared-lists'
import type { Project } from '@/core/records'
import { ProjectSettingsDialog } from '@/projects/dialogs/project-settings-dialog'
import { orgUsersInGroup } from '@/ui/members'
import { actionState } from '../action-state'
import { ProjectToolsPanel } from '../project-panel/tools/project-tools-panel'
import { useProjectMembers } from './use-project-members'

interface ProjectSettingsProps {
  projectId: string
  onRenameProject: (projectId: string, name: string) => Promise<void>
}

/** The settings of the selected project, once it is known to be one of the workspace. */
export function ProjectSettings({ projectId, onRenameProject }: ProjectSettingsProps) {
  const project = useProjects().projects.find(({ id }) => id === projectId)
  return project && <KnownProjectSettings project={project} onRenameProject={onRenameProject} />
}

function KnownProjectSettings({
  project,
  onRenameProject,
}: Pick<ProjectSettingsProps, 'onRenameProject'> & { project: Project }) {
  const section = actionState((state) => state.projectSettings)
  const { users, groups } = useOrgDirectory()
  const { forgetError, ...members } = useProjectMembers(project.id, section !== null)
  const throughGroups = members.groupIds.flatMap((id) => orgUsersInGroup(users, id).map((user) => user.id))

  if (!section) return null
  return (
    <ProjectSettingsDialog
      section={section}
      onSectionChange={(projectSettings) => actionState.setState({ projectSettings })}
      onClose={() => {
        forgetError()
        actionState.setState({ projectSettings: null })
      }}
      project={project}
      onRename={onRenameProject}
      directory={{ users, groups }}
      members={members}
      tools={<ProjectToolsPanel projectId={project.id} />}
      accessCount={new Set([...members.userIds, ...throughGroups]).size}
    />
  )
}
