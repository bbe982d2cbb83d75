/*
 * Gives the agent that builds flows a sentence, runs the flow that comes of it, and checks who was
 * told what. For each sentence a new workspace is started, and toldBy puts an empty flow in it,
 * changes it by the words, runs it and collects the messages that were added in four places. A
 * place that heard nothing is missing from the result, so a message too many fails a case just as
 * one too few does.
 */
import { expect, it } from 'vitest'

import type { Run } from '../agents/turns'
import { addConversation, directMessagesOf, messagesOf } from '../talks/conversations'
import { startWorkspace } from '../testing'
import { stableId } from '../world'
import type { World } from '../world'
import { startRun } from './flow-runs'
import { answerFlowTool } from './flow-tool'
import { flows } from './flows'

const company_id = stableId('workspace northwind')
const [YARA, MINA, JONAS] = ['yara', 'mina', 'jonas'].map((person) => stableId(`user ${person}`)) as [
  string,
  string,
  string,
]
const [SUPPORT, LAUNCH] = ['support', 'launch'].map((name) => stableId(`channel northwind ${name}`))

/** What Yara's flow tells everybody, once an agent has made it of her words. */
async function toldBy(world: World, change: string) {
  // Any flow of the seed will do as a pattern for the company and the remaining fields. What the
  // words should bring about is emptied.
  const [sample] = flows(world).values()
  const flow = { ...sample!, id: 'new', display_name: 'News', trigger: null, runs: [], versions: [] }
  flows(world).set(flow.id, flow)
  const conversation = addConversation(world, { company_id, kind: 'agent', title: '', created_by: YARA })
  // The cast stands for a whole run of the agent, of which only the conversation is given.
  answerFlowTool(world, { conversation } as Run, { action: 'update', flow_id: flow.id, change })
  const places = {
    support: world.conversations.get(SUPPORT!)!,
    launch: world.conversations.get(LAUNCH!)!,
    mina: directMessagesOf(world, company_id, YARA, [MINA]),
    jonas: directMessagesOf(world, company_id, YARA, [JONAS]),
  }
  // Counted before the run, so that older messages can be cut off below. Values and entries come
  // in the same order, which lets the counts be found by position.
  const counts = Object.values(places).map((place) => messagesOf(world, place).length)
  // startRun throws for a flow that isn't valid. Skipping it leaves the result empty, as the case
  // of the boss expects.
  if (flow.valid) await startRun(world, flow).ended
  const told = Object.entries(places).flatMap(([name, place], at) =>
    messagesOf(world, place)
      .slice(counts[at])
      .map(({ content }) => [name, content]),
  )
  // By place: of several new messages in one place the last would remain.
  return Object.fromEntries(told) as Record<string, string>
}

const ORDERS = expect.stringMatching(/^1284 orders came in/)
const HELLO = 'Hello! This flow has just run.'

it.each<[words: string, told: Record<string, unknown>]>([
  [`tell <<user:${MINA}>> and post it to <<channel:${SUPPORT}>>`, { mina: HELLO, support: HELLO }],
  [`read the launch orders, tell <<user:${MINA}>> and post it to support`, { mina: ORDERS, support: ORDERS }],
  [
    'Read the orders, sum them up, and tell @Mina, Jonas and #support.',
    { mina: ORDERS, jonas: ORDERS, support: ORDERS },
  ],
  ['Let Mina Kovacs know that the shop is open', { mina: 'The shop is open' }],
  ['Post “Tea, and cake” in the support channel', { support: 'Tea, and cake' }],
  [
    'Read the orders and tell @Jonas in #support',
    { support: expect.stringMatching(`^<<user:${JONAS}>> 1284`) },
  ],
  [
    'Search the web for rain jackets and tell #launch',
    { launch: expect.stringMatching(/^I have read it: [^{}]*rain jackets/) },
  ],
  // Nobody hears what was meant for somebody else.
  ['Read the launch orders and tell the boss', {}],
])('%s', async (words, told) => {
  const { world } = await startWorkspace()
  expect(await toldBy(world, words)).toEqual(told)
})
