/** Carries out what an agent has proposed, with the user's own rights. */
import { errorStatus } from '@/core/api/errors'
import { type ProjectMembers, projectsApi } from '@/core/endpoints/projects'
import { workspaceSkillsApi } from '@/core/endpoints/skills'
import { threadsApi } from '@/core/endpoints/threads'
import { topicsApi } from '@/core/endpoints/topics'
import { projectThreadPath } from '@/core/paths'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { isChangedElsewhere } from '@/core/shared-edit'
import { ROOT_FILE } from '@/skills/skill-files'
import { listThread } from '@/workspace/lists/project-threads'
import { sendFirstMessage } from '../engine/first-message'
import type { AgentProposal } from './ask-payloads'

const LEARNED_SKILL_CATEGORY = 'learned'

/**
 * The file of a skill. The description is quoted: it may hold what its header gives a meaning to. The name isn't, and
 * stays on its line.
 */
const buildSkillMarkdown = (name: string, description: string, content: string): string =>
  `---\nname: ${name.replaceAll(/\s+/g, ' ')}\ndescription: ${JSON.stringify(description)}\n---\n\n${content}\n`

/** A text of others stands where the proposed one would go. Nothing was saved: the user sees both, and decides. */
export class ReplacesText extends Error {
  override readonly name = 'ReplacesText'

  constructor(
    readonly mine: string,
    readonly theirs: string,
  ) {
    super('Not saved yet: this would replace what is there now. Press again to do so.')
  }
}

function checkReplaced(mine: string, theirs: string, seen: string | undefined): void {
  if (isChangedElsewhere({ mine, madeFrom: ['', ...(seen === undefined ? [] : [seen])] }, theirs))
    throw new ReplacesText(mine, theirs)
}

type Proposal<Kind extends AgentProposal['kind']> = Extract<AgentProposal, { kind: Kind }>

async function addToChannel({ channelId, userIds }: Proposal<'channel_members'>): Promise<void> {
  const members = await topicsApi.listMembers(channelId)
  const idsOf = (type: 'user' | 'group') =>
    members.filter(({ subject_type }) => subject_type === type).map(({ subject_id }) => subject_id)
  await topicsApi.updateMembers(channelId, {
    users: [...new Set([...idsOf('user'), ...userIds])],
    groups: idsOf('group'),
  })
}

/** Everybody keeps their role. */
const withNewMembers = ({ users, groups }: ProjectMembers, userIds: readonly string[]): ProjectMembers => {
  const known = new Set(users.map(({ user_id }) => user_id))
  return {
    users: [
      ...users.map(({ user_id, role_id }) => ({ user_id, role_id })),
      ...userIds.filter((id) => !known.has(id)).map((user_id) => ({ user_id })),
    ],
    groups: groups.map(({ group_id, role_id }) => ({ group_id, role_id })),
  }
}

/** A skill of this name is the older version of the same one. Answers its slug. */
async function saveSkill(
  { name, description, content: text }: Proposal<'skill'>,
  seen: string | undefined,
): Promise<string> {
  if (name.split(/[/\\]/).includes('..')) throw new Error('This name leads to another skill.')
  const content = buildSkillMarkdown(name, description, text)
  const slug = `${LEARNED_SKILL_CATEGORY}/${name}`
  try {
    await workspaceSkillsApi.create({ name, category: LEARNED_SKILL_CATEGORY, description, content })
  } catch (error) {
    if (errorStatus(error) !== 409) throw error
    const { files } = await workspaceSkillsApi.getFiles(slug)
    checkReplaced(content, files.find(({ path }) => path === ROOT_FILE)?.content ?? '', seen)
    await workspaceSkillsApi.update(slug, { description, content })
  }
  return slug
}

interface Made {
  id: string
  /** Of a thread, which has its task already. */
  page?: { path: string; state: object }
}

/**
 * Answers the thread or the channel that was made; nothing for the other kinds. `seen` is the text of others that the
 * user has agreed to replace.
 */
export async function saveProposal(
  proposal: AgentProposal,
  companyId: string,
  seen?: string,
): Promise<Made | undefined> {
  switch (proposal.kind) {
    case 'project_thread': {
      const { title, projectId, task } = proposal
      const thread = await threadsApi.create(projectId, { title, agent_type: 'cloud' })
      listThread(projectId, { ...thread, title })
      const initialMessage = { content: task, requestId: crypto.randomUUID() }
      if (thread.session_id) sendFirstMessage(thread, initialMessage)
      return {
        id: thread.id,
        page: { path: projectThreadPath(projectId, thread.id), state: { initialMessage } },
      }
    }
    case 'channel_create': {
      const { title, description, userIds } = proposal
      const channel = await topicsApi.create({
        title,
        ...(description && { description }),
        users: userIds,
      })
      void outdate(queryKeys.discuss.topics(companyId))
      return { id: channel.id }
    }
    case 'channel_members':
      await addToChannel(proposal)
      void outdate(
        queryKeys.discuss.topics(companyId),
        queryKeys.discuss.members(companyId, 'topic', proposal.channelId),
      )
      return undefined
    case 'project_members': {
      const { projectId, userIds } = proposal
      const members = await projectsApi.getMembers(projectId)
      await projectsApi.updateMembers(projectId, withNewMembers(members, userIds))
      void outdate(queryKeys.projects.members(companyId, projectId))
      return undefined
    }
    case 'project_instructions': {
      const { projectId, content } = proposal
      checkReplaced(content, (await projectsApi.getInstructions(projectId)).instructions, seen)
      await projectsApi.setInstructions(projectId, content)
      void outdate(queryKeys.projects.instructions(companyId, projectId))
      return undefined
    }
    default: {
      const slug = await saveSkill(proposal, seen)
      void outdate(queryKeys.skills.list(companyId), queryKeys.skills.files(companyId, slug))
      return undefined
    }
  }
}
