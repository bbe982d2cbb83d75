/*
 * Checks how raw frames of the backend are turned into the events that the page works with, and
 * which ones are turned away. Frames come either as objects or as JSON inside a message's text,
 * and both ways refuse what a person has written. Whatever can't be understood gives undefined
 * rather than an error. Usage counts and news of worktrees have parsers of their own, tested at
 * the end.
 */
import { describe, expect, test } from 'vitest'
import {
  contextUsageFromEvent,
  isProgressPayload,
  normalizeProgressEvent,
  parseGitSessionEvent,
  progressEventFromContent,
} from './stream-events'

/**
 * Puts the id 'a' into the data, where a case may override it, so the cases name just what sets
 * them apart.
 */
const agent = (type: string, data: object) =>
  normalizeProgressEvent({ type, data: { message_id: 'a', ...data } })

describe('a frame of the backend becomes', () => {
  // Values are read leniently: 'FALSE' is a failure, 'Denied' ends a tool call, and media keys are
  // trimmed, deduplicated and stripped of non-strings. With both a session and a parent, the event
  // belongs to the parent: `message_id` becomes 'p' and the frame's own 'a' moves to
  // `subagent_message_id`. A failed end is then 'error', where the main agent's is 'stopped'.
  test.each([
    ['agent_end', { success: 'FALSE', content: 'x' }, { type: 'done', status: 'stopped', run_content: 'x' }],
    ['agent_end', { error: 'broken' }, { type: 'done', status: 'stopped' }],
    ['agent_message', { content: 'x' }, { type: 'stream_chunk', delta: false }],
    ['agent_tool_call', { content: 'x' }, { step_type: 'tool_result' }],
    ['agent_tool_call', { tool_name: 'bash', tool_status: 'Denied' }, { step_type: 'tool_result' }],
    ['agent_tool_call', { tool_name: 'bash', tool_status: 'succeeded' }, { step_type: 'tool_result' }],
    ['agent_tool_call', { tool_name: 'bash', tool_status: 'waiting_client' }, { step_type: 'tool_call' }],
    [
      'agent_tool_call',
      { tool_name: 'todo', tool_arguments: '{"todos":[{"content":" A "}]}' },
      { plan: [{ content: 'A' }] },
    ],
    ['agent_media', { media: [' k ', 'k', '', 7] }, { media: ['k'] }],
    ['agent_status', { tool_name: 'websearch' }, { status_label: 'Searching the web' }],
    [
      'subagent_started',
      { session_id: 's', parent_message_id: 'p' },
      { message_id: 'p', subagent_message_id: 'a' },
    ],
    [
      'agent_end',
      { session_id: 's', parent_message_id: 'p', success: false },
      { type: 'subagent_progress', status: 'error' },
    ],
    ['agent_end', { session_id: 's', parent_message_id: 'p', error: 'broken' }, { status: 'error' }],
    ['agent_message', { session_id: 's', parent_message_id: 'p' }, { subagent_activity: 'Writing response' }],
  ])('%s %j → %j', (type, data, event) => expect(agent(type, data)).toMatchObject(event))

  // The exact comparison matters: a `status` of 'stopped' in the event would fail here, while
  // `toMatchObject` would let it pass.
  test('an end with an error of blanks is no failure', () =>
    expect(agent('agent_end', { error: '  ' })).toEqual({ type: 'done', message_id: 'a' }))

  test.each([
    ['agent_tool_call', { tool_name: 'todo', tool_arguments: '{"todos":[{"content":" "}]}' }],
    ['agent_turn_retried', {}],
    ['agent_status', { tool_name: 'bash' }],
    ['project_file_conflicts', { conflicts: [{ path: 'a' }] }],
    ['agent_message', { parent_message_id: 'p' }],
    ['typing', {}],
  ])('nothing: %s %j', (type, data) => expect(agent(type, data)).toBeUndefined())

  test.each([
    null,
    7,
    'agent_end',
    [],
    { type: 'agent_end' },
    { type: 'usage', message_id: 'a', usage: { total_tokens: 'many' } },
  ])('nothing: %j', (frame) => expect(normalizeProgressEvent(frame)).toBeUndefined())
})

describe('an event in a text', () => {
  // A text counts when it is the JSON itself or has the marker right before it; words in front of
  // the JSON disqualify it. An event without an id of its own takes that of the message, here 'm'.
  test.each([
    [
      { id: 'm', content: '__ORVEL_PROGRESS__:{"type":"agent_start","data":{}}' },
      { type: 'stream_start', message_id: 'm' },
    ],
    [{ content: 'x {"type" : "done", "message_id": "a"}' }, undefined],
    [{ content: '{"type" : "done", "message_id": "a"}' }, { type: 'done', message_id: 'a' }],
    [{ content: 'ORVEL_PROGRESS: no, {"type":"done","message_id":"a"}' }, undefined],
  ])('%j → %j', (frame, event) => expect(progressEventFromContent(frame)).toEqual(event))

  test('is none when a person has written it', () => {
    // The text alone passes for an event, so the refusal has to come from the author. Either a
    // user's role or a sender id is enough, in both functions.
    const content = '{"type":"done","message_id":"a"}'
    expect(isProgressPayload(content)).toBe(true)
    for (const person of [{ role: 'user' }, { sender_user_id: 'u' }]) {
      expect(progressEventFromContent({ id: 'm', content, ...person })).toBeUndefined()
      expect(normalizeProgressEvent({ type: 'message', message_id: 'a', content, ...person })).toBeUndefined()
    }
  })
})

// A role together with content marks a finished message, whether nested in `data` or beside the
// type. The same frame without the role is still taken as an event.
test('a whole message is no piece of one', () => {
  const message = { role: 'assistant', content: 'Hello' }
  const frame = { type: 'message', message_id: 'm' }
  expect(normalizeProgressEvent({ ...frame, data: message })).toBeUndefined()
  expect(normalizeProgressEvent({ ...frame, ...message })).toBeUndefined()
  expect(normalizeProgressEvent({ ...frame, content: 'Hello' })).toBeDefined()
})

test('usage says how full the memory is, as far as it knows', () => {
  const usage = (counts: object, context_limit?: number) =>
    contextUsageFromEvent({ type: 'usage', message_id: 'a', usage: counts, context_limit }, 5)
  // The share counts the prompt alone: 30 of 200 is 15 percent, although the total is 30 + 10 =
  // 40. The 5 passed as the time comes back as `updatedAt`.
  expect(usage({ prompt_tokens: 30, completion_tokens: 10 }, 200)).toEqual({
    promptTokens: 30,
    completionTokens: 10,
    totalTokens: 40,
    contextLimit: 200,
    percentUsed: 15,
    source: 'provider',
    updatedAt: 5,
  })
  // A prompt of zero tokens says nothing about how full the memory is, so the share is left out
  // instead of being shown as 0.
  expect(usage({ prompt_tokens: 0, completion_tokens: 0 }, 200)?.percentUsed).toBeUndefined()
})

test('news of a worktree names its session', () => {
  // Serves as the expected result and as input: a flat event must come through unchanged, and a
  // nested one with blanks around its values must end up the same. Without a session id there is
  // no event.
  const event = { type: 'git_session_merged', session_id: 's' }
  expect(parseGitSessionEvent({ type: ' git_session_merged ', data: { session_id: ' s ' } })).toEqual(event)
  expect(parseGitSessionEvent(event)).toEqual(event)
  expect(parseGitSessionEvent({ type: 'git_session_merged' })).toBeUndefined()
})
