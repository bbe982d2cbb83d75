/** Flows of 500 steps: how soon they are laid out, and how they feel. */
import { Graph, layout } from '@dagrejs/dagre'
import type { FlowEdge, FlowGraph, FlowNode } from '@/core/flow-graph'
import { layoutFlowGraph } from '@/flows/diagram/layout-flow-graph'
import { flowNodeBranches } from '@/flows/steps/step-kinds'
import { flows } from '@practice/workspace/flows/flows'
import type { Page } from 'playwright-core'
import { startWebApp, type WebApp } from '../e2e/kit/web-app'
import { longestTask, mainThreadMeter } from './main-thread'
import { medianRatio, medianRatioOf } from './ratio'

const ROUNDS = 9
const LARGE = 500
const SMALL = 5
const KEYS = 30

const router = {
  value: '{{ input }}',
  cases: [
    { name: 'A', operator: '==', operand: 'a' },
    { name: 'B', operator: '==', operand: 'b' },
  ],
}

/** Agents in a row, and a router with three branches at each tenth place. */
function flowOf(size: number): FlowGraph {
  const nodes: FlowNode[] = [{ id: 's0', type: 'TRIGGER', name: 'Trigger', config: { type: 'manual' } }]
  const edges: FlowEdge[] = []
  let ends: FlowEdge[] = [{ from: 's0', to: '' }]
  while (nodes.length < size) {
    const id = `s${nodes.length}`
    const isRouter = nodes.length % 10 === 0
    const node = isRouter
      ? { id, type: 'ROUTER', name: `Step ${id}`, config: router }
      : { id, type: 'AI', name: `Step ${id}`, config: { prompt: 'Go on.', output_kind: 'text' } }
    nodes.push(node)
    edges.push(...ends.map((end) => ({ ...end, to: id })))
    ends = isRouter
      ? flowNodeBranches(node).map(({ label }) => ({ from: id, to: '', label }))
      : [{ from: id, to: '' }]
  }
  return { nodes, edges, trigger: { type: 'manual' }, action_schemas: {} }
}

export function flowLayoutRatio(): Promise<number> {
  const none = new Map<string, never>()
  const flow = flowOf(LARGE)
  return medianRatio(
    // A list of its own, as after each change of the flow.
    () => layoutFlowGraph({ ...flow, edges: [...flow.edges] }, none, 'LR', none, none, []),
    () => {
      const graph = new Graph()
      graph.setGraph({ rankdir: 'LR', nodesep: 36, ranksep: 72 })
      graph.setDefaultEdgeLabel(() => ({}))
      for (const { id } of flow.nodes) graph.setNode(id, { width: 240, height: 56 })
      for (const { from, to } of flow.edges) graph.setEdge(from, to)
      layout(graph)
    },
  )
}

async function openFlow(app: WebApp, size: number): Promise<Page> {
  const flow = [...flows(app.practice.world).values()][0]!
  flow.trigger = flowOf(size)
  const page = await app.enter()
  await page.goto(`/flows/${flow.id}`)
  // The trigger's neighbour: what is out of sight isn't drawn.
  await page.locator('[data-step="s1"]').click()
  return page
}

/** The page's longest task while a flow is pushed about, in milliseconds. */
export async function longestFlowTask(): Promise<number> {
  const app = await startWebApp()
  try {
    const page = await openFlow(app, LARGE)
    await page.mouse.move(500, 600)
    const move = async () => {
      for (let turn = 0; turn < 60; turn++) {
        await page.mouse.wheel(turn < 30 ? 400 : -400, 0)
        await page.evaluate(() => new Promise(requestAnimationFrame))
      }
    }
    // The first time compiles the code.
    await move()
    return await longestTask(page, move)
  } finally {
    await app.stop()
  }
}

/** A key press in a step's field, by one in a small flow. */
export async function flowTypingRatio(): Promise<number> {
  const app = await startWebApp()
  try {
    const typist = async (size: number) => {
      const page = await openFlow(app, size)
      const workOf = await mainThreadMeter(page)
      await page.getByRole('textbox', { name: 'Step name' }).focus()
      return () =>
        workOf(async () => {
          for (let key = 0; key < KEYS; key++) {
            await page.keyboard.press(key % 2 ? 'Backspace' : 'a')
            await page.evaluate(() => new Promise(requestAnimationFrame))
          }
        })
    }
    const [large, small] = [await typist(LARGE), await typist(SMALL)]
    return await medianRatioOf(large, small, ROUNDS)
  } finally {
    await app.stop()
  }
}
