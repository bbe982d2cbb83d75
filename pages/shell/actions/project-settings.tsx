import { useOrgDirectory, useProjects } from '@/core/data/shared-lists'
import { ProjectSettingsDialog } from '@/projects/project-settings-dialog'
import { orgUsersInGroup } from '@/ui/members'
import { actionState } from './action-state'
import { useProjectMembers } from './use-project-members'

interface ProjectSettingsProps {
  projectId: string
  onRenameProject: (projectId: string, name: string) => Promise<void>
}

/** The settings of the selected project. */
export function ProjectSettings({ projectId, onRenameProject }: ProjectSettingsProps) {
  const section = actionState((state) => state.projectSettings)
  const project = useProjects().projects.find(({ id }) => id === projectId)
  const { users, groups } = useOrgDirectory()
  const { forgetError, ...members } = useProjectMembers(projectId, section !== null)
  const throughGroups = members.groupIds.flatMap((id) => orgUsersInGroup(users, id).map((user) => user.id))

  if (!section || !project) return null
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
      accessCount={new Set([...members.userIds, ...throughGroups]).size}
    />
  )
}
