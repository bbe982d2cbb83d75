/*
 * Starts flows in a practice workspace and checks how their runs end, what each step hands on and
 * what gets posted. Most tests go through the API as a signed-in user: openWorkspace gives them a
 * call, a way to save a graph as a flow, and a wait for its newest run to be over. Runs begin by
 * hand, by a webhook, by a schedule or by an event in an app. Where time matters, the test passes
 * its own clock and moves it on.
 */
import { expect, it, vi } from 'vitest'
import type { FlowRun } from '@/core/endpoints/flows'
import type { FlowGraph } from '@/core/flow-graph'

import { flowIdOf } from '../seed/flows'
import { startWorkspace } from '../testing'
import { stableId } from '../world'
import { startRun } from './flow-runs'
import { flows } from './flows'
import { sampleOf } from './provider-tools'

const LAUNCH = stableId('channel northwind launch')
const NUMBERS = stableId('project numbers')

/**
 * The id also serves as the name, so a step_name in a result can be compared with the id given
 * here.
 */
type Nodes = [id: string, type: string, config: Record<string, unknown>][]

/** "a > b" or "a > b : label". */
function graphOf(nodes: Nodes, ...links: string[]): FlowGraph {
  return {
    nodes: nodes.map(([id, type, config]) => ({ id, type, name: id, config })),
    edges: links.map((link) => {
      // The spaces are part of the separators: "each > square : body" becomes from "each", to
      // "square" and label "body".
      const [from = '', to = '', label] = link.split(/ [>:] /)
      // Without a label the key is left out altogether, and a router then takes the edge for its
      // default branch.
      return { from, to, ...(label && { label }) }
    }),
    trigger: { type: 'manual' },
    action_schemas: {},
  }
}

async function openWorkspace(now?: () => Date) {
  const workspace = await startWorkspace(now && { now })
  const yara = await workspace.signIn('yara@northwind.example')
  const call = async (path: string, body?: object, method?: string) =>
    (await workspace.call(`/api${path}`, yara, body, method)).body
  return {
    ...workspace,
    call,
    // It takes two calls: the first only makes a flow with a name, the second brings the graph and
    // declares it valid, without which no run could start.
    save: async (trigger: FlowGraph): Promise<string> => {
      const { id } = await call('/flows', { display_name: 'Test' })
      await call(`/flows/${id}`, { display_name: 'Test', trigger, valid: true, notes: [] }, 'PUT')
      return id
    },
    // Asks again until the newest run is over. With no run yet the expectation fails as well and
    // is tried again, so it can also wait for a run that a schedule or an event has still to
    // start.
    ended: (flowId: string): Promise<FlowRun> =>
      vi.waitFor(
        async () => {
          const [run] = await call(`/flows/${flowId}/runs`)
          expect(run?.status).toMatch(/SUCCESS|FAILED/)
          return run
        },
        { timeout: 20_000 },
      ),
    lastPost: () => workspace.world.messages.get(LAUNCH)!.at(-1),
  }
}

/**
 * By name, so of a step that a loop repeats only the last output is left.
 */
const outputs = ({ output }: FlowRun) =>
  Object.fromEntries(output!.map((step) => [step.step_name, step.output]))

it('takes the branch that fits, and fills in what came before', async () => {
  const { call, ended } = await openWorkspace()
  const id = flowIdOf('Answer returns')
  await call(`/flows/${id}/execute`, {
    input: { subject: 'Jacket', from: 'kim@example.com', body: 'Please exchange order 4711.' },
  })
  const run = await ended(id)
  expect(run.status).toBe('SUCCESS')
  expect(outputs(run)).toMatchObject({
    'What do they want?': { wish: 'exchange', order: '4711' },
    'By wish': { branch: 'Exchange' },
    'Send a label': { asked: { to: 'kim@example.com' } },
  })
  // The three steps on the way taken: neither the trigger nor the branches passed by leave a
  // result.
  expect(run.output).toHaveLength(3)
})

it('runs every sample flow with what its trigger asks for', async () => {
  const { world } = await startWorkspace()
  const failures = await Promise.all(
    [...flows(world).values()].map(async (flow) => {
      // Takes the first node for the trigger. One without an input schema gets a sample of what it
      // puts out.
      const { input_schema, output_schema } = (flow.trigger as FlowGraph).nodes[0]!.config
      const { run, ended } = startRun(world, flow, sampleOf(input_schema ?? output_schema))
      await ended
      // The run is changed in place, so its error can be read here once it has ended. The name
      // tells which sample failed.
      return run.error ? [`${flow.display_name}: ${run.error}`] : []
    }),
  )
  expect(failures.flat()).toEqual([])
})

// Of 3 and 4 the loop makes 9 and 16. Its results count from 0, so results.1.square is 16, which
// is stored as the sum and asked for as "shop/16". That fails, and the step behind it, which would
// wait a day, is never taken.
it('goes through a list, keeps values, runs code, and says where it failed', async () => {
  const { call, save, ended } = await openWorkspace()
  const id = await save(
    graphOf(
      [
        ['start', 'TRIGGER', { type: 'manual' }],
        ['each', 'LOOP', { items: '{{ trigger.input.numbers }}' }],
        ['square', 'CODE', { code: 'const code = () => item * item' }],
        ['keep', 'STORE', { key: 'sum', value: '{{ steps.each.output.results.1.square }}' }],
        ['ask', 'HTTP', { url: 'shop/{{ store.sum }}' }],
        ['never', 'DELAY', { amount: 1, unit: 'days' }],
      ],
      'start > each',
      'each > square : body',
      'each > keep : done',
      'keep > ask',
      'ask > never',
    ),
  )
  await call(`/flows/${id}/execute`, { input: { numbers: [3, 4] } })
  const run = await ended(id)
  expect(run).toMatchObject({ status: 'FAILED', error: '“shop/16” is no address that could be asked.' })
  // The loop tells its own result after those of its body, hence two squares before "each".
  expect(run.output!.map(({ step_name, success }) => [step_name, success])).toEqual([
    ['square', true],
    ['square', true],
    ['each', true],
    ['keep', true],
    ['ask', false],
  ])
})

/**
 * One step that posts to the channel where lastPost looks.
 */
const telling = (trigger: Record<string, unknown>, message: string) =>
  graphOf(
    [
      ['start', 'TRIGGER', trigger],
      ['tell', 'MESSAGE', { destination: 'topic', topic_id: LAUNCH, message }],
    ],
    'start > tell',
  )

it('starts by its address, once that is switched on', async () => {
  const { call, save, ended, lastPost, url } = await openWorkspace()
  const id = await save(telling({ type: 'webhook' }, 'An order of {{ trigger.input.name }}'))
  const { url: address } = await call(`/flows/${id}/webhook/secret`, {})
  // Only the path of the address is used, on the host and port where this workspace listens.
  const post = async () => {
    const body = JSON.stringify({ name: 'Kim' })
    const headers = { 'Content-Type': 'application/json' }
    return (await fetch(new URL(new URL(address).pathname, url), { method: 'POST', headers, body })).status
  }
  // Having a secret isn't enough: until the webhook is switched on, its address answers 404.
  expect(await post()).toBe(404)
  await call(`/flows/${id}/webhook`, { enabled: true }, 'PUT')
  expect(await post()).toBe(200)
  await ended(id)
  expect(lastPost()).toMatchObject({ content: 'An order of Kim', sender_name: 'Test' })
})

it('starts at its time', async () => {
  // 08:59:30 in Berlin, where it is still winter time, one hour ahead of UTC. The flow is due at
  // nine, 08:00Z.
  let now = Date.parse('2026-03-28T07:59:30Z')
  const { call, save, ended, lastPost } = await openWorkspace(() => new Date(now))
  const schedule = { cron: '0 9 * * *', timezone: 'Europe/Berlin', project_id: NUMBERS }
  const id = await save(
    telling({ type: 'recurring', schedule }, 'It is {{ now.tz("Europe/Berlin").time() }}'),
  )
  const own = (await call('/schedules')).find(({ flow_id }: { flow_id: string }) => flow_id === id)
  expect(own).toMatchObject({ schedule_type: 'flow', next_run_at: '2026-03-28T08:00:00.000Z' })
  // Now it is 09:00:30, half a minute past due. The message shows the time of the run, not the
  // time it was due.
  now += 60_000
  await ended(id)
  expect(lastPost()).toMatchObject({ content: 'It is 09:00:30' })
  // The clocks went forward in the night.
  const [next] = (await call('/schedules')).filter(({ flow_id }: { flow_id: string }) => flow_id === id)
  // With summer time Berlin is two hours ahead, so nine o'clock is 07:00Z, only 23 hours after the
  // last start.
  expect(next.next_run_at).toBe('2026-03-29T07:00:00.000Z')
})

it('starts by what happens in an app, as far as it fits and is listened to', async () => {
  let now = Date.now()
  const { call, save, ended, lastPost, url } = await openWorkspace(() => new Date(now))
  const trigger_ref = { provider: 'github', name: 'issue_opened' }
  const filters = { repository: 'northwind/shop' }
  const id = await save(
    telling({ type: 'integration', trigger_ref, filters }, 'Look at {{ trigger.input.title }}'),
  )
  const open = async (repository: string) => {
    const body = JSON.stringify({ ...trigger_ref, record: { repository, title: 'Slow search' } })
    const headers = { 'Content-Type': 'application/json' }
    return (await fetch(`${url}/practice/app-event`, { method: 'POST', headers, body })).json()
  }
  // The answer is the number of flows started. The event fits, but the flow isn't subscribed yet.
  expect(await open('northwind/shop')).toBe(0)
  await call(`/flows/${id}/trigger-subscription`, { enabled: true }, 'PUT')
  // The first event is of another repository than the filter names, so only the second starts a
  // run.
  expect([await open('northwind/app'), await open('northwind/shop')]).toEqual([0, 1])
  await ended(id)
  expect(lastPost()).toMatchObject({ content: 'Look at Slow search' })
  // Whoever has just switched it on need not know any lever.
  now += 30_000
  // One run came of the event posted above. The other has to come without any being posted.
  await vi.waitFor(async () => expect(await call(`/flows/${id}/runs`)).toHaveLength(2), { timeout: 20_000 })
})
