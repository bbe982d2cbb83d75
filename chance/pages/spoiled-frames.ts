/** What a workspace tells a page, and what is left of it where a service has its own idea of some member. */
import type { Conversation } from '@practice/workspace/talks/conversation-records'
import type { Frame } from '@practice/workspace/world'
import type { Dice } from '../dice'

/**
 * A fixed time keeps the frames the same whenever a seed is played again.
 */
const TIME = '2026-01-01T10:00:00Z'

/** Each frame that pages know, told of one conversation. */
export function framesOf({ id, session_id, project_id }: Conversation, question: string) {
  // Its id belongs to no existing talk, so frames with it bring in, archive or restore a thread
  // that the page did not load. Frames about the open talk use the id from the parameters.
  const thread = {
    id: 'new thread',
    project_id,
    title: 'Tea',
    session_id: 'new session',
    agent_type: 'cloud',
    thread_type: 'agent',
    created_by: 'somebody',
    created_at: TIME,
    last_message_at: TIME,
  }
  const topic = { id: 'new topic', title: 'Maps', member_count: 2, created_by: 'somebody', created_at: TIME }
  const meta = { icon: 'rocket', color: 'blue' }
  const git_binding = { repo_full_name: 'a/b', default_branch: 'main', provisioning_status: 'ready' }
  const project = { id: 'new project', name: 'Boats', is_personal: false, meta, git_binding }
  const person = { user_id: 'somebody', name: 'Bo', role: 'host', profile_image_url: null }
  // The call is anchored to the open talk by id, and the anchor type stays topic even when that
  // talk is of another kind.
  const call = { jam_id: 'call', anchor_type: 'topic', anchor_id: id }
  const jam = {
    ...call,
    status: 'active',
    started_by: 'somebody',
    started_at: TIME,
    participant_count: 1,
    participants: [person],
  }
  // Ties the played answer to a message that the page really shows. Many chat frames share the id
  // "answer", so together they can build up one turn, though the test draws them in random order.
  const answer = { message_id: 'answer', in_reply_to: question }
  const subagent = { session_id: 'sub', parent_message_id: 'answer', subagent_name: 'Scout' }
  // The id "tool" also appears in the approval and update frames, so these can meet a call that
  // the page already knows.
  const tool = { ...answer, tool_call_id: 'tool', tool_status: 'running', content: 'Found', duration_ms: 3 }
  // Arguments travel as JSON text. To spoil, that is a single string: it can be replaced whole or
  // left out, but no member inside it is touched.
  const todo = JSON.stringify({ todos: [{ content: 'Look', status: 'pending' }] })
  const missing = [{ user_id: 'somebody', name: 'Bo' }]

  const company: Frame[] = [
    {
      type: 'thread_activity',
      thread_key: id,
      message_id: 'm',
      last_message_at: TIME,
      sender_user_id: 'you',
    },
    { type: 'thread_read', thread_key: id, user_id: 'somebody', last_read_at: TIME },
    { type: 'thread_renamed', thread_id: id, title: 'Rain' },
    { type: 'thread_created', thread },
    { type: 'thread_archived', thread },
    { type: 'thread_restored', thread },
    { type: 'thread_pending_approval', thread_key: id, pending: true, tool_call_id: 'tool' },
    { type: 'jam_update', ...jam },
    { type: 'jam_transcript', jam_id: 'call', id: 's', participant_user_id: 'somebody', text: 'Hi' },
    { type: 'run_updated', parent_id: 'flow', kind: 'flow' },
    { type: 'online_users', user_ids: ['somebody'] },
    { type: 'user_presence', user_id: 'somebody', online: true },
  ]
  const user: Frame[] = [
    { type: 'project_added', project },
    { type: 'project_removed', project_id: 'new project' },
    { type: 'thread_added', thread, project_id },
    { type: 'topic_added', thread: topic },
    { type: 'topic_removed', topic_id: 'new topic' },
    { type: 'dm_added' },
    { type: 'jam_update', ...jam },
    { type: 'jam_declined', jam_id: 'call', declined_by: 'somebody', declined_by_name: 'Bo' },
    { type: 'jam_join_request', jam_id: 'call', request_id: 'r', status: 'pending' },
    { type: 'agent_active', user_ids: ['somebody'] },
    { type: 'chrome_executor_status', online: true, session_id },
  ]
  const chat: Frame[] = [
    { type: 'agent_start', data: answer },
    { type: 'agent_message', data: { ...answer, content: 'some words ', delta: true } },
    { type: 'agent_status', data: { ...answer, tool_name: 'websearch' } },
    { type: 'agent_tool_call', data: { ...tool, tool_name: 'websearch', tool_arguments: '{"query":"x"}' } },
    { type: 'agent_tool_call', data: { ...tool, tool_name: 'todo', tool_arguments: todo } },
    { type: 'agent_media', data: { ...answer, media: ['chat/x.png'] } },
    { type: 'agent_turn_retried', data: { ...answer, content: 'Words' } },
    { type: 'agent_end', data: { ...answer, content: 'Words', success: true } },
    { type: 'subagent_started', data: subagent },
    { type: 'agent_message', data: { ...subagent, message_id: 'z' } },
    { type: 'project_file_conflicts', data: { ...answer, conflicts: [{ path: 'a', conflict_path: 'b' }] } },
    { type: 'stream_snapshot', message_id: 'answer', content: 'some' },
    { type: 'usage', message_id: 'answer', usage: { prompt_tokens: 3 }, model: 'm', context_limit: 100 },
    { type: 'done', message_id: 'answer', steps: [{ type: 'tool_call', name: 'websearch' }] },
    { type: 'message', id: 'said', role: 'user', content: 'Hi', sender_user_id: 'you', timestamp: TIME },
    { type: 'message', data: { id: 'answer', role: 'assistant', content: 'Words', in_reply_to: question } },
    { type: 'message_status', message_id: question, status: 'done', timestamp: TIME },
    { type: 'message_edited', message_id: question, content: 'Edited', edited_at: TIME },
    {
      type: 'reaction_updated',
      message_id: question,
      reactions: [{ emoji: '👀', count: 1, user_ids: ['you'] }],
    },
    { type: 'queue_message_updated', message_id: question, content: 'Other', media: ['chat/a.txt'] },
    { type: 'queue_message_deleted', message_id: 'said', assistant_message_id: 'answer' },
    { type: 'tool_call_updated', data: { tool_call_id: 'tool' } },
    {
      type: 'group_mention_notice',
      message_id: question,
      groups: [{ group_id: 'g', group_name: 'G', missing }],
    },
    { type: 'thread_title', thread_id: id, title: 'Tea' },
    { type: 'git_session_pr_created', session_id, changed_files_count: 2, pull_request: { number: 4 } },
    { type: 'typing', sender_user_id: 'somebody' },
    { type: 'error', message: 'No' },
  ]
  // The keys are the channel names that the test draws from, and each list holds what it sends
  // over that channel.
  return { company, user, chat }
}

/**
 * Grows to 500 layers, objects and arrays in turn: depth 0 gives { id: 'deep' }, depth 1 gives [{
 * id: 'deep' }], and the outermost layer is an array. Code that walks a value by recursion meets
 * real depth here.
 */
let nested: unknown = 'deep'
for (let depth = 0; depth < 500; depth += 1) nested = depth % 2 ? [nested] : { id: nested }

/**
 * Some look almost right: a date with month 13, and two names that plain objects already answer
 * to, so a lookup by them finds something that nobody stored. The last is 100,000 characters long.
 */
const TEXTS = ['', ' ', 'x', '2026-13-45', 'constructor', '__proto__', 'word '.repeat(20_000)]
const OTHERS = [...TEXTS, null, true, 0, -1, 1e308, [], {}, [null], ['a', 3], [[]], { id: 1 }, nested]

/** Replaces one of its members, at any depth, or leaves it out. */
function spoil(frame: Frame, dice: Dice): void {
  // Pairs of an owner and a name, because leaving a member out or replacing it needs the object
  // that holds it.
  const members: [Record<string, unknown>, string][] = []
  const collect = (value: unknown, depth = 0) => {
    // The limit keeps the walk to five levels of members. Without it, a nested value from an
    // earlier round would add hundreds of entries and crowd out the frame's own members.
    if (typeof value !== 'object' || value === null || depth > 4) return
    // For an array the names are its indexes, so single entries can be spoiled like members.
    for (const name of Object.keys(value)) {
      const record = value as Record<string, unknown>
      // The type stays at each level, so a spoiled frame still goes to the code that handles its
      // kind. The other members are fair game, including a whole data object.
      if (name !== 'type') members.push([record, name])
      collect(record[name], depth + 1)
    }
  }
  collect(frame)
  // A frame like dm_added has nothing but its type and goes out as it is.
  if (members.length === 0) return
  const [record, name] = dice.oneOf(members)
  // One time in five the member goes missing. Otherwise it gets a clone, since a second round may
  // spoil the inside of the new value and would then change OTHERS for the frames that follow.
  if (dice.happens(0.2)) delete record[name]
  else record[name] = structuredClone(dice.oneOf(OTHERS))
}

export function spoiled(frame: Frame, dice: Dice): Frame {
  // The test draws from the same lists hundreds of times, so the original must stay whole.
  const copy = structuredClone(frame)
  // Spoils at least once and goes on with a chance of 0.4, which makes about 1.7 rounds on
  // average. A later round may hit what an earlier one put in.
  do spoil(copy, dice)
  while (dice.happens(0.4))
  return copy
}
