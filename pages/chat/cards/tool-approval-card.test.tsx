// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { ToolDetail } from '../engine/message/chat-message'
import { BulkToolApprovalCard, groupToolCallsByAccessRun } from './bulk-tool-approval-card'
import { playBackend, refuse } from '@/workspace/testing'
import { policyWith, showCard } from './testing'
import { ToolApprovalCard } from './tool-approval-card'

// The texts are read from the whole body, so a card left over from one test would show up in the
// next.
afterEach(cleanup)

/**
 * Two ids on purpose: a decision may name its maker by either one, "z1" or "u1", and both must
 * lead to Kim.
 */
const KIM = { id: 'u1', zitadel_user_id: 'z1', name: 'Kim', email: 'kim@x.example' }
const PEOPLE = { 'GET /users': [KIM] }
/**
 * Labels in the order of the page. The query gives an empty list where there are no buttons, so
 * their absence can be compared too.
 */
const buttons = () => screen.queryAllByRole('button').map((button) => button.textContent)
const text = () => document.body.textContent
/**
 * Draws a paused call with a summary; fields given by a test replace both.
 */
const show = (fields: Parameters<typeof policyWith>[0]) =>
  showCard(policyWith({ summary: 'Publish the preview', ...fields }), (policy) => (
    <ToolApprovalCard policy={policy} />
  ))

// The labels have an order of their own, with the refusal first, whatever the order of the
// viewer's actions. A computer app is asked about in other words, and a viewer without any action
// sees who is being waited for.
it.each([
  [['allow', 'allow_always', 'reject'], undefined, ['Deny', 'Always allow', 'Approve']],
  [['allow'], undefined, ['Approve']],
  [['allow_always'], undefined, ['Always allow']],
  [['allow', 'reject'], 'computer_app', ["Don't allow", 'Allow']],
  [[], undefined, []],
])('offers what the viewer may do: %j for %s', (viewer_actions, kind, labels) => {
  playBackend()
  show({ viewer_actions, kind })
  // Compared as a whole, so a button too many fails as well as one too few.
  expect(buttons()).toEqual(labels)
  expect(text()).toContain(labels.length > 0 ? 'Paused until you decide' : 'Waiting for a project member')
})

// Kim is found through the list of users, "u9" isn't in it and is shown as it stands, and a
// decision without a maker goes to "an operator". A failure shows its own message or, without one,
// a general sentence.
it.each([
  [{ status: 'completed', decision_by_user_id: 'z1' }, 'Approved by Kim'],
  [{ status: 'succeeded', decision_by_user_id: 'u9', kind: 'computer_app' }, 'Allowed by u9'],
  [{ status: 'denied', kind: 'computer_app' }, 'Not allowed by an operator'],
  [{ status: 'failed', error_message: 'The server is full.' }, 'The server is full.'],
  [{ status: 'failed' }, 'Tool execution failed after approval.'],
])('tells how it ended: %j', async (fields, outcome) => {
  playBackend(PEOPLE)
  show(fields)
  expect(buttons()).toEqual([])
  // The name depends on a request for the users, so it can appear later than the card.
  await waitFor(() => expect(text()).toContain(outcome))
})

it('shows what an approval would change, and no secret among it', () => {
  playBackend()
  // One secret has a telling key itself, the other lies one level below such a key; neither value
  // may reach the page, while the harmless recipient must.
  const input = { to: 'all customers', api_key: 'sk-12345', auth: { token: 'abc' }, count: 3 }
  show({ arguments_canonical: JSON.stringify({ provider: 'mail', name: 'send', input }) })
  expect(text()).toContain('all customers')
  expect(text()).not.toMatch(/sk-12345|abc/)
})

it('says what is to be done where the agent has no words for it', () => {
  playBackend()
  // With no summary the title is made from the action's name: "delete_file" becomes "Delete File".
  show({ summary: null, integration_action_name: 'delete_file' })
  expect(text()).toContain('Delete File')
})

// Here the secret is part of a longer text: a JSON body, a header line, a header's name and value,
// and a query string. Each input also carries "Ann", so hiding everything would fail too.
it.each([
  { body: '{"password":"hunter2","to":"Ann"}' },
  { headers: ['Authorization: Bearer hunter2', 'To: Ann'] },
  { headers: [{ name: 'X-Sign-In', value: 'Bearer hunter2-hunter2' }, 'Ann'] },
  { url: 'https://x.example/?access_token=hunter2&to=Ann' },
])('shows no secret that stands within a text: %j', (input) => {
  playBackend()
  show({ arguments_canonical: JSON.stringify({ provider: 'web', name: 'post', input }) })
  expect(text()).toContain('Ann')
  expect(text()).not.toContain('hunter2')
})

it('stands also for a call whose arguments nest without end', () => {
  playBackend()
  // Valid JSON, 20,000 objects deep. A walk that calls itself once per level can exhaust the stack
  // on it, and an error thrown while drawing would take the buttons away.
  show({ arguments_canonical: `${'{"a":'.repeat(20_000)}1${'}'.repeat(20_000)}` })
  expect(buttons()).toContain('Deny')
})

describe('a decision', () => {
  it('that the backend takes without a word counts, and its outcome comes later', async () => {
    // A response with status 204 must not have a body; the constructor throws if it is given one.
    const takeSilently = () => new Response(null, { status: 204 })
    playBackend({ 'POST /tool-calls/call/approve': takeSilently })
    const card = show({})
    fireEvent.click(screen.getByText('Approve'))
    await waitFor(() => expect(card.goesOn()).toBe(1))
    // With no record in the answer the card stays with its own "executing" one until the
    // conversation hears more.
    expect(text()).toContain('Running tool…')
    // A higher revision than the held one, so that it is accepted.
    card.hear(policyWith({ status: 'completed', revision: 3 }))
    expect(text()).toContain('Approved by an operator')
  })

  it('shows at once, and counts when the backend has taken it', async () => {
    const { written } = playBackend({
      'POST /tool-calls/call/approve': policyWith({ status: 'completed', revision: 3 }),
    })
    const card = show({})
    fireEvent.click(screen.getByText('Approve'))
    // Checked without waiting: the card must change on the click, before the backend has answered.
    expect(text()).toContain('Running tool…')
    await waitFor(() => expect(text()).toContain('Approved by an operator'))
    // First the card's own guess, which keeps revision 1, then the backend's record with revision
    // 3.
    expect(card.records()).toEqual(['executing 1', 'completed 3'])
    expect(card.goesOn()).toBe(1)
    // One click may lead to no more than one writing request.
    expect(written()).toEqual(['POST /tool-calls/call/approve'])
  })

  it('for all calls to come has the project’s tools read anew', async () => {
    playBackend()
    const queryKey = queryKeys.projects.toolsProfile('W', 'P')
    const queryFn = vi.fn(async () => ({}))
    const read = () => queryClient.fetchQuery({ queryKey, queryFn, staleTime: Infinity })
    await read()
    const card = show({ viewer_actions: ['allow', 'allow_always'] })
    fireEvent.click(screen.getByText('Always allow'))
    await waitFor(() => expect(card.goesOn()).toBe(1))
    await read()
    expect(queryFn).toHaveBeenCalledTimes(2)
  })

  // Runs with and without a revision, because the card has to find its way back to "paused" even
  // where there is no number to compare.
  it.each([1, undefined])('that did not arrive can be made again, in revision %s', async (revision) => {
    // Read anew at each request, so that reassigning it below changes what the backend answers
    // from then on.
    let answer: unknown = refuse(503, { message: 'Busy' })
    playBackend({
      'POST /tool-calls/call/approve': () => (typeof answer === 'function' ? answer() : answer),
    })
    show({ revision })
    // Failing twice shows that the state restored after the first failure is good enough to decide
    // from again.
    for (const _attempt of ['first', 'second']) {
      fireEvent.click(screen.getByText('Approve'))
      expect(text()).toContain('Running tool…')
      await waitFor(() => expect(text()).toContain('Busy'))
      expect(text()).toContain('Paused until you decide')
    }
    // Now the backend takes the decision, and the same button on the same card must lead to the
    // end.
    answer = policyWith({ status: 'completed', revision: 2 })
    fireEvent.click(screen.getByText('Approve'))
    await waitFor(() => expect(text()).toContain('Approved by'))
  })

  // A conflict means that somebody else was first. The card shows the backend's message and
  // doesn't send the agent on, since this viewer's decision didn't count.
  it('that comes too late says so, and gives way to the one that came first', async () => {
    playBackend({
      ...PEOPLE,
      'POST /tool-calls/call/approve': refuse(409, { message: 'This has already been decided.' }),
    })
    const card = show({})
    fireEvent.click(screen.getByText('Approve'))
    await waitFor(() => expect(text()).toContain('This has already been decided.'))
    expect(card.goesOn()).toBe(0)
    // The record of the decision that did count arrives from elsewhere with a higher revision. It
    // must replace the card's state and also clear the message about being late.
    card.hear(policyWith({ status: 'denied', revision: 2, decision_by_user_id: 'u1' }))
    expect(text()).toContain('Denied by Kim')
    expect(text()).not.toContain('already')
  })

  // Unlike the busy backend above, this refusal is final: the call turns to "failed" instead of
  // going back to "paused".
  it('that the backend refuses with a reason ends the call', async () => {
    playBackend({ 'POST /tool-calls/call/deny': refuse(422, { error_message: 'The agent has gone.' }) })
    const card = show({})
    fireEvent.click(screen.getByText('Deny'))
    await waitFor(() => expect(text()).toContain('The agent has gone.'))
    // The failure has the same revision as the guess before it, since the refusal brings no record
    // with a new one.
    expect(card.records()).toEqual(['executing 1', 'failed 1'])
  })
})

/**
 * The id serves as the action's name too, so messages can be checked by it. All belong to the
 * access run "run" unless a test says otherwise.
 */
const detail = (id: string, fields: Parameters<typeof policyWith>[0] = {}): ToolDetail => ({
  name: 'run_tool',
  policy: policyWith({ tool_call_id: id, tool_access_run_id: 'run', integration_action_name: id, ...fields }),
})

it('groups the actions of one access run, and nothing else', () => {
  // One of each sort: "a" and "b" share a run and are still open, "app" is of a kind that isn't
  // grouped, "alone" has a run to itself, and "done" has ended.
  const details = [
    detail('a'),
    detail('app', { kind: 'computer_app' }),
    detail('alone', { tool_access_run_id: 'other' }),
    detail('b', { kind: 'integration', status: 'executing' }),
    detail('done', { status: 'completed' }),
  ]
  const { groups, rest } = groupToolCallsByAccessRun(details)
  const ids = (list: readonly ToolDetail[]) => list.map(({ policy }) => policy!.tool_call_id)
  expect(groups.map(ids)).toEqual([['a', 'b']])
  // The rest isn't in the order of the input: those that can't be grouped come first, followed by
  // the one whose run has no second action.
  expect(ids(rest)).toEqual(['app', 'done', 'alone'])
})

it('decides many actions one after the other, and names those that failed', async () => {
  // The middle one fails, to show that the third is still sent after it.
  const { sent } = playBackend({
    'POST /tool-calls/one/approve': policyWith({ tool_call_id: 'one', status: 'executing', revision: 2 }),
    'POST /tool-calls/two/approve': refuse(500, {}),
    'POST /tool-calls/three/approve': policyWith({ tool_call_id: 'three', status: 'executing', revision: 2 }),
  })
  const details = ['one', 'two', 'three'].map((id) => detail(id))
  // The record given to showCard plays no part here, as the drawing function ignores it and uses
  // the details.
  const card = showCard(policyWith(), () => <BulkToolApprovalCard toolDetails={details} />)
  expect(text()).toContain('3 actions need approval')
  fireEvent.click(screen.getByText('Approve all'))
  await screen.findByText('Failed to approve two')
  // Exact order and number of requests: nothing is sent twice, and the failure doesn't cut the row
  // short.
  expect(sent).toEqual(['one', 'two', 'three'].map((id) => `POST /tool-calls/${id}/approve`))
  // Two records are handed over for three requests, the answers for "one" and "three"; the failed
  // action yields none.
  expect(card.records()).toHaveLength(2)
  // The agent isn't sent on while one of the actions is still undecided.
  expect(card.goesOn()).toBe(0)
  // The buttons have to become usable again, or the action that failed could not be decided any
  // more.
  await waitFor(() => expect(screen.getByText('Deny all')).toHaveProperty('disabled', false))
})

// Once all of them are executing, the heading counts what was approved instead of what needs
// approval, and no button is left.
it('asks nothing more about several actions that run already', () => {
  playBackend()
  const running = ['one', 'two'].map((id) => detail(id, { status: 'executing' }))
  showCard(policyWith(), () => <BulkToolApprovalCard toolDetails={running} />)
  expect(text()).toContain('2 actions approved')
  expect(text()).toContain('Running tools…')
  expect(buttons()).toEqual([])
})
