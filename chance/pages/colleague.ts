/** What Yara, who may do everything, does in the workspace while Mina has a window open. */
import type { PracticeWorkspace } from '@practice/workspace/server'
import { receiveChatFrame } from '@practice/workspace/talks/chat-frames'
import type { Conversation } from '@practice/workspace/talks/conversation-records'
import { messagesOf } from '@practice/workspace/talks/conversations'
import { endJam, enterJam, jamIn, startJam } from '@practice/workspace/talks/jams'
import { talkTo } from '@practice/workspace/testing'
import { stableId } from '@practice/workspace/world'
import type { Run } from '../play-runs'

export const NORTHWIND = stableId('workspace northwind')
export const MINA = stableId('user mina')
/**
 * Jonas is taken out of the list because he, like Mina, is chosen only sometimes, while Yara and
 * Teo belong to each choice of people.
 */
const [JONAS, ...OTHERS] = ['jonas', 'yara', 'teo'].map((name) => stableId(`user ${name}`))

/** Pages of no conversation. */
const PLACES = [
  '/',
  '/notifications',
  '/approvals',
  '/schedules',
  '/flows',
  '/skills',
  '/canvas',
  '/settings/account',
  '/settings/team-members',
  '/settings/groups',
]

/**
 * A kind without an entry of its own falls through to the project path, so an agent talk with id 7
 * in project 3 becomes /p/3/7.
 */
export const pageOf = ({ kind, id, project_id }: Conversation): string =>
  ({ topic: `/topics/${id}`, dm: `/dms/${id}` })[kind as string] ?? `/p/${project_id}/${id}`

export async function colleague(run: Run, practice: PracticeWorkspace) {
  const { world } = practice
  const { signIn, call } = talkTo(practice)
  const yara = await signIn('yara@northwind.example')

  let names = 0
  // The counter makes each name new within a run, as in "tea 1" and "tea 2". A window that missed
  // a renaming therefore shows a different text and cannot pass by luck.
  const aName = () => `${run.oneOf(['tea', 'boats', 'rain', 'maps'])} ${(names += 1)}`
  // Mina and Jonas are each in with a chance of one half, so Mina can lose a channel or project
  // that her window is showing.
  const people = () => [...OTHERS, ...[MINA, JONAS!].filter(() => run.happens(0.5))]
  // Reads the world anew at each call, so a deed chooses among what earlier deeds have left, and
  // the list may be empty.
  const talks = (...kinds: Conversation['kind'][]) =>
    [...world.conversations.values()].filter(
      ({ company_id, kind }) => company_id === NORTHWIND && kinds.includes(kind),
    )
  const aTalk = (...kinds: Conversation['kind'][]) => run.oneOf(talks(...kinds))
  const messages = () => talks('topic', 'dm').flatMap((talk) => messagesOf(world, talk))
  const aProject = () =>
    run.oneOf(
      [...world.projects.values()].filter(
        ({ company_id, is_personal }) => company_id === NORTHWIND && !is_personal,
      ),
    )

  // A refusal does not throw: its status goes into the log, and the run continues with whatever
  // state the workspace then has.
  const ask = async (method: string, path: string, body?: object) => {
    const { status } = await call(`/api${path}`, yara, body, method)
    return `${method} ${path} ${JSON.stringify(body ?? {})}: ${status}`
  }
  // Hands the message straight to the workspace as a chat frame from Yara, without an HTTP
  // request.
  const say = async ({ session_id, title, id }: Conversation) => {
    const content = aName()
    receiveChatFrame(world, yara.userId, { type: 'message', session_id, content })
    // An empty title counts as none, so the id stands in for it in the log.
    return `“${content}” in ${title || id}`
  }

  /** The pages are told of these. */
  const told = {
    says: () => say(aTalk('topic', 'dm')),
    asksAgent: () => say(run.oneOf(talks('agent').filter(({ agent_type }) => agent_type === 'cloud'))),
    corrects: () => {
      // Corrections are drawn from Yara's own messages, of which there may be none.
      const own = messages().filter(({ sender_user_id }) => sender_user_id === yara.userId)
      return ask('PATCH', `/messages/${run.oneOf(own).id}`, { content: aName() })
    },
    reacts: () => ask('POST', `/messages/${run.oneOf(messages()).id}/reactions`, { emoji: '🎉' }),
    renamesTalk: () => {
      const { id, kind } = aTalk('topic', 'dm', 'agent')
      // The path has the plural of the kind; an agent talk has no entry here and goes by threads.
      const kinds = { topic: 'topics', dm: 'dms' }[kind as string] ?? 'threads'
      return ask('PUT', `/${kinds}/${id}`, { title: aName() })
    },
    decides: () => {
      // Drawn from the tool calls whatever their state, so a decision can also meet one that was
      // decided before.
      const id = run.oneOf([...world.toolCalls.keys()])
      return ask('POST', `/tool-calls/${id}/${run.oneOf(['approve', 'deny'])}`, {})
    },
    calls: async () => {
      const talk = aTalk('topic', 'dm')
      // Works as a switch: a talk with a call has it ended, another gets one that Yara enters at
      // once. Drawing the same talk twice thus begins a call and ends it again.
      const known = jamIn(world, talk)
      if (known) endJam(world, known, yara.userId)
      else enterJam(world, startJam(world, talk, yara.userId), yara.userId)
      return `${known ? 'ends' : 'begins'} a call in ${talk.title || talk.id}`
    },
    makesChannel: () => ask('POST', '/topics', { title: aName(), users: people() }),
    deletesChannel: () => ask('DELETE', `/topics/${aTalk('topic').id}`),
    choosesForChannel: () => ask('PUT', `/topics/${aTalk('topic').id}/members`, { users: people() }),
    archivesThread: () => {
      // The present state picks the opposite deed, so a thread can go into the archive and come
      // out again within a run.
      const { id, archived_at } = aTalk('agent')
      return ask('POST', `/threads/${id}/${archived_at ? 'unarchive' : 'archive'}`, {})
    },
    makesThread: () => ask('POST', `/projects/${aProject().id}/threads`, { title: aName() }),
    makesProject: () => ask('POST', '/projects', { name: aName() }),
    renamesProject: () => ask('PUT', `/projects/${aProject().id}`, { name: aName() }),
    archivesProject: () => {
      const { id, status } = aProject()
      return ask('POST', `/projects/${id}/${status === 'active' ? 'archive' : 'unarchive'}`, {})
    },
    deletesProject: () => ask('DELETE', `/projects/${aProject().id}`),
    // Projects take objects with a user_id here, whereas channels take the bare ids.
    choosesForProject: () =>
      ask('PUT', `/projects/${aProject().id}/members`, { users: people().map((user_id) => ({ user_id })) }),
  }
  /** Of these a page learns when its user comes back to it. */
  const untold = {
    changesRole: () => ask('PUT', `/users/${MINA}/role`, { role: run.oneOf(['admin', 'member']) }),
    deactivates: () => ask('PUT', `/users/${JONAS}/status`, { deactivated: run.happens(0.7) }),
    renamesWorkspace: () => ask('PATCH', '/orgs', { name: aName() }),
    makesGroup: () => ask('POST', '/users/groups', { name: aName() }),
    makesFlow: () => ask('POST', '/flows', { display_name: aName() }),
    makesSchedule: () =>
      ask('POST', '/schedules', {
        name: aName(),
        message: 'What is new?',
        cron_expression: '0 9 * * 1',
        project_id: aProject().id,
      }),
  }
  // These weights replace the ones from once. With only the 17 told deeds the sum is 12 + 21 = 33,
  // so says has 6 chances in 33. Each name must also be a deed in told, or the draw could name
  // something that cannot be called.
  const often = { says: 6, renamesTalk: 5, choosesForChannel: 4, choosesForProject: 4, asksAgent: 2 }
  const once = (deeds: object) => Object.fromEntries(Object.keys(deeds).map((name) => [name, 1]))

  return {
    /** Tells in a few words what that was. */
    work: async (isTold: boolean): Promise<string> => {
      // The untold deeds join only when Mina will come back; without her return an open window
      // could rightly differ from a new one.
      const deeds: Record<string, () => Promise<string>> = isTold ? told : { ...told, ...untold }
      const deed = run.weighted({ ...once(deeds), ...often })
      try {
        // The await matters: a promise returned without it would reject outside this try, and the
        // catch below would miss it.
        return await deeds[deed]!()
      } catch (error) {
        // Taken as the sign that a choice had no candidates, such as after the last channel was
        // deleted. The step then passes without a change, while other errors fail the run.
        if (error instanceof RangeError) return `${deed}: there is nothing left for it`
        throw error
      }
    },
    /** Of any page that there is. */
    anAddress: () => (run.happens(0.35) ? run.oneOf(PLACES) : pageOf(aTalk('topic', 'dm', 'agent'))),
  }
}
