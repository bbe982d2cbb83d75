// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { graphOf, step } from '../graph/testing'
import { renameStep } from './edit-graph'
import type { EditedFlow } from './join-flows'
import { editedFlow, SharedFlow } from './shared-flow'

let stored: FlowRecord

beforeEach(() => {
  stored = { id: 'f', version: { display_name: 'Flow', trigger: graphOf(['start a']) } }
  vi.spyOn(flowApi, 'get').mockImplementation(async () => structuredClone(stored))
  vi.spyOn(flowApi, 'update').mockImplementation(async (_id, { display_name, trigger }) => {
    stored = { id: 'f', version: { display_name, trigger } }
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** What a window has of the flow. */
function openWindow() {
  const ignore = () => {}
  const flow = new SharedFlow('f', { joined: ignore, changed: ignore, saved: ignore, failed: ignore })
  const begun = editedFlow(stored)
  flow.begin(begun)
  return { flow, edit: (changes: Partial<EditedFlow>) => flow.edit({ ...begun, ...changes }) }
}

it('two windows that save at the same moment take nothing from each other', async () => {
  let last: Promise<unknown> = Promise.resolve()
  const request = (_name: string, task: () => Promise<void>) => (last = last.then(task))
  vi.stubGlobal('navigator', { locks: { request } })
  const [one, other] = [openWindow(), openWindow()]
  one.edit({ displayName: 'Renamed' })
  other.edit({ graph: renameStep(editedFlow(stored).graph, 'a', 'Read') })
  await Promise.all([one.flow.flush(), other.flow.flush()])
  const { displayName, graph } = editedFlow(stored)
  expect([displayName, graph.nodes.map(({ name }) => name)]).toEqual(['Renamed', ['start', 'Read']])
})

it('an answer that was asked for before a save is none any more', async () => {
  const { flow, edit } = openWindow()
  const isLatest = flow.reading()
  expect(isLatest()).toBe(true)
  edit({ graph: graphOf([], step('start', 'TRIGGER')) })
  const saving = flow.flush()
  expect(isLatest()).toBe(false)
  await saving
  expect(isLatest()).toBe(false)
  expect(flow.reading()()).toBe(true)
})
