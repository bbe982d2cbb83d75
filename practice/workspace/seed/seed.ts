/** Fills a new world with the sample workspaces. Every time is counted back from the world's present. */
import { beginTurn } from '../agents/agent'
import { noteAgentEvent, noteEvent } from '../audit'
import { addCompany, addGroup, addMember, addProject, everyoneGroup } from '../people/companies'
import { playColleague } from '../talks/call-company'
import type { Conversation, StoredMessage } from '../talks/conversation-records'
import { addConversation, addMessage, audienceOf, messagesOf } from '../talks/conversations'
import { connections } from '../integrations/integrations'
import { addInvite } from '../people/invites'
import { startJam } from '../talks/jams'
import { hashPassword } from '../people/passwords'
import { notifyOfJam, notifyOfMessage, notifyOfRun } from '../talks/news'
import { personalData } from '../resources/pii'
import { recordTurn } from '../agents/turns'
import type { RunStep } from '../agents/turns'
import { DAY, stableId } from '../world'
import type { World } from '../world'
import { activity, DAYS_OF_SIGN_INS, signIns } from './activity'
import { atWork, people, SAMPLE_PASSWORD, workspaces } from './people'
import type { PersonKey, WorkspaceKey } from './people'
import { projects } from './projects'
import type { ProjectKey, ProjectSeed } from './projects'
import { channels, directMessages, hiddenData } from './talks'
import { threads, waitingThread } from './threads'
import type { Line, Step } from './threads'

/** The account whose view of the workspace the unread marks belong to. */
const VIEWER: PersonKey = 'yara'

/**
 * Ids are computed from a kind and a key, so a later step can name a record of an earlier one
 * without a lookup table. The mention helper in talks.ts builds the same text for a user; if one
 * changes alone, mentions no longer match the accounts.
 */
const userId = (person: PersonKey): string => stableId(`user ${person}`)
const companyId = (workspace: WorkspaceKey): string => stableId(`workspace ${workspace}`)
const projectId = (project: ProjectKey): string => stableId(`project ${project}`)

/**
 * Turns a seeded step into the form a turn records: the input becomes JSON text and seconds become
 * milliseconds, so 18 turns into 18000.
 */
const finishedStep = ({ name, input, result, seconds }: Step): RunStep => ({
  type: 'tool_call',
  name,
  arguments: JSON.stringify(input),
  content: result,
  status: 'completed',
  duration_ms: seconds * 1000,
})

export function seedWorld(world: World): void {
  // Read once, so that all times derived from it keep their distances even if the clock moves on
  // during seeding.
  const present = world.now().getTime()
  // A larger number is an earlier time: 90 gives the moment an hour and a half before the present,
  // as an ISO string in UTC.
  const minutesAgo = (minutes: number) => new Date(present - minutes * 60_000).toISOString()
  // Object.entries types keys as plain strings; the cast brings back the key union that the id
  // helpers ask for. It holds as long as a table has no keys beyond its type.
  const entries = <Key extends string, Value>(table: Record<Key, Value>) =>
    Object.entries(table) as [Key, Value][]

  function seedPeople() {
    // Hashed once before the loop, so the sample accounts all share one password and one hash.
    const password_hash = hashPassword(SAMPLE_PASSWORD)
    for (const [key, person] of entries(people))
      world.accounts.set(userId(key), {
        ...person,
        id: userId(key),
        zitadel_user_id: stableId(`identity ${key}`),
        password_hash,
        profile_image_url: null,
        is_super_admin: false,
        onboarding_completed: true,
      })
    for (const person of atWork) world.atWork.add(userId(person))
  }

  function seedWorkspaces() {
    for (const [key, { name, domain, daysOld, owner, admins, members, groups }] of entries(workspaces)) {
      const company_id = companyId(key)
      // The company and its memberships share this time, so nobody appears to have joined later
      // than the start.
      const created_at = minutesAgo(daysOld * DAY)
      addCompany(world, { id: company_id, name, domain, created_at })
      addMember(world, company_id, userId(owner), { role: 'owner', is_org_creator: true, created_at })
      for (const person of admins) addMember(world, company_id, userId(person), { role: 'admin', created_at })
      for (const person of members) addMember(world, company_id, userId(person), { created_at })
      for (const group of groups) {
        const user_ids = group.members.map(userId)
        // The workspace key is part of the id, so groups of the same name in two workspaces stay
        // apart.
        addGroup(world, { ...group, id: stableId(`group ${key} ${group.name}`), company_id, user_ids })
      }
    }
  }

  function seedProjects() {
    // The type arguments are needed: the constant's own type lacks isGit and members on some
    // entries, and reading them from the rest object wouldn't compile.
    for (const [key, { workspace, name, icon, color, daysOld, ...project }] of entries<
      ProjectKey,
      ProjectSeed
    >(projects)) {
      // Access goes either to named members or to the group of everyone. Hiring gets two users and
      // no group; Storefront gets no users and the group. An empty members list still counts as
      // given and would leave both lists empty.
      const everyone = everyoneGroup(world, companyId(workspace))
      addProject(world, {
        id: projectId(key),
        company_id: companyId(workspace),
        name,
        meta: { icon, color },
        file_system_type: project.isGit ? 'git' : 'regular',
        git_binding: project.isGit ? { default_branch: 'main', provisioning_status: 'ready' } : null,
        created_by: userId(workspaces[workspace].owner),
        created_at: minutesAgo(daysOld * DAY),
        user_ids: project.members?.map(userId) ?? [],
        group_ids: project.members || !everyone ? [] : [everyone.id],
      })
    }
  }

  /** Writes the messages; the viewer has read all but the last `unread`, the others have read everything. */
  function seedMessages(conversation: Conversation, lines: readonly Line[], unread = 0) {
    // The latest message by a person. Agent lines that follow are stored as replies to it, so a
    // question has to stand before its answer in the list.
    let question: StoredMessage | undefined
    for (const [minutes, who, content, steps] of lines) {
      const timestamp = minutesAgo(minutes)
      const isAgent = who === 'agent'
      // The message id is made of the conversation and the minutes, so two lines of one
      // conversation must not share the same minute.
      const message = addMessage(world, conversation, {
        id: stableId(`message ${conversation.id} ${minutes}`),
        role: isAgent ? 'assistant' : 'user',
        content,
        timestamp,
        ...(isAgent
          ? { in_reply_to: question?.id }
          : { sender_user_id: userId(who), sender_name: people[who].name }),
      })
      // A turn is recorded just for an agent line that has steps and a question before it. The
      // spoken text closes the turn, after the tool calls.
      if (!isAgent) question = message
      else if (steps && question)
        recordTurn(world, conversation, question, message, [
          ...steps.map(finishedStep),
          { type: 'message', content },
        ])
    }
    // Counts from the end: with seven messages and five unread, at(-6) is the second message, and
    // its time becomes the read mark. With none unread it is the last one. If unread reaches the
    // number of messages, nothing is found and the fallback below applies.
    const readUntil = messagesOf(world, conversation).at(-1 - unread)?.timestamp
    // Marks the whole audience as up to date first; the viewer's own mark has to come after, or
    // this loop would overwrite it.
    for (const reader of audienceOf(world, conversation)) conversation.read_at[reader] = minutesAgo(0)
    conversation.read_at[userId(VIEWER)] = readUntil ?? ''
    const messages = messagesOf(world, conversation)
    for (const message of messages) {
      // A message that replies to another is announced as a finished run together with its
      // question; one without a match is announced as an ordinary message.
      const asked = messages.find(({ id }) => id === message.in_reply_to)
      if (asked) notifyOfRun(world, conversation, asked, message)
      else notifyOfMessage(world, conversation, message)
    }
  }

  function seedThreads() {
    for (const { project, title, lines, unread, isArchived, isLocal } of threads) {
      // The author of the first line becomes the creator of the thread. If the agent speaks first,
      // or there are no lines, the viewer takes that place.
      const starter = lines[0]?.[1]
      // seedActivity builds this id again from project and title to find the thread, so both
      // places must use the same text, and a title may occur once per project.
      const thread = addConversation(world, {
        id: stableId(`thread ${project} ${title}`),
        session_id: stableId(`session ${project} ${title}`),
        company_id: companyId(projects[project].workspace),
        kind: 'agent',
        project_id: projectId(project),
        agent_type: isLocal ? 'local' : 'cloud',
        title,
        created_by: userId(starter && starter !== 'agent' ? starter : VIEWER),
        created_at: minutesAgo(lines[0]?.[0] ?? 0),
        archived_at: isArchived ? minutesAgo(DAY) : null,
      })
      seedMessages(thread, lines, unread)
    }
  }

  function seedTalks() {
    for (const { workspace, title, description, members, lines, unread, inCall = [] } of channels) {
      const company_id = companyId(workspace)
      // Without a member list the channel gets a spread copy of the everyone group's user ids, so
      // that the two don't share one array.
      const channel = addConversation(world, {
        id: stableId(`channel ${workspace} ${title}`),
        session_id: stableId(`session ${workspace} #${title}`),
        company_id,
        kind: 'topic',
        title,
        description,
        user_ids: members?.map(userId) ?? [...(everyoneGroup(world, company_id)?.user_ids ?? [])],
        created_by: userId(workspaces[workspace].owner),
        created_at: minutesAgo(workspaces[workspace].daysOld * DAY),
      })
      seedMessages(channel, lines, unread)
      // The first person listed starts the call, and the loop then plays every listed person, the
      // starter included. For support that is teo first, then teo and ines. An empty list leaves
      // caller undefined, and no call begins.
      const [caller, ...others] = inCall.map(userId)
      const call = caller && startJam(world, channel, caller)
      if (call) {
        for (const person of [caller, ...others]) playColleague(world, call, person)
        notifyOfJam(world, call, [userId(VIEWER)])
      }
    }
    for (const { workspace, participants, lines, unread } of directMessages) {
      // The order of the participants is part of the id, and the first of them is stored as the
      // creator.
      const name = `${workspace} ${participants.join(' ')}`
      const conversation = addConversation(world, {
        id: stableId(`dm ${name}`),
        session_id: stableId(`session dm ${name}`),
        company_id: companyId(workspace),
        kind: 'dm',
        title: '',
        user_ids: participants.map(userId),
        created_by: userId(participants[0] ?? VIEWER),
        created_at: minutesAgo(30 * DAY),
      })
      seedMessages(conversation, lines, unread)
    }
  }

  /** A thread in which the agent has worked and now waits for an approval. */
  function seedWaitingThread() {
    const { project, title, question, steps, answer, approval } = waitingThread
    const thread = addConversation(world, {
      id: stableId(`thread ${project} ${title}`),
      session_id: stableId(`session ${project} ${title}`),
      company_id: companyId(projects[project].workspace),
      kind: 'agent',
      project_id: projectId(project),
      title,
      created_by: userId(VIEWER),
      created_at: minutesAgo(4),
    })
    // Only the question is stored here as a message. Steps, answer and approval go to beginTurn
    // instead, which takes up the turn from that question.
    seedMessages(thread, [[4, VIEWER, question]])
    const [message] = messagesOf(world, thread)
    if (!message) return
    beginTurn(world, thread, message, approval, [
      ...steps.map(finishedStep),
      { type: 'message', content: answer },
    ])
  }

  function seedActivity() {
    const northwind = companyId('northwind')
    // Pairs a time with a function that writes the note, so that nothing is written until the
    // notes of all sources have been sorted together.
    const noteLater = (minutes: number, who: PersonKey, event: string, details = {}) => ({
      minutes,
      note: () =>
        noteEvent({ world, companyId: northwind, userId: userId(who) }, event, details, minutesAgo(minutes)),
    })
    // Minutes since midnight UTC. At 14:30 it is 870; a sign-in at minute 480 with day 0 then lies
    // DAY + 390 minutes back, which is 8:00 yesterday.
    const minutesToday = Math.floor((present % (DAY * 60_000)) / 60_000)
    const notes = [
      ...activity.map((entry) => noteLater(...entry)),
      ...Array.from({ length: DAYS_OF_SIGN_INS }, (_, day) =>
        signIns.map(([who, minute]) => noteLater((day + 1) * DAY + minutesToday - minute, who, 'auth.login')),
      ).flat(),
      ...threads
        .filter(({ project }) => projects[project].workspace === 'northwind')
        .flatMap(({ project, title, lines }) =>
          lines.flatMap(([minutes, who, , steps = []]) => {
            // Finds the thread that seedThreads has made; if there is none, or a person wrote the
            // line, no note results.
            const thread = world.conversations.get(stableId(`thread ${project} ${title}`))
            if (who !== 'agent' || !thread) return []
            const noteStep = (event: string, details: object) => ({
              minutes,
              note: () => noteAgentEvent(world, thread, event, { ...details }, minutesAgo(minutes)),
            })
            // Tool calls and the message carry the same minute. The sort below is stable, so the
            // calls stay ahead of the message.
            return [...steps.map(({ name }) => noteStep('tool_call', { name })), noteStep('message_sent', {})]
          }),
        ),
    ]
    // The highest number of minutes comes first, so notes are written from the oldest to the
    // newest.
    for (const { note } of notes.sort((one, other) => other.minutes - one.minutes)) note()
    for (const [placeholder, value] of Object.entries(hiddenData))
      personalData(world).set(`${northwind} ${placeholder}`, value)
    addInvite(world, companyId('lumen'), userId('samir'), people.mina.email)
  }

  // The order counts: projects and channels look up the everyone group of a company, so workspaces
  // come before them, and the activity notes look up threads, so those come earlier still than
  // seedActivity.
  seedPeople()
  seedWorkspaces()
  seedProjects()
  seedThreads()
  seedTalks()
  seedWaitingThread()
  seedActivity()
  // With what people ask of their owners.
  connections(world)
}
