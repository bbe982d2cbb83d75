/** What a project means for the agents that work in it. */
import type { SpecialMentions } from '@/chat/composer/menu-items'
import type { BroadcastScope } from '@/core/markup/mentions'
import type { Project } from '@/core/records'
import { isProjectReady } from '@/core/project-readiness'

export const AGENT_NAME = 'Orvel'

export const NOT_READY =
  'Project is still preparing. Wait for the repository clone to finish, then try again.'

export const isReadyForAgents = (project: Project | null): boolean =>
  !project ||
  isProjectReady({
    isGitProject: project.file_system_type === 'git',
    provisioningStatus: project.git_binding?.provisioning_status,
  })

const PROJECT_BROADCAST_MENTIONS: readonly BroadcastScope[] = ['all', 'here']

export const agentMentions = (project: Project | null, chrome: boolean): SpecialMentions => ({
  canvas: true,
  chrome,
  // In a personal project there is nobody to call.
  ...(project && !project.is_personal && { groups: true, broadcasts: PROJECT_BROADCAST_MENTIONS }),
})
