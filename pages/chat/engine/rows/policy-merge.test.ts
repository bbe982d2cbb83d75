/*
 * Pins down how records of tool calls are merged into a conversation's rows, which of two records
 * wins, and when a paused answer goes on. Small builders make a waiting record, a question, an
 * answer and a step, and each case overrides just the fields it is about. The merged lists are
 * then reduced to short texts, so one line shows both the order of the rows and where each record
 * ended up. Many cases pass the result of one merge on to the next, to the removal of duplicates
 * or to the resuming. Where nothing should change they compare with toBe, since the same object
 * has to come back.
 */
import { describe, expect, it } from 'vitest'
import type { AgentTraceStep, ChatMessage, ToolCallPolicy } from '../message/chat-message'
import { isNewerPolicy, isPolicyLive, policyStepStatus } from '../message/policy'
import { dedupeToolCallPolicies, mergeToolCallSnapshots, resumeMessageForToolCall } from './policy-merge'

/**
 * By default a call that waits for approval at revision 1. The given fields are spread last and so
 * win over the defaults.
 */
const record = (tool_call_id: string, fields: Partial<ToolCallPolicy> = {}): ToolCallPolicy => ({
  tool_call_id,
  status: 'waiting_approval',
  revision: 1,
  viewer_actions: ['allow'],
  integration_provider: 'github',
  integration_action_name: 'create_issue',
  ...fields,
})
/**
 * The question is at 1000 and answers are at 2000, which leaves room for the row that a later case
 * expects between them at 1001.
 */
const question: ChatMessage = { id: 'q', message: 'Hi', isUser: true, timestamp: new Date(1000) }
const answer = (id: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  message: 'Well.',
  isUser: false,
  timestamp: new Date(2000),
  ...fields,
})
/**
 * Without an id the key is left out altogether, so such a step can only be found by what it calls.
 */
const step = (id: string, name: string, call: unknown, toolCallId?: string): AgentTraceStep => ({
  id,
  type: 'tool_call',
  name,
  arguments: JSON.stringify(call),
  ...(toolCallId && { toolCallId }),
})
/**
 * The same action as in the default record, written differently: "create issue" and "GitHub"
 * against create_issue and github. Cases that match by action depend on that difference.
 */
const createIssue = { name: 'create issue', provider: 'GitHub', input: { title: 'Late' } }
/**
 * The fixed 9000 takes the place of the clock. Called without policies it merges an empty list.
 */
const merge = (messages: ChatMessage[], ...policies: ToolCallPolicy[]) =>
  mergeToolCallSnapshots(messages, policies, 9000)
const ids = (messages: readonly ChatMessage[]) => messages.map(({ id }) => id).join(' ')
/** The calls that each message's steps and details hold: "a: t1 | t1". */
const holdings = (messages: readonly ChatMessage[]) =>
  messages.map(({ id, agentTrace = [], toolDetails = [] }) => {
    // A dash stands for a part without a record: "a: t - | t" means that the first of two steps
    // and the only detail hold t.
    const of = (parts: { policy?: ToolCallPolicy }[]) =>
      parts.map(({ policy }) => policy?.tool_call_id ?? '-').join(' ')
    return `${id}: ${of(agentTrace)} | ${of(toolDetails)}`
  })

// The revision decides first: completed at 2 stays against failed at 1, and gives way to paused
// when that has the higher one. At equal revisions the status decides, so completed yields to
// failed but not to executing.
it.each([
  ['waiting_approval', 1, 'executing', 1, true],
  ['completed', 1, 'executing', 1, false],
  ['completed', 1, 'failed', 1, true],
  ['completed', 2, 'failed', 1, false],
  ['completed', 1, 'paused', 2, true],
])('%s at %i gives way to %s at %i: %s', (status, revision, next, nextRevision, isNewer) => {
  const held = record('t', { status, revision })
  expect(isNewerPolicy(held, record('t', { status: next, revision: nextRevision }))).toBe(isNewer)
})

// The last two columns are gathered into isOpen, for an ordinary call and for a client_tool. They
// differ only for the unknown status, which is open just for the latter, though its step counts as
// running in both.
it.each([
  ['waiting_approval', 'running', true, true],
  ['waiting_client', 'running', true, true],
  ['paused', 'running', true, true],
  ['executing', 'running', true, true],
  ['succeeded', 'completed', false, false],
  ['completed', 'completed', false, false],
  ['denied', 'failed', false, false],
  ['failed', 'failed', false, false],
  ['of a newer service', 'running', false, true],
])('a call that is %s has a step that is %s; it is open: %s, in Chrome: %s', (status, step, ...isOpen) => {
  const policies = [record('t', { status }), record('t', { status, kind: 'client_tool' })]
  expect(policies.map(policyStepStatus)).toEqual([step, step])
  expect(policies.map(isPolicyLive)).toEqual(isOpen)
})

describe('a record', () => {
  // Built once and shared by the cases below, so a merge that altered its input would make them
  // depend on their order.
  const waiting = merge(
    [question, answer('a', { toolDetails: [{ id: 't', name: 'run_tool' }] })],
    record('t'),
  )

  it('pauses the message whose call it holds', () => {
    expect(waiting[1]).toMatchObject({ status: 'paused', isStreaming: false, toolDetails: [{ id: 't' }] })
  })

  // A summary or an error message of the record becomes the result; without one a fixed sentence
  // is expected. Both failed and denied count as errors.
  it.each([
    ['completed', {}, 'Executed successfully', false],
    ['succeeded', { result_summary: 'Issue 4' }, 'Issue 4', false],
    ['failed', { error_message: 'No such place' }, 'No such place', true],
    ['denied', {}, 'Tool execution request was denied.', true],
  ])('leaves its result when it is %s', (status, fields, result, isError) => {
    const [, message] = merge(waiting, record('t', { status, revision: 2, ...fields }))
    expect(message?.toolDetails).toMatchObject([{ result, isError }])
  })

  it('changes no object when it says nothing new, or is late', () => {
    // In this list the record sits on a step as well, while the other list holds it only on a
    // detail, so both ways of storing it are tried.
    const traced = merge(
      [answer('a', { agentTrace: [step('1', 'run_tool', createIssue, 't')] })],
      record('t'),
    )
    for (const list of [waiting, traced]) {
      expect(merge(list, record('t'))).toBe(list)
      // Revision 0 is older than the 1 already held, so even a final status is ignored.
      expect(merge(list, record('t', { revision: 0, status: 'completed' }))).toBe(list)
      expect(merge(list)).toBe(list)
    }
  })
})

describe('finds its step', () => {
  const asks = [step('1', 'ask', { q: 1, r: 2 }), step('2', 'ask', { q: 2 })]
  const ask = (id: string, fields: Partial<ToolCallPolicy> = {}) => record(id, { kind: 'ask', ...fields })

  // Columns are the title, the steps of the answer, the records to merge and what the answer holds
  // afterwards. In the fourth row the first step has the same action but carries the id s, so t
  // goes to the second. An ask with arguments finds the step with equal ones; with only the
  // message's id it takes the first.
  it.each<[string, AgentTraceStep[], ToolCallPolicy[], string]>([
    ['by its id', [step('1', 'x', {}, 't')], [record('t')], 't | t'],
    ['by its action, however it is written', [step('1', 'run_tool', createIssue)], [record('t')], 't | t'],
    [
      'only one of two alike',
      [step('1', 'run_tool', createIssue), step('2', 'run_tool', createIssue)],
      [record('t')],
      't - | t',
    ],
    [
      'though an earlier one is alike that has no record',
      [step('1', 'run_tool', createIssue, 's'), step('2', 'run_tool', createIssue, 't')],
      [record('t')],
      '- t | t',
    ],
    ['by what it asks', asks, [ask('t', { arguments_canonical: '{"q":2}' })], '- t | t'],
    ['as the only ask of the message', asks, [ask('t', { chat_message_id: 'a' })], 't - | t'],
  ])('%s', (_how, agentTrace, policies, held) => {
    expect(holdings(merge([question, answer('a', { agentTrace })], ...policies))[1]).toBe(`a: ${held}`)
  })

  // Both answers have the same unclaimed step, and the first one listed gets the record.
  it('in one message only, though several would fit', () => {
    const agentTrace = [step('1', 'run_tool', createIssue)]
    const merged = merge([answer('a', { agentTrace }), answer('b', { agentTrace })], record('t'))
    expect(holdings(merged)).toEqual(['a: t | t', 'b: - | '])
  })

  // The step already belongs to s. Even revision 9 doesn't push that out, because revisions only
  // count between records of one call; t gets a row of its own instead.
  it('and never that of another call', () => {
    const agentTrace = [
      { ...step('1', 'run_tool', createIssue), policy: record('s', { status: 'completed' }) },
    ]
    const merged = merge([question, answer('a', { agentTrace })], record('t', { revision: 9 }))
    expect(holdings(merged)).toEqual(['q:  | ', 'a: s | ', 'tool-group-t:  | t'])
  })
})

describe('a record that no row mentions', () => {
  it('becomes a row of its own, above an answer that has just begun', () => {
    // The blank text matters: the row goes above an answer that streams but has said nothing,
    // whereas below an answer with text it comes last.
    const beginning = answer('a', { message: ' ', isStreaming: true })
    const merged = merge([question, beginning], record('t', { created_at: '2026-03-01T10:00:00Z' }))
    expect(ids(merged)).toBe('q tool-group-t a')
    expect(merged[1]).toMatchObject({
      message: 'Used tools: create issue',
      isToolCall: true,
      toolName: 'run_tool',
    })
    expect(merged[1]?.timestamp.toISOString()).toBe('2026-03-01T10:00:00.000Z')
    expect(ids(merge([question, answer('a')], record('t')))).toBe('q a tool-group-t')
  })

  it('waits behind the question for the message that made the call', () => {
    // No listed message is called b, so a row with that id is made to hold the place, one
    // millisecond after the question. Both records name b and share that row.
    const owned = record('t', { chat_message_id: 'b' })
    const merged = merge([question, answer('a')], owned, record('u', { chat_message_id: 'b' }))
    expect(holdings(merged)).toEqual(['q:  | ', 'b:  | t u', 'a:  | '])
    expect(merged[1]).toMatchObject({ status: 'paused', message: '', workerName: 'Orvel' })
    expect(merged[1]?.timestamp.getTime()).toBe(1001)
    // The real message has come under another id and brings the same record. The row named by
    // chat_message_id keeps it, and the other loses its detail.
    const arrived = answer('local', { toolDetails: [{ id: 't', name: 'run_tool', policy: owned }] })
    const bare = merge([question], owned)
    expect(holdings(dedupeToolCallPolicies([...bare, arrived]))).toEqual(['q:  | ', 'b:  | t', 'local:  | '])
  })

  it('goes to its message when that is listed', () => {
    const merged = merge([question, answer('a')], record('t', { chat_message_id: 'a' }))
    expect(holdings(merged)[1]).toBe('a:  | t')
    expect(merged[1]?.toolDetails?.[0]?.runTool?.actionName).toBe('create_issue')
  })
})

// A row made only for the record disappears once a real message holds it. Between two real
// messages the one with the call among its details keeps it, even though the step of the other has
// the status executing; a step keeps it only against the made row.
it('leaves a record on the message that made the call', () => {
  const group = merge([], record('t'))
  const agentTrace = [{ ...step('1', 'run_tool', createIssue), policy: record('t', { status: 'executing' }) }]
  const real = answer('a', { toolDetails: [{ id: 't', name: 'run_tool', policy: record('t') }] })
  expect(holdings(dedupeToolCallPolicies([...group, real]))).toEqual(['a:  | t'])
  expect(holdings(dedupeToolCallPolicies([answer('b', { agentTrace }), real]))).toEqual([
    'b: - | ',
    'a:  | t',
  ])
  const alone = [...group, answer('b', { agentTrace })]
  expect(holdings(dedupeToolCallPolicies(alone))).toEqual(['b: t | '])
})

it('shows the agent at work again once its call may run', () => {
  const [row] = merge([answer('a', { toolDetails: [{ id: 't', name: 'run_tool' }] })], record('t'))
  const allowed = record('t', { status: 'executing', revision: 2 })
  // Merging only updates the record; it takes this second call to make the paused answer stream
  // again, with the given time as the start of thinking.
  const resumed = resumeMessageForToolCall(merge([row!], allowed), allowed, 9000)
  expect(resumed[0]).toMatchObject({ isStreaming: true, status: 'processing', thinkingStartTime: 9000 })
  // Once the answer is at work, resuming again changes nothing.
  expect(resumeMessageForToolCall(resumed, allowed)).toBe(resumed)
  const denied = record('t', { status: 'denied', revision: 2 })
  const refused = merge([row!], denied)
  expect(resumeMessageForToolCall(refused, denied)).toBe(refused)
  // The answer holds a second call, u, that still waits for approval, so allowing t alone doesn't
  // set it going.
  const both = merge([row!], allowed, record('u', { chat_message_id: 'a' }))
  expect(resumeMessageForToolCall(both, allowed)).toBe(both)
  // A message that is already done isn't reopened by a late permission.
  const ended = merge([{ ...row!, status: 'done' }], allowed)
  expect(resumeMessageForToolCall(ended, allowed)).toBe(ended)
})
