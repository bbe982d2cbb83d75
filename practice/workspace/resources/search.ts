/** Search over conversations, messages and people, with the found words marked. */
import { get } from '../http/call'
import { pick } from '../fields'
import { audienceOf, messagesOf } from '../talks/conversations'
import { AGENT_NAME } from '../projects/git-sessions'
import { orgUserRecord, requireCompany } from '../people/people'

/**
 * Applies to each kind separately, so one answer can hold up to 60 hits.
 */
const MOST_HITS = 20

/** The text with every found word between "em" tags; none when it lacks one of the words. */
function mark(text: string, words: readonly string[]): string | null {
  // The words must arrive in lower case, as the route prepares them. All of them have to occur in
  // this one text: with "budget" in the title and "june" only in the description, a search for
  // both finds neither field.
  const found = words.every((word) => text.toLowerCase().includes(word))
  if (!found) return null
  // Words are typed by people, so characters with a meaning in patterns are escaped; "c++" would
  // otherwise be an invalid pattern.
  const escaped = words.map((word) => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  // One pass over all words at once. Replacing word by word could match letters inside tags that
  // were just inserted.
  return text.replace(new RegExp(escaped.join('|'), 'gi'), '<em>$&</em>')
}

function findIn<Source extends { id: string }>(
  kind: string,
  sources: readonly Source[],
  fields: readonly (keyof Source & string)[],
  words: readonly string[],
) {
  // A source appears once however many of its fields match, with each matching field under its
  // name in highlight. The order of the sources is kept.
  return sources.flatMap((source) => {
    const marked = fields
      .map((field) => [field, mark(String(source[field] ?? ''), words)] as const)
      .filter(([, text]) => text !== null)
    const highlight = Object.fromEntries(marked.map(([name, text]) => [name, [text]]))
    return marked.length === 0 ? [] : { kind, id: source.id, source, highlight }
  })
}

export const search = [
  get('/search', (context) => {
    const { world, userId, query } = context
    const companyId = requireCompany(context)
    const words = (query.get('q') ?? '').toLowerCase().split(/\s+/).filter(Boolean)
    if (words.length === 0) return { threads: [], messages: [], users: [], total: 0 }
    const types = query.get('types')?.split(',')
    const wants = (type: string) => !types || types.includes(type)
    const [threadType, projectId, senderId] = ['thread_type', 'project_id', 'sender_user_id'].map((name) =>
      query.get(name),
    )
    const since = query.get('since') ?? ''

    // The audience check guards threads and messages alike, since both are drawn from this list.
    const conversations = [...world.conversations.values()].filter(
      (one) =>
        one.company_id === companyId &&
        one.kind !== 'run' &&
        audienceOf(world, one).includes(userId) &&
        (!threadType || one.kind === threadType) &&
        (!projectId || one.project_id === projectId),
    )
    // Direct messages are not offered as threads, but their messages can still be found below.
    const threads = conversations
      .filter(({ kind, last_message_at }) => kind !== 'dm' && (last_message_at ?? '') >= since)
      .map((one) => ({ ...pick(one, 'id', 'title', 'description', 'project_id'), thread_type: one.kind }))
    // Sorting newest first has to happen before the cut to MOST_HITS, so that the latest matches
    // are the ones kept. Timestamps are compared as text, which needs one sortable format
    // throughout.
    const messages = conversations
      .flatMap((one) =>
        messagesOf(world, one).map((message) => ({
          ...message,
          sender_name: message.sender_name ?? AGENT_NAME,
          thread_id: one.id,
        })),
      )
      .filter((message) => message.timestamp >= since && (!senderId || message.sender_user_id === senderId))
      .sort((a, b) => b.timestamp.localeCompare(a.timestamp))
    const people = world.members
      .filter((member) => member.company_id === companyId)
      .map((member) => orgUserRecord(world, member))

    const hits = {
      threads: wants('threads') ? findIn('thread', threads, ['title', 'description'], words) : [],
      messages: wants('messages') ? findIn('message', messages, ['content'], words) : [],
      users: wants('users') ? findIn('user', people, ['name', 'email'], words) : [],
    }
    // The total counts hits before the cut: 35 messages and 3 people give 20 and 3 entries but a
    // total of 38.
    return {
      threads: hits.threads.slice(0, MOST_HITS),
      messages: hits.messages.slice(0, MOST_HITS),
      users: hits.users.slice(0, MOST_HITS),
      total: hits.threads.length + hits.messages.length + hits.users.length,
    }
  }),
]
