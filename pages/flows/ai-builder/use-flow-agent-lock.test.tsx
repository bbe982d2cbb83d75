// @vitest-environment happy-dom
import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { useFlowBuilderStore } from '../builder/flow-store'
import { graphOf } from '../graph/testing'
import { useFlowAgentLock } from './use-flow-agent-lock'

const store = () => useFlowBuilderStore.getState()
/**
 * Each chain is written as steps in a row: "start a" makes the two steps and the edge between
 * them.
 */
const flow = (name: string, ...chains: string[]): FlowRecord => ({
  id: 'f',
  version: { display_name: name, trigger: graphOf(chains) },
})
const steps = () => store().graph.nodes.map(({ id }) => id)
const get = vi.spyOn(flowApi, 'get')
const update = vi.spyOn(flowApi, 'update')
const fail = vi.fn()

let work: (isWorking: boolean) => Promise<void>

beforeEach(() => {
  get.mockReset().mockResolvedValue(flow('Mine', 'start a'))
  update.mockReset().mockResolvedValue(undefined)
  fail.mockReset()
  store().setFlow(flow('Mine', 'start a'))
  // Beginning with false matches the hook's own starting value, so mounting neither locks the flow
  // nor loads it.
  const { rerender } = renderHook((isWorking: boolean) => useFlowAgentLock('f', isWorking, fail), {
    initialProps: false,
  })
  // The async act also lets promises that are already settled run on, so the store shows their
  // outcome afterwards.
  work = (isWorking) => act(async () => rerender(isWorking))
})
afterEach(() => {
  cleanup()
  store().reset()
})

it('saves what was edited, holds the flow still, and shows the agent’s work as one change', async () => {
  // An edit that is not saved and an open picker: the lock has to keep the first and close the
  // second.
  store().setDisplayName('Mine too')
  store().openTriggerPicker()
  await work(true)
  expect(store()).toMatchObject({ readOnly: true, triggerPickerOpen: false })
  await waitFor(() => expect(update.mock.calls[0]?.[1].display_name).toBe('Mine too'))
  // Selecting still works under the lock, and the selection has to survive the new graph.
  store().selectNode('a')
  get.mockResolvedValue(flow('Better', 'start a', 'a b'))
  await work(false)
  expect(store()).toMatchObject({
    readOnly: false,
    hasDraftChanges: false,
    displayName: 'Better',
    selectedNodeId: 'a',
  })
  expect(steps()).toEqual(['start', 'a', 'b'])
  // One undo takes back name and steps together, and returns to the user's own edit rather than to
  // the name first loaded.
  store().undo()
  expect([store().displayName, steps()]).toEqual(['Mine too', ['start', 'a']])
})

it('makes no change of a turn that changed nothing', async () => {
  await work(true)
  // Another object with the same content: the comparison goes by value, so no history step arises,
  // but the lock still opens.
  get.mockResolvedValue(flow('Mine', 'start a'))
  await work(false)
  expect([store().canUndo(), store().readOnly]).toEqual([false, false])
})

it('waits for the last turn, and stays locked when its work can’t be read', async () => {
  let answer: (flow: FlowRecord) => void
  // Holds back the answer of the first turn until the next has begun. The hook counts 1 for the
  // start, 2 for the end and 3 for the new start, so an answer that belongs to 2 is dropped.
  get.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await work(true)
  await work(false)
  await work(true)
  await act(async () => answer(flow('Half done', 'start a', 'a b')))
  expect([store().displayName, store().readOnly]).toEqual(['Mine', true])
  get.mockRejectedValue(new Error('Offline'))
  await work(false)
  // Unlocking here would let the user edit, and save, an outdated flow over the agent's work.
  expect(store().readOnly).toBe(true)
  expect(fail).toHaveBeenCalledWith('Could not load the agent’s changes. Reload the page to keep editing.')
})
