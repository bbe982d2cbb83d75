/** How the agent here answers whoever asks where things stand: it looks at the project and at the conversation. */
import type { Move } from './agent-script'
import { say, tool } from './agent-showcases'
import type { Conversation } from '../talks/conversation-records'
import { messagesOf } from '../talks/conversations'
import type { World } from '../world'

/**
 * Limits only the titles listed, not the count: with five other threads the answer says "5 other
 * threads" and names three.
 */
const MOST_THREADS = 3
/**
 * Whole words only: "Summarize this" matches, "summaries" does not. Without a `g` flag, `test`
 * keeps no position between calls.
 */
const ASKS_FOR_OVERVIEW = /\b(summari[sz]e|summary|current state|work on next)\b/i

/**
 * Adds a plain "s" unless the count is 1: "0 threads", "1 thread", "2 threads".
 */
const counted = (count: number, what: string): string => `${count} ${what}${count === 1 ? '' : 's'}`

/** None for a message that asks for something else. */
export function overviewMoves(
  world: World,
  conversation: Conversation,
  message: string,
): readonly Move[] | undefined {
  // Returning undefined lets movesIn fall through to movesFor, so "Summarize the week" is left to
  // the script.
  if (!ASKS_FOR_OVERVIEW.test(message) || /\bweek\b/i.test(message)) return undefined
  // The question is already stored when its moves are chosen, so it is left out by its text;
  // earlier messages with exactly the same text drop out too.
  const earlier = messagesOf(world, conversation).filter(
    ({ role, content }) => role === 'user' && content !== message,
  )
  // Comes before the project is looked up, so it also works in a conversation that has none.
  if (/\bconversation\b/i.test(message)) {
    const [first] = earlier
    return [
      say(
        first
          ? `It began with “${first.content}”, and ${counted(earlier.length, 'message')} of yours came before this one.`
          : 'It has only just begun: this is your first message.',
      ),
    ]
  }
  const project = world.projects.get(conversation.project_id ?? '')
  const threads = [...world.conversations.values()]
    .filter(({ kind, project_id, archived_at, id }) => {
      // The thread in which the question was asked is not counted, which is why the answer speaks
      // of "other" threads.
      const isOpen = kind === 'agent' && !archived_at && id !== conversation.id
      return isOpen && project_id === project?.id
    })
    .toSorted((one, other) => other.updated_at.localeCompare(one.updated_at))
  // Also catches a conversation without a project, so the lines below can rely on `project` and on
  // at least one thread.
  if (!project || threads.length === 0)
    return [say('Nothing has been begun here yet. Tell me what you have in mind, and we start with that.')]
  const latest = threads.slice(0, MOST_THREADS).map(({ title }) => `- ${title}`)
  return [
    tool('search_memory', { query: project.name }, counted(threads.length, 'thread')),
    say(
      `**${project.name}** has ${counted(threads.length, 'other thread')}. What was worked on last:\n\n` +
        `${latest.join('\n')}\n\nI would go on with the first of these.`,
    ),
  ]
}
