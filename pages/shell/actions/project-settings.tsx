import { useOrgDirectory, useProjects } from '@/core/data/shared-lists'
import type { Project } from '@/core/records'
import { ProjectSettingsDialog } from '@/projects/dialogs/project-settings-dialog'
import { orgUsersInGroup } from '@/ui/members'
import type { ProjectSettingsSection } from '@/workspace/outlet-context'
import { actionState } from '../action-state'
import { ProjectToolsPanel } from '../project-panel/tools/project-tools-panel'
import { useProjectMembers } from './use-project-members'
import { useShell } from './use-shell-actions'

interface ProjectSettingsProps {
  projectId: string
  section: ProjectSettingsSection
}

/** The settings of the selected project, once it is known to be one of the workspace. */
export function ProjectSettings({ projectId, ...dialog }: ProjectSettingsProps) {
  const project = useProjects().projects.find(({ id }) => id === projectId)
  return project && <KnownProjectSettings project={project} {...dialog} />
}

function KnownProjectSettings({
  project,
  section,
}: Omit<ProjectSettingsProps, 'projectId'> & { project: Project }) {
  const { onRenameProject } = useShell()
  const { users, groups } = useOrgDirectory()
  const members = useProjectMembers(project.id)
  const throughGroups = members.groupIds.flatMap((id) => orgUsersInGroup(users, id).map((user) => user.id))

  return (
    <ProjectSettingsDialog
      section={section}
      onSectionChange={(projectSettings) => actionState.setState({ projectSettings })}
      onClose={() => actionState.setState({ projectSettings: null })}
      project={project}
      onRename={onRenameProject}
      directory={{ users, groups }}
      members={members}
      tools={<ProjectToolsPanel projectId={project.id} />}
      accessCount={new Set([...members.userIds, ...throughGroups]).size}
    />
  )
}
