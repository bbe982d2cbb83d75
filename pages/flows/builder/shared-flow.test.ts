// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import type { CurrentUser } from '@/core/records'
import { graphOf, step } from '../graph/testing'
import { renameStep } from './edit-graph'
import type { EditedFlow } from './join-flows'
import { editedFlow, SharedFlow } from './shared-flow'

/**
 * What the mocked service holds. `update` replaces it as a whole, so a save that doesn't carry
 * what others have written would wipe that out.
 */
let stored: FlowRecord

beforeEach(() => {
  stored = { id: 'f', version: { display_name: 'Flow', trigger: graphOf(['start a']) } }
  vi.spyOn(flowApi, 'get').mockImplementation(async () => structuredClone(stored))
  vi.spyOn(flowApi, 'update').mockImplementation(async (_id, { display_name, trigger }) => {
    stored = { id: 'f', version: { display_name, trigger } }
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** What a window has of the flow. */
function openWindow() {
  const ignore = () => {}
  const flow = new SharedFlow('f', { joined: ignore, changed: ignore, saved: ignore, failed: ignore })
  const begun = editedFlow(stored)
  flow.begin(begun)
  // Each edit starts from what the window began with, not from its last edit: a second one has to
  // repeat what it wants to keep of the first.
  return { flow, edit: (changes: Partial<EditedFlow>) => flow.edit({ ...begun, ...changes }) }
}

it('two windows that save at the same moment take nothing from each other', async () => {
  let last: Promise<unknown> = Promise.resolve()
  // One queue for all names plays the part of the browser's locks: a task starts when the one
  // before it has ended. So the second window reads `Renamed` before it writes, and sends it along
  // with `Read`. If both read first, the later save would bring back the name `Flow`.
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
  // The answer compares the base of now with the one at the time of asking, and is also false
  // during a save. A finished save sets a new base, so this one stays false for good, and only a
  // new `reading()` can be true.
  const isLatest = flow.reading()
  expect(isLatest()).toBe(true)
  edit({ graph: graphOf([], step('start', 'TRIGGER')) })
  const saving = flow.flush()
  expect(isLatest()).toBe(false)
  await saving
  expect(isLatest()).toBe(false)
  expect(flow.reading()()).toBe(true)
})

it('what saves have left there without an answer is nobody else’s', async () => {
  const { flow, edit } = openWindow()
  const update = vi.mocked(flowApi.update)
  const save = update.getMockImplementation()!
  // The service stores `Mine`, but its answer is lost, so `sent` has to remember it: the next
  // reading finds `Mine` where `known` still says `Flow`, and that must not count as somebody
  // else's change. The second failure stores nothing, so the third save finds `Mine` again, by
  // then the `known` version.
  update.mockImplementationOnce(async (...sent) => {
    await save(...sent)
    throw new Error('Network error')
  })
  edit({ displayName: 'Mine' })
  expect(await flow.flush()).toBe(false)
  update.mockRejectedValueOnce(new Error('Network error'))
  edit({ displayName: 'Mine too' })
  expect(await flow.flush()).toBe(false)
  edit({ displayName: 'Mine at last' })
  expect([await flow.flush(), editedFlow(stored).displayName]).toEqual([true, 'Mine at last'])
})

describe('a page that closes right after an edit', () => {
  const closePage = async () => {
    window.dispatchEvent(new Event('pagehide'))
    await vi.waitFor(() => expect(flowApi.update).toHaveBeenCalled())
  }

  beforeEach(() => {
    authState.setState({ activeWorkspaceId: 'W', dbUser: { id: 'me' } as CurrentUser })
    // Only the clock is faked, so that a test can let what was read grow old. `setTimeout` has to
    // stay real, since a test waits on it.
    vi.useFakeTimers({ toFake: ['Date'] })
  })

  it('takes back nothing that others have written since it was opened', async () => {
    const { edit } = openWindow()
    // A minute is beyond `FRESH_MS`, so the edit below reads ahead. Without that the closing page
    // would send the name `Flow` that it began with.
    vi.setSystemTime(Date.now() + 60_000)
    stored.version!.display_name = 'Theirs'
    edit({ graph: renameStep(editedFlow(stored).graph, 'a', 'Mine') })
    // Lets the reading ahead end, so that `Theirs` is joined in before the page closes.
    await new Promise((resolve) => setTimeout(resolve))
    await closePage()
    const { displayName, graph } = editedFlow(stored)
    expect([displayName, graph.nodes[1]!.name]).toEqual(['Theirs', 'Mine'])
  })

  it('leaves for the next one what no service answers to, past windows that show the flow already', async () => {
    const other = openWindow()
    const { edit } = openWindow()
    vi.setSystemTime(Date.now() + 60_000)
    // This failure meets the reading ahead of the edit. The page has then heard nothing for a
    // minute, so `leave` stores the edit and its origin before the update is even tried.
    vi.mocked(flowApi.get).mockRejectedValueOnce(new Error('Offline'))
    vi.mocked(flowApi.update).mockRejectedValueOnce(new Error('Offline'))
    edit({ displayName: 'Mine' })
    await closePage()

    other.edit({ graph: renameStep(editedFlow(stored).graph, 'a', 'Other') })
    await other.flow.flush()
    // It begins with the step named `Other`, then takes up the left edit with its older origin.
    // The reading in `flush` joins the two, so both names survive.
    const next = openWindow()
    next.flow.takeUpWhatWasLeft()
    expect(next.flow.unsaved()?.flow.displayName).toBe('Mine')
    await next.flow.flush()
    const { displayName, graph } = editedFlow(stored)
    expect([displayName, graph.nodes[1]!.name]).toEqual(['Mine', 'Other'])
  })
})
