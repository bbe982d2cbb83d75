/** What a proposal says of itself: what would change, for whom, and with whose rights. */
import { BookMarked, Hash, type LucideIcon, MessageSquarePlus, ScrollText, UserRoundPlus } from 'lucide-react'
import { useTopics } from '@/core/data/shared-lists'
import { peopleCount } from '@/ui/access-options'
import type { AgentProposal } from './ask-payloads'

/**
 * Everything here is plain text. The card keeps the line breaks of `body`, so lists of people and
 * proposed texts need no markup.
 */
interface ProposalCopy {
  icon: LucideIcon
  title: string
  subtitle: string
  note: string
  action: string
  bodyLabel: string
  body: string
}

/** What the channel is called to which people would be added. */
export function useProposedChannel(proposal?: AgentProposal): string | undefined {
  // For the other kinds there is no id: the topics are not asked for, and no title is found.
  const channelId = proposal?.kind === 'channel_members' ? proposal.channelId : undefined
  const { topics } = useTopics({ enabled: channelId !== undefined })
  return topics.find(({ id }) => id === channelId)?.title
}

/**
 * Calls no hooks itself: names and the channel's title come from the caller, which looks them up.
 * Until the title is known, the texts have to read well without it.
 */
export function proposalCopy(
  proposal: AgentProposal,
  nameOf: (userId: string) => string,
  channelTitle: string | undefined,
): ProposalCopy {
  // Spread into the kinds that name people, it fills both `bodyLabel` and `body`. Names stand one
  // to a line; an empty list gives the sentence about starting alone.
  const people = (userIds: readonly string[]) => ({
    bodyLabel: 'People to add',
    body: userIds.map(nameOf).join('\n') || 'Just you to start with.',
  })
  switch (proposal.kind) {
    // Name and description go into the header of the saved file, so title and subtitle show them
    // beside the content.
    case 'skill':
      return {
        icon: BookMarked,
        title: `Save "${proposal.name}" as a skill?`,
        subtitle: proposal.description,
        note: 'Saved to workspace skills. Every agent here can use it.',
        action: 'Save skill',
        bodyLabel: 'Proposed skill',
        body: proposal.content,
      }
    case 'project_instructions':
      return {
        icon: ScrollText,
        title: "Update this project's instructions?",
        subtitle: 'This replaces the current instructions.',
        note: 'Applies to new conversations in this project.',
        action: 'Update instructions',
        bodyLabel: 'Proposed instructions',
        body: proposal.content,
      }
    // A channel titled "general" reads as "#general"; without a title it is "this channel".
    case 'channel_members':
      return {
        icon: UserRoundPlus,
        title: `Add ${peopleCount(proposal.userIds.length)} to ${channelTitle ? `#${channelTitle}` : 'this channel'}?`,
        subtitle: "They will see the channel's full history.",
        note: 'You add them, with your own access.',
        action: 'Add to channel',
        ...people(proposal.userIds),
      }
    case 'channel_create':
      return {
        icon: Hash,
        title: `Create the channel #${proposal.title}?`,
        subtitle: proposal.description || 'A new channel in this workspace.',
        note: 'You create it and become a member.',
        action: 'Create channel',
        ...people(proposal.userIds),
      }
    case 'project_members':
      return {
        icon: UserRoundPlus,
        title: `Add ${peopleCount(proposal.userIds.length)} to this project?`,
        subtitle: "They will see the project's chats and files.",
        note: 'You add them, with your own access.',
        action: 'Add to project',
        ...people(proposal.userIds),
      }
    // What is left is `project_thread`. A further kind without a title and a task would not
    // compile here, so it needs its own case.
    default:
      return {
        icon: MessageSquarePlus,
        title: `Start the thread "${proposal.title}"?`,
        subtitle: 'Pick a project. Its agent works on this task there.',
        note: 'You start it, and this task is sent as your first message.',
        action: 'Start thread',
        bodyLabel: 'Task',
        body: proposal.task,
      }
  }
}
