/** What a project means for the agents that work in it. */
import type { SpecialMentions } from '@/chat/composer/menu-items'
import type { BroadcastScope } from '@/core/markup/mentions'
import type { Project } from '@/core/records'
import { isProjectReady } from '@/core/project-readiness'
import { isPlaceholderThreadTitle, threadDisplayTitle } from '@/core/threads'

export const NOT_READY =
  'Project is still preparing. Wait for the repository clone to finish, then try again.'

export const isReadyForAgents = (project: Project | null): boolean => !project || isProjectReady(project)

const PROJECT_BROADCAST_MENTIONS: readonly BroadcastScope[] = ['all', 'here']

/** What the page of an agent says before the first message. */
export function agentGreeting(threadTitle: string | null | undefined, project: Project | null) {
  const title = threadDisplayTitle(threadTitle)
  const isNamed = !isPlaceholderThreadTitle(threadTitle)
  const subject = isNamed ? title : project?.name
  return {
    emptyTitle: title,
    emptySubtitle: isNamed
      ? `Start of your conversation with ${title}.`
      : `Tell me what to do${subject ? ` in ${subject}` : ''}.`,
    suggestedPrompts: [
      ...(subject ? [`@orvel Help me with ${subject}`] : []),
      'What tools do you have access to?',
      ...(isNamed ? ['Summarize our conversation so far'] : []),
    ],
  }
}

export const agentMentions = (project: Project | null, chrome: boolean): SpecialMentions => ({
  canvas: true,
  chrome,
  // In a personal project there is nobody to call.
  ...(project && !project.is_personal && { groups: true, broadcasts: PROJECT_BROADCAST_MENTIONS }),
})
