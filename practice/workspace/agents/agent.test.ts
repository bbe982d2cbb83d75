/*
 * Plays a person at a browser window against a started workspace and checks how an agent's turns
 * run in a conversation. Messages go in as socket frames, and the tests wait for the frames that
 * come back. Where a person decides or stops something, they call decideToolCall and stopRun on
 * the same world, or the stop route over HTTP. Most tests start from an existing thread, looked up
 * by title; the last one makes a local-agent thread of its own.
 */
import { expect, test } from 'vitest'

import { decideToolCall } from './decisions'
import { startWorkspace } from '../testing'
import { stopRun } from './turns'

/**
 * Each call starts a workspace of its own, so tests share no messages or tool calls. The title
 * must belong to an existing conversation: the `!` only quiets the compiler, and an unknown title
 * fails at `thread.session_id`.
 */
async function openThread(title: string) {
  const workspace = await startWorkspace()
  const yara = await workspace.signIn('yara@northwind.example')
  const window = await workspace.listen(yara)
  const thread = [...workspace.world.conversations.values()].find((one) => one.title === title)!
  window.send({ type: 'subscribe', channel: 'chat', session_id: thread.session_id })
  window.send({ type: 'subscribe', channel: 'company' })
  await window.next('online_users')
  const say = (content: string) => window.send({ type: 'message', session_id: thread.session_id, content })
  return { world: workspace.world, yara, window, thread, say }
}

test('answers in pieces, then as one message; a second question waits its turn', async () => {
  const { window, say } = await openThread('Numbers for week 14')
  say('Hello there')
  say('And another thing')
  // The first message finds nothing busy or queued and so gets "processing" at once; the second
  // has to wait for the turn that this one starts.
  const first = await window.next('message')
  expect(first.data.status).toBe('processing')
  const { data } = await window.next('agent_start')
  expect(data.in_reply_to).toBe(first.data.id)
  let text = ''
  // The agent speaks word by word, each piece keeping the space after it. An "it." in mid-sentence
  // arrives as "it. " and does not end the loop; only the last word comes without a space.
  for (let end = false; !end;) {
    const frame = await window.next('agent_message', ({ type }) => type === 'agent_message')
    text += frame.data.content
    end = text.endsWith('it.')
  }
  expect((await window.next('agent_end')).data).toMatchObject({ message_id: data.message_id, content: text })
  const answer = await window.next('message', (frame) => frame.data.role === 'assistant')
  expect(answer.data).toMatchObject({ content: text, status: 'done', in_reply_to: first.data.id })
  // answerWith closes a turn before it takes the next, so this start belongs to the second
  // question.
  expect((await window.next('agent_start')).data.in_reply_to).not.toBe(first.data.id)
})

test('waits for an approval, goes on with it, and takes a refusal', async () => {
  const { window, say, yara, world, thread } = await openThread('Numbers for week 14')
  // Both decisions run in one thread, one after the other: each round waits for its final answer
  // before the next message is sent.
  for (const [decision, status] of [
    ['allow', 'succeeded'],
    ['reject', 'denied'],
  ] as const) {
    say('Please publish the preview')
    const { tool_call_id } = await window.next('thread_pending_approval', ({ pending }) => pending)
    const toolCall = world.toolCalls.get(tool_call_id)!
    expect(toolCall.status).toBe('waiting_approval')
    // Has to be read before the decision, while the turn is paused: beginRequest keeps the words
    // spoken so far in the reply when it pauses.
    const read = world.messages.get(thread.id)!.findLast(({ role }) => role === 'assistant')!.content
    decideToolCall(world, toolCall, yara.userId, decision)
    await window.next('thread_pending_approval', ({ pending }) => !pending)
    const answer = await window.next('message', (frame) => frame.data.role === 'assistant')
    expect(read).not.toBe('')
    // What follows the decision is added as a new paragraph, also after a refusal, where the agent
    // says that it leaves things as they are.
    expect(answer.data.content.startsWith(`${read}\n\n`)).toBe(true)
    expect(toolCall.status).toBe(status)
    // The first decision removed the entry that waits for this tool call, so a second one is
    // refused with 409.
    expect(() => decideToolCall(world, toolCall, yara.userId, decision)).toThrow('already')
  }
})

test('stops when told, also while it waits for a person', async () => {
  const { window, world, thread } = await openThread('Faster checkout page')
  const question = world.messages.get(thread.id)![0]!
  const { assistant_message_id } = stopRun(world, question.id)
  const stopped = await window.next('message_status', ({ status }) => status === 'stopped')
  expect(stopped.message_id).toBe(assistant_message_id)
  // Stopping aborts the run, and the abort listener in `decision` marks the open call as denied
  // and clears its actions, so nobody is still offered a choice.
  expect([...world.toolCalls.values()].every(({ viewer_actions }) => viewer_actions.length === 0)).toBe(true)
  expect(() => stopRun(world, question.id)).toThrow('finished')
})

test('gives up a message that no local agent has begun with, and goes on to the next', async () => {
  const { call, signIn, listen } = await startWorkspace()
  const yara = await signIn('yara@northwind.example')
  await call('/api/agent/heartbeat', yara, {})
  const { body: projects } = await call('/api/projects', yara)
  const { body: thread } = await call(`/api/projects/${projects[0].id}/threads`, yara, {
    agent_type: 'local',
  })
  const window = await listen(yara)
  window.send({ type: 'subscribe', channel: 'chat', session_id: thread.session_id })
  window.send({ type: 'message', session_id: thread.session_id, content: 'Hello there' })
  const { data: question } = await window.next('message')
  // With a local agent the server only pings and opens no turn itself. Nothing here takes the turn
  // up, so the question stays without a reply.
  await window.next('agent_ping')
  const stop = () => call(`/api/messages/${question.id}/stop`, yara, {})
  window.send({ type: 'message', session_id: thread.session_id, content: 'And another thing' })
  await window.next('message')
  expect(await stop()).toEqual({ status: 200, body: { message_id: question.id } })
  // There is no reply to mark as stopped, so the question itself is closed as "done", which lets
  // the next one be called.
  expect(await window.next('message_status')).toMatchObject({ message_id: question.id, status: 'done' })
  await window.next('agent_ping')
  expect(await stop()).toMatchObject({ status: 409 })
})
