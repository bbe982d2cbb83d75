// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { flowApi } from '@/core/endpoints/flows'
import type { FlowActionSchema, FlowNode } from '@/core/flow-graph'
import { queryClient } from '@/core/query/query-cache'
import type { Project } from '@/core/records'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { detectTimeZone } from '@/core/time-zone'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { useFlowBuilderStore } from '../builder/flow-store'
import { schemaProperties } from '../graph/schema-fields'
import { STEP_KINDS } from '../steps/step-kinds'
import { ActionConfigPanel } from './action-config-panel'
import { AiConfigPanel } from './ai-config-panel'
import { DelayConfigPanel } from './delay-config-panel'
import { HttpConfigPanel } from './http-config-panel'
import { MessageConfigPanel } from './message-config-panel'
import type { StepPanelProps } from './panel-parts'
import { STEP_PANELS } from './step-panels'
import { SubFlowConfigPanel } from './sub-flow-config-panel'
import { TriggerConfigPanel } from './trigger-config-panel'

// The query client is shared by all tests here, and many use the same flow id. Without emptying
// it, an answer cached by one test could be shown in the next. Unmounting comes first, so no panel
// is still using the queries that are removed.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
})

/**
 * The step under test is the last node: it follows the trigger, or is the trigger itself and
 * stands alone. Reading the store shows what would be saved, not what a field displays.
 */
const stepNow = (): FlowNode => useFlowBuilderStore.getState().graph.nodes.at(-1)!
const configNow = () => stepNow().config

/** Shows the settings of a step that follows the trigger, as the builder does. */
function showStep(
  Panel: (props: StepPanelProps) => React.ReactNode,
  step: Pick<FlowNode, 'type' | 'config'>,
  schema?: Omit<FlowActionSchema, 'action_ref'>,
  projects: Partial<Project>[] = [],
) {
  // The fixed id is also the key under which the schema is filed below.
  const node = { id: 'step', name: 'Step', ...step }
  const start = { id: 'start', type: 'TRIGGER', name: 'Start', config: {} }
  // The reference matches the provider and name that the tool tests put into their config, so the
  // schema belongs to the tool being shown.
  const action_schemas = schema ? { step: { action_ref: { provider: 'mcp-x', name: 'do' }, ...schema } } : {}
  // Replaces the whole flow, so nothing from an earlier test's graph is carried over. The id "f"
  // is the one in the backend paths of the tests.
  useFlowBuilderStore.getState().setFlow({
    id: 'f',
    version: {
      trigger: { nodes: step.type === 'TRIGGER' ? [node] : [start, node], edges: [], action_schemas },
    },
  })
  // Subscribes to the store, so each change reaches the panel as a new node. With a fixed node the
  // fields would go on showing the first config.
  const Shown = () => <Panel node={useFlowBuilderStore((state) => state.graph.nodes.at(-1)!)} />
  showPage(() => null, { projects, screen: <Shown /> })
}

/**
 * Fires one change for each text, each being the whole content of the field at that moment. This
 * lets a test pass through a state in between, such as a name that is already taken.
 */
const type = (field: HTMLElement, ...texts: string[]) => {
  for (const value of texts) fireEvent.change(field, { target: { value } })
}

it('offers no new address for a flow whose own could not be read', async () => {
  // The route reads this variable at each call, so assigning another answer later changes what a
  // retry receives.
  let answer = refuse(400, { error: 'Not now' })
  playBackend({ 'GET /flows/f/webhook': () => answer() })
  showStep(TriggerConfigPanel, { type: 'TRIGGER', config: { type: 'webhook' } })
  expect((await screen.findByRole('alert')).textContent).toContain('Not now')
  // After a failed read it is unknown whether the flow already has an address, so offering to
  // generate one would be misleading.
  expect(screen.queryByRole('button', { name: /generate URL/ })).toBeNull()
  // Once the read succeeds and reports an enabled webhook, the offer is to rotate the address
  // instead.
  answer = () => Response.json({ enabled: true, prefix: 'abc' })
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  await screen.findByRole('button', { name: 'Rotate URL' })
})

it('a new address answers at once', async () => {
  const { written } = playBackend({
    'GET /flows/f/webhook': { enabled: false },
    'POST /flows/f/webhook/secret': { url: 'https://hooks.example/secret' },
  })
  showStep(TriggerConfigPanel, { type: 'TRIGGER', config: { type: 'webhook' } })
  fireEvent.click(await screen.findByRole('button', { name: 'Enable & generate URL' }))
  await screen.findByDisplayValue('https://hooks.example/secret')
  // Enabling is a request of its own, sent after the address was created. It may go out after the
  // address is already on screen, hence the wait.
  await waitFor(() => expect(written().at(-1)).toBe('PUT /flows/f/webhook {"enabled":true}'))
})

it('a schedule is as it is shown when only its project is chosen', async () => {
  playBackend()
  const projects = [{ id: 'P', name: 'Shop', file_system_type: 'regular' as const }]
  // The config has no schedule at all, so what the panel shows at first are its defaults.
  showStep(TriggerConfigPanel, { type: 'TRIGGER', config: { type: 'recurring' } }, undefined, projects)
  const timezone = detectTimeZone()
  // Zone names are displayed with spaces: "America/New_York" reads "America/New York".
  expect(screen.getByRole('combobox', { name: 'Timezone' }).textContent).toBe(timezone.replaceAll('_', ' '))
  const project = screen.getByRole('combobox', { name: 'Project' })
  fireEvent.keyDown(project, { key: 'ArrowDown' })
  fireEvent.click(await screen.findByRole('option', { name: 'Shop' }))
  // Choosing the project must store the displayed defaults along with it, here 9:00 from Monday to
  // Friday in the detected zone. Otherwise the flow would hold a project without a time.
  expect(configNow().schedule).toEqual({ cron: '0 9 * * 1,2,3,4,5', timezone, project_id: 'P' })
})

// Comparing the filtered list with an empty one makes a failure name the kinds that lack a panel.
it('every step that can be added has settings', () =>
  expect(STEP_KINDS.filter(({ type, offer }) => offer && !STEP_PANELS.has(type))).toEqual([]))

it('the fields of a wide schema are drawn as far as somebody reads them, and none is lost', () => {
  playBackend()
  // 31 fields are more than the editor draws at first, which the check below relies on.
  const names = Array.from({ length: 31 }, (_, place) => `field_${place}`)
  const properties = Object.fromEntries(names.map((name) => [name, { type: 'string' }]))
  showStep(TriggerConfigPanel, {
    type: 'TRIGGER',
    config: { type: 'manual', input_schema: { type: 'object', properties } },
  })
  const fields = () => screen.getAllByLabelText('Field name')
  expect(fields().length).toBeLessThan(names.length)
  type(fields()[0]!, 'first')
  // Renaming a drawn field rewrites the whole schema, so the fields that aren't drawn must come
  // through too, in their old order.
  expect(schemaProperties(configNow().input_schema).map(([name]) => name)).toEqual([
    'first',
    ...names.slice(1),
  ])
  fireEvent.click(screen.getByText('Show more fields'))
  fireEvent.click(screen.getByText('Add field'))
  // One press draws the rest, and the added field makes 32.
  expect(fields()).toHaveLength(names.length + 1)
})

it('a delay is shown and changed where the flow holds it', () => {
  playBackend()
  showStep(DelayConfigPanel, { type: 'DELAY', config: { input: { amount: 2, unit: 'hours' } } })
  expect(screen.getByRole('combobox').textContent).toBe('Hours')
  type(screen.getByDisplayValue('2'), '3')
  // Amount and unit stay inside input; a change written to the top level of the config would leave
  // the old delay in place. The unit must survive a change of the amount.
  expect(configNow()).toEqual({ input: { amount: 3, unit: 'hours' } })
})

/**
 * showStep hands its panel nothing but a node, so the provider is wrapped around it here for both
 * message tests.
 */
const MessagePanel = (props: StepPanelProps) => (
  <ThemeModeProvider>
    <MessageConfigPanel {...props} />
  </ThemeModeProvider>
)

// The config names a thread but no project, so "Shop" can appear only after thread "one" has been
// read and its project_id looked up.
it('a message goes to another thread of the project that is shown', async () => {
  const threads = ['one', 'two'].map((id) => ({ id, title: id, project_id: 'p' }))
  playBackend({
    'GET /threads/one': threads[0]!,
    'GET /threads/two': refuse(404, {}),
    'GET /projects/p/threads': threads,
  })
  const config = { destination: 'agent_session', thread_id: 'one', message: 'Hi' }
  showStep(MessagePanel, { type: 'MESSAGE', config }, undefined, [{ id: 'p', name: 'Shop' }])
  const shown = () => screen.getAllByRole('combobox').map(({ textContent }) => textContent)
  await waitFor(() => expect(shown()).toEqual(['Existing agent session', 'Shop', 'one']))
  fireEvent.click(screen.getByRole('combobox', { name: 'Agent thread' }))
  fireEvent.click(screen.getByRole('option', { name: 'two' }))
  expect(configNow().thread_id).toBe('two')
  // Checked without waiting: the project must not vanish even for a moment after the pick. It
  // stays because picking a thread also fixes the project that was shown.
  expect(shown()).toEqual(['Existing agent session', 'Shop', 'two'])
})

it('a message can go to a project of which the service doesn’t say that it is active', () => {
  playBackend()
  const config = { destination: 'new_agent_session', message: 'Hi' }
  // The first project has no status and must be offered; the archived one must not.
  showStep(MessagePanel, { type: 'MESSAGE', config }, undefined, [
    { id: 'p', name: 'Shop' },
    { id: 'q', name: 'Old', status: 'archived' },
  ])
  fireEvent.click(screen.getByRole('combobox', { name: 'Project' }))
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual(['Shop'])
})

describe('what is being typed', () => {
  it('takes no header from a row whose name it passes through', () => {
    playBackend()
    showStep(HttpConfigPanel, { type: 'HTTP', config: { headers: { Accept: 'text/html' } } })
    fireEvent.click(screen.getByRole('button', { name: 'Add' }))
    const [, second] = screen.getAllByLabelText('Header name')
    // Halfway through, the name equals that of the first row. Taking it over at that point would
    // overwrite "text/html", and typing on could not bring that back.
    type(second!, 'Acc', 'Accept', 'Accept-Encoding')
    expect(configNow().headers).toEqual({ Accept: 'text/html', 'Accept-Encoding': '' })
    type(second!, '')
    // A row with an emptied name stays on screen, so that a new name can be typed into it.
    expect(screen.getAllByLabelText('Header name')).toHaveLength(2)
    type(second!, 'Accept')
    expect(configNow().headers).toHaveProperty('Accept', 'text/html')
    fireEvent.blur(second!)
    // Leaving the field settles the name. The second row now really is "Accept", and its empty
    // value replaces the first one's.
    expect(configNow().headers).toEqual({ Accept: '' })
  })

  it('leaves the other headers alone when the press that ends it was meant for its own row', () => {
    playBackend()
    showStep(HttpConfigPanel, { type: 'HTTP', config: { headers: { A: '1', B: '2', C: '3' } } })
    // Taken before the rename, as the pointer would already be over this button when the field
    // loses focus.
    const bin = screen.getAllByRole('button', { name: 'Remove header' })[1]!
    const name = screen.getAllByLabelText('Header name')[1]!
    type(name, 'A')
    fireEvent.blur(name)
    fireEvent.click(bin)
    // The blur merges the second row into "A", which gets its value "2", and "C" moves up. The
    // click that follows was meant for the row that is gone, so it must not remove "C".
    expect(configNow().headers).toEqual({ A: '2', C: '3' })
  })

  it('takes no nested fields from a field whose name it empties or passes through', () => {
    playBackend()
    const owner = { type: 'object', properties: { id: { type: 'string' } } }
    const output_schema = { type: 'object', properties: { own: { type: 'string' }, owner } }
    showStep(AiConfigPanel, { type: 'AI', config: { output_kind: 'structured', output_schema } })
    // The second name field belongs to "owner", the one with nested fields.
    const name = screen.getAllByLabelText('Field name')[1]!
    // Goes through an empty name and one that is taken before it reaches a free one. The nested
    // schema has to be there at the end, and "own" must remain a string.
    type(name, '', 'own', 'owned')
    expect(configNow().output_schema).toEqual({
      type: 'object',
      properties: { own: { type: 'string' }, owned: owner },
    })
    // A blank name that is confirmed with Enter, unlike one passed through while typing, removes
    // the field.
    type(name, ' ')
    fireEvent.keyDown(name, { key: 'Enter' })
    expect(configNow().output_schema).toEqual({ type: 'object', properties: { own: { type: 'string' } } })
  })

  it('stays as it is while it means what is stored', () => {
    playBackend()
    showStep(HttpConfigPanel, { type: 'HTTP', config: { body: '' } })
    const body = screen.getByLabelText<HTMLTextAreaElement>('Body')
    type(body, '1.0')
    // The text means the number 1 and is stored as such, but the field keeps "1.0"; rewriting it
    // to "1" would get in the way of typing "1.05".
    expect([body.value, configNow().body]).toEqual(['1.0', 1])
    type(body, '{"a":1}')
    expect([body.value, configNow().body]).toEqual(['{"a":1}', { a: 1 }])
    fireEvent.blur(body)
    // Formatting waits until the field is left, so the cursor doesn't jump during typing.
    expect(body.value).toBe('{\n  "a": 1\n}')
    // The number lies beyond 9007199254740991, the largest integer up to which JavaScript numbers
    // are exact. Parsing would change its digits, so the body is stored as the text itself.
    const long = '{"id": 12345678901234567890, "text": "123"}'
    type(body, long)
    expect(configNow().body).toBe(long)
    type(body, ' plain ')
    // Text that isn't JSON is stored as typed, including the spaces around it.
    expect(configNow().body).toBe(' plain ')
  })

  it('is no number as long as only a part of it is one', () => {
    playBackend()
    const input_schema = { type: 'object', properties: { amount: { type: 'integer' } } }
    showStep(ActionConfigPanel, { type: 'ACTION', config: { input: {} } }, { input_schema })
    const amountOf = (text: string) => {
      type(screen.getByLabelText('amount'), text)
      return (configNow().input as { amount: unknown }).amount
    }
    // This is 2 to the power of 53 plus 1, which a JavaScript number can't hold; it would become
    // 9007199254740992.
    const long = '9007199254740993'
    // "1,500" stays text instead of being read as 1, "1500" becomes a number, "3.7" is cut to 3
    // for an integer field, and the long one stays text to keep its digits.
    expect(['1,500', '1500', '3.7', long].map(amountOf)).toEqual(['1,500', 1500, 3, long])
  })

  it('is not stored while it is no input for another flow, and there again after a look elsewhere', async () => {
    // The list lacks the flow the step refers to, so the panel falls back to showing the id
    // "gone".
    playBackend({ 'GET /flows': [{ id: 'f' }, { id: 'g', version: { display_name: ' ' } }] })
    const step = { type: 'SUB_FLOW', config: { flow_id: 'gone', input: { a: 1 } } }
    showStep(SubFlowConfigPanel, step)
    await screen.findByText('gone')
    type(screen.getByLabelText('Input (JSON)'), '{"id": ')
    // Unmounts the panel as a look at another step would. The step is then loaded again with its
    // stored input, so the unfinished text can't come from the config.
    cleanup()
    showStep(SubFlowConfigPanel, step)
    const input = screen.getByLabelText<HTMLTextAreaElement>('Input (JSON)')
    expect(input.value).toBe('{"id": ')
    type(input, '[1]')
    expect(screen.getByRole('alert').textContent).toBe('Input must be a JSON object')
    type(input, '{')
    expect(screen.getByRole('alert').textContent).toBe('Invalid JSON')
    type(input, '{"id": 12345678901234567890}')
    expect(screen.getByRole('alert').textContent).toBe('Write very long numbers in quotes')
    // None of the four rejected texts has reached the config.
    expect(configNow().input).toEqual({ a: 1 })
    type(input, '')
    // An empty field is no error; it means an input without values.
    expect([screen.queryByRole('alert'), configNow().input]).toEqual([null, {}])
  })
})

describe('the test of a tool', () => {
  const tool = {
    type: 'ACTION',
    config: { action_ref: { provider: 'mcp-x', name: 'do' }, connection_id: 'c', input: { n: 1 } },
  }
  const input_schema = { type: 'object', properties: { n: { type: 'integer' } } }

  it('asks before the tool may change something, and keeps the shape of what it answers', async () => {
    // Each answer is used once, in this order: first the demand for confirmation, then the result.
    const answers = [
      refuse(409, { error: 'Sure?', code: 'confirm_required' })(),
      Response.json({ output: { x: 1 }, output_schema: { type: 'object' }, output_source: 'sampled' }),
    ]
    const backend = playBackend({ 'POST /flows/f/test-step': () => answers.shift()! })
    showStep(ActionConfigPanel, tool, { input_schema, opaque: true })
    fireEvent.click(screen.getByRole('button', { name: 'Test step' }))
    fireEvent.click(await screen.findByRole('button', { name: 'Run it anyway' }))
    // The answer adds the output schema and its source, while the input schema and the opaque mark
    // have to survive the update.
    await waitFor(() =>
      expect(useFlowBuilderStore.getState().graph.action_schemas.step).toEqual({
        action_ref: { provider: 'mcp-x', name: 'do' },
        input_schema,
        output_schema: { type: 'object' },
        output_source: 'sampled',
        opaque: true,
      }),
    )
    const tests = backend.sent.filter((call) => call.startsWith('POST '))
    // Each recorded call is the method, the path and then the body, so the JSON starts at the
    // first brace.
    const requests = tests.map((call) => JSON.parse(call.slice(call.indexOf('{'))))
    const request = { provider: 'mcp-x', name: 'do', connection_id: 'c', input: { n: 1 } }
    // The confirmed run must repeat the same request, with nothing but the flag changed.
    expect(requests).toEqual([
      { ...request, confirmed: false },
      { ...request, confirmed: true },
    ])
  })

  it('needs values in place of references', () => {
    playBackend()
    // A test runs outside a flow, where the reference has nothing to stand for, so the panel
    // reports it instead of sending it.
    showStep(ActionConfigPanel, { ...tool, config: { ...tool.config, input: { n: '{{ input }}' } } })
    fireEvent.click(screen.getByRole('button', { name: 'Test step' }))
    expect(screen.getByRole('alert').textContent).toBe('Test values must be valid JSON.')
  })
})

it('forgets that a polled tool only reads once it is asked for something else', async () => {
  const trigger_ref = { provider: 'mcp-x', name: 'list' }
  const input_schema = { type: 'object', properties: { count: { type: 'integer' } } }
  // Holds back the body of the answer until the test writes to it, which leaves time to change a
  // filter while the request is running.
  const answer = new TransformStream<Uint8Array>()
  playBackend({
    'GET /flow-integration-triggers': [{ provider: 'mcp-x', triggers: [{ id: 'list', input_schema }] }],
    'GET /flows/f': { id: 'f' },
    'POST /flows/f/test-step': () => new Response(answer.readable),
  })
  showStep(TriggerConfigPanel, {
    type: 'TRIGGER',
    config: { type: 'integration', trigger_ref, connection_id: 'c', filters: { count: 1 } },
  })
  fireEvent.click(await screen.findByRole('button', { name: 'Test trigger' }))
  // From here on the answer still to come is about a count of 1, while the config says 2.
  type(screen.getByLabelText('count'), '2')
  const writer = answer.writable.getWriter()
  const trigger = { confirmed_read: true, detected_records: 'rows', record_schema: {} }
  // Not awaited, because a write to the stream settles only as the other side reads it.
  void writer.write(new TextEncoder().encode(JSON.stringify({ output: { data: [] }, trigger })))
  void writer.close()
  await waitFor(() =>
    expect(configNow()).toMatchObject({
      filters: { count: 2, __mcp_poll: { records: 'rows' } },
      output_schema: {},
    }),
  )
  // The confirmation was given for the old filters and must be dropped, though the records found
  // are kept. It needs a check of its own, since toMatchObject ignores extra properties.
  expect(configNow().filters).not.toHaveProperty('__mcp_poll.confirmed_read')
})

it('takes each field that is chosen to tell the records of a polled tool apart, also in quick succession', async () => {
  const trigger = { fields: ['day', 'place'], detected_records: 'rows', record_schema: {} }
  playBackend({
    'GET /flow-integration-triggers': [{ provider: 'mcp-x', triggers: [{ id: 'list' }] }],
    'GET /flows/f': { id: 'f' },
  })
  // Collects one resolver for each call, in the order of the calls, so the test decides which
  // request is answered when.
  const answers: (() => void)[] = []
  vi.spyOn(flowApi, 'testStep').mockImplementation(
    () => new Promise((resolve) => answers.push(() => resolve({ output: { data: [] }, trigger }))),
  )
  // Wrapped in act so that the updates caused by the answer are done before the next step.
  const answer = (place: number) => act(async () => answers[place]!())
  showStep(TriggerConfigPanel, {
    type: 'TRIGGER',
    config: { type: 'integration', trigger_ref: { provider: 'mcp-x', name: 'list' }, connection_id: 'c' },
  })
  const press = (button: HTMLElement) => act(async () => fireEvent.click(button))
  await press(await screen.findByRole('button', { name: 'Test trigger' }))
  await answer(0)
  await press(screen.getByLabelText('day'))
  await press(screen.getByLabelText('place'))
  // Call 0 was the first test, 1 belongs to "day" and 2 to "place". Answering 2 before 1 lets the
  // older answer arrive last.
  await answer(2)
  await answer(1)
  // Both fields are kept in the order they were pressed; the late answer for "day" must not undo
  // the choice of "place".
  expect(configNow().filters).toEqual({ __mcp_poll: { records: 'rows', id: ['day', 'place'] } })
})
