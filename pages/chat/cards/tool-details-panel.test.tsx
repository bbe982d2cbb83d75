// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, it } from 'vitest'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import type { AgentTraceStep, SubagentRun, ToolCallPolicy, ToolDetail } from '../engine/message/chat-message'
import { useOpenChatSessions } from '../engine/open-chat-sessions'
import { AgentStepsPanel } from './agent-steps-panel'
import { PolicyCallbacksContext } from './policy-decisions'
import { SubagentProgressCard } from './subagent-progress-card'
import { playBackend, refuse } from '@/workspace/testing'
import { policyWith, showCard } from './testing'
import { ToolDetailsPanel } from './tool-details-panel'

// Several tests read the whole body or ask that something is absent, so what one test drew must be
// gone before the next.
afterEach(cleanup)

const text = () => document.body.textContent
/**
 * The id differs with each revision, so records of one call can be matched by the tool_call_id of
 * their policy but not by the id of the detail.
 */
const held = (revision: number, summary: string, status = 'paused'): ToolDetail => ({
  id: `detail-${revision}`,
  name: 'run_tool',
  policy: policyWith({ revision, summary, status }),
})
const used = (name: string, fields: Partial<ToolDetail> = {}): ToolDetail => ({
  id: name,
  name,
  result: 'Done',
  ...fields,
})

it('shows one card for each held call, and no list of used tools without any', () => {
  playBackend()
  // The newer record comes first on purpose: a panel that simply took the last one would show 'Old
  // words'.
  showCard(policyWith(), () => (
    <ToolDetailsPanel toolDetails={[held(3, 'New words'), held(2, 'Old words')]} />
  ))
  expect(text()).toContain('New words')
  expect(text()).not.toContain('Old words')
  expect(screen.queryByRole('button', { name: /^used/ })).toBeNull()
})

// A single tool is named, and several are counted. A run_tool goes by the action it ran, so
// 'send_mail' reads 'send mail'. In the last case one error among three finished calls is enough
// to make the end 'Failed'.
it.each<[ToolDetail[], string, string]>([
  [[used('read_file')], 'used read_file', 'Completed'],
  [
    [used('run_tool', { runTool: { provider: 'mail', actionName: 'send_mail' } })],
    'used send mail',
    'Completed',
  ],
  [[used('a'), used('b', { isError: true }), used('c')], 'used 3 tools', 'Failed'],
])('sums up what was used: %j', (toolDetails, summary, end) => {
  playBackend()
  showCard(policyWith(), () => <ToolDetailsPanel toolDetails={toolDetails} />)
  const header = screen.getByRole('button', { name: new RegExp(summary) })
  expect(header.querySelector('[role=img]')?.getAttribute('aria-label')).toBe(end)
})

it('opens the list while somebody is waited for, and folds it afterwards', () => {
  playBackend()
  const card = showCard(policyWith({ summary: 'Publish' }), (policy) => (
    <ToolDetailsPanel toolDetails={[{ name: 'run_tool', policy }, used('read')]} />
  ))
  // Looks the button up afresh at each call, so it reads the state after the latest render.
  const isOpen = () => screen.getByRole('button', { name: /used read/ }).getAttribute('aria-expanded')
  expect(isOpen()).toBe('true')
  // Once the call is completed nobody is waited for, and the list folds because a plain tool,
  // 'read', is in it. The click that follows shows that it can still be opened by hand.
  card.hear(policyWith({ status: 'completed', revision: 2 }))
  expect(isOpen()).toBe('false')
  fireEvent.click(screen.getByRole('button', { name: /used read/ }))
  expect(isOpen()).toBe('true')
})

it('keeps what is left of several actions under the buttons that decided them', async () => {
  // The shared tool_access_run_id is what puts the three calls into one bulk card. The id doubles
  // as the action name, so that the message about the failure can be matched to 'two'.
  const inRun = (id: string, fields = {}) =>
    policyWith({ tool_call_id: id, tool_access_run_id: 'run', integration_action_name: id, ...fields })
  const denied = { status: 'denied', revision: 2 }
  playBackend({
    'POST /tool-calls/one/deny': inRun('one', denied),
    'POST /tool-calls/two/deny': refuse(500, {}),
    'POST /tool-calls/three/deny': inRun('three', denied),
  })
  // Stands in for the page that owns the messages: each updated policy replaces the one with the
  // same tool_call_id. Without this state the panel would go on drawing all three as undecided.
  function Actions() {
    const [policies, setPolicies] = useState(['one', 'two', 'three'].map((id) => inRun(id)))
    const take = (next: ToolCallPolicy) =>
      setPolicies((held) => held.map((one) => (one.tool_call_id === next.tool_call_id ? next : one)))
    const toolDetails = policies.map((policy) => ({ name: 'run_tool', policy }))
    return (
      <PolicyCallbacksContext value={{ onToolCallUpdated: take }}>
        <ToolDetailsPanel toolDetails={toolDetails} />
      </PolicyCallbacksContext>
    )
  }
  showCard(policyWith(), () => <Actions />)
  fireEvent.click(screen.getByText('Deny all'))
  await screen.findByText('Failed to deny two')
  expect(text()).toContain('1 action needs approval')
  // Two of three were denied and one was refused by the backend, so 3 - 2 = 1 action is left. The
  // full list of buttons is compared: 'Deny all' has to have become 'Deny', and no further card
  // may bring buttons of its own.
  expect(screen.getAllByRole('button').map(({ textContent }) => textContent)).toEqual(['Deny', 'Approve'])
})

it('draws the step that waits only where no card of the message shows it', () => {
  playBackend()
  const policy = policyWith({ summary: 'Publish' })
  const step: AgentTraceStep = { id: 's', type: 'tool_call', name: 'run_tool', status: 'running', policy }
  // The trace holds the same waiting step both times. What differs is whether the message has a
  // card for that policy too, in which case the step must not be drawn twice.
  const show = (toolDetails: ToolDetail[]) =>
    showCard(policy, () => (
      <AgentStepsPanel isActive trace={[step]} streamStatus="Nearly there" toolDetails={toolDetails} />
    ))
  show([])
  expect(screen.getByTestId('agent-steps-active').textContent).toContain('Publish')
  expect(text()).toContain('Nearly there')
  // Takes the first drawing away, or its active step would still be found after the second.
  cleanup()
  show([{ name: 'run_tool', policy }])
  expect(screen.queryByTestId('agent-steps-active')).toBeNull()
})

/**
 * A run that began 75 seconds ago, unless a test says otherwise.
 */
const run = (fields: Partial<SubagentRun>): SubagentRun => ({
  sessionId: 'session-1',
  name: 'researcher',
  status: 'running',
  startedAt: Date.now() - 75_000,
  ...fields,
})

it('follows a subagent live in a drawer, and lets go of it when that closes', async () => {
  playBackend()
  // Asks the store itself, since whether a session is being followed can't be told from the drawer
  // being open.
  const isFollowed = () => useOpenChatSessions.getState().ids.includes('session-1')
  // The second run has a session id that begins with 'pending-', and its button is expected to be
  // disabled: there is no stream to open yet.
  const runs = [run({}), run({ sessionId: 'pending-1-writer', name: 'writer' })]
  showCard(policyWith(), () => <SubagentProgressCard runs={runs} />)
  expect(screen.getByRole('button', { name: 'writer subagent starting' })).toHaveProperty('disabled', true)
  fireEvent.click(screen.getByRole('button', { name: 'Open live stream for researcher subagent' }))
  expect(screen.getByRole('dialog', { name: 'researcher subagent stream' }).textContent).toContain(
    'Waiting for subagent response…',
  )
  expect(isFollowed()).toBe(true)
  // Sends a frame in at the point where socket messages are handled. act lets React finish the
  // updates, which come from outside its own events.
  const tell = (content: string) => {
    const parent = { parent_message_id: 'p', subagent_name: 'researcher' }
    const data = { message_id: 'm', ...parent, content, delta: true }
    const frame = { type: 'agent_message', channel: 'chat', session_id: 'session-1', data }
    act(() => socketRegistry.handleMessage(JSON.stringify(frame)))
  }
  // Both pieces carry the message id 'm' and delta: true, so they must be joined to one text, with
  // the blank at the end of the first kept.
  tell('Rain jackets ')
  tell('cost 99 €.')
  expect((await screen.findByTestId('subagent-full-response')).textContent).toContain(
    'Rain jackets cost 99 €.',
  )
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(isFollowed()).toBe(false)
})
