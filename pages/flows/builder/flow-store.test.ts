// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import type { CurrentUser } from '@/core/records'
import { FlowApiError, flowApi, type FlowRecord, type FlowUpdate } from '@/core/endpoints/flows'
import { edgesOf, graphOf, step } from '../graph/testing'
import { removeStep, renameStep } from './edit-graph'
import { editedFlow, SharedFlow } from './shared-flow'
import { reopenFlow, sharedFlow, useFlowBuilderStore } from './flow-store'

/** Saves that reached the backend, which answers when the test says so. */
let saves: { flowId: string; flow: FlowUpdate; end: (failure?: unknown) => Promise<void> }[] = []

/**
 * Called anew for each look, because an edit puts a new graph into the state and leaves the old
 * one as it was.
 */
const store = () => useFlowBuilderStore.getState()
/**
 * Lists requests in the order they began, finished or not, with flow and name in one string, so
 * one comparison shows order and content.
 */
const names = () => saves.map(({ flowId, flow }) => `${flowId} ${flow.display_name}`)
const flow = (id: string, display_name = id) => ({
  id,
  version: { display_name, trigger: graphOf(['start a']) },
})

/** What the backend has, with what others have done there. */
const backend = new Map<string, FlowRecord>()
/**
 * Backend and store start out with the same flow, so a later difference between them comes from
 * the test itself.
 */
const show = (id: string, name = id) => {
  backend.set(id, flow(id, name))
  store().setFlow(flow(id, name))
}
/** Until what has begun waits for the backend. */
const settle = () => vi.advanceTimersByTimeAsync(0)

// The flow store keeps its shared flows in a map that `reset` does not empty. A flow id that is
// used again meets what an earlier test left there, so most tests take an id of their own.
beforeEach(() => {
  vi.useFakeTimers()
  saves = []
  backend.clear()
  vi.spyOn(flowApi, 'get').mockImplementation(async (id) => backend.get(id))
  // The promise stays open until the test calls `end`, which lets a test look at the state while a
  // request is under way.
  vi.spyOn(flowApi, 'update').mockImplementation(
    (flowId, flow) =>
      new Promise((resolve, reject) => {
        // Only a success is written to the backend. A second call cannot settle the promise again,
        // so `afterEach` may end every save, even one that has already failed.
        const end = async (failure?: unknown) => {
          if (failure === undefined) {
            const { display_name, trigger } = flow
            backend.set(flowId, { id: flowId, version: { display_name, trigger } })
            resolve(undefined)
          } else reject(failure)
          // Lets the code that waits for this answer run before the test looks at the outcome.
          await vi.advanceTimersByTimeAsync(0)
        }
        saves.push({ flowId, flow, end })
      }),
  )
})
// Ending one save can start the next for the same flow; the loop reaches that one too, since it
// walks the live array. Real timers come back last because `end` needs the fake ones.
afterEach(async () => {
  for (const { end } of saves) await end()
  store().reset()
  vi.useRealTimers()
})

describe('an edited flow', () => {
  it('is saved once, a second after the last of several edits', async () => {
    show('f1')
    for (const name of ['a', 'ab', 'abc']) {
      store().setDisplayName(name)
      await vi.advanceTimersByTimeAsync(900)
    }
    // The edits came at 0, 900 and 1800 ms and it is now 2700, so each edit must have started the
    // wait again. The save is due at 2800.
    expect(saves).toEqual([])
    await vi.advanceTimersByTimeAsync(100)
    expect(saves.map(({ flow }) => flow)).toEqual([
      { display_name: 'abc', trigger: store().graph, valid: true, notes: [] },
    ])
    expect(store()).toMatchObject({ isSaving: true, hasDraftChanges: true })
    await saves[0]!.end()
    expect(store()).toMatchObject({ isSaving: false, hasDraftChanges: false, saveError: null })
    // The clock is fake and stands still after the answer, so the two times can be equal to the
    // millisecond.
    expect(store().lastSavedAt).toBe(new Date().toISOString())
  })

  it('stays unsaved while a newer edit waits, and its saves never overtake each other', async () => {
    show('f2')
    store().setDisplayName('old')
    // Not awaited: `saveFlow` settles only after the backend has answered, and that happens
    // further down, so waiting here would never end.
    void store().saveFlow()
    await settle()
    store().setDisplayName('new')
    let isDone = false
    void store()
      .saveFlow()
      .then(() => (isDone = true))
    // Five times the autosave delay, yet the second save still waits for the answer to the first.
    await vi.advanceTimersByTimeAsync(5000)
    expect(names()).toEqual(['f2 old'])
    await saves[0]!.end()
    expect(store().hasDraftChanges).toBe(true)
    expect(names()).toEqual(['f2 old', 'f2 new'])
    expect(isDone).toBe(false)
    await saves[1]!.end()
    expect([isDone, store().hasDraftChanges]).toEqual([true, false])
  })

  it('is sent before its page leaves, and the late answer is nothing to the next one', async () => {
    show('f3')
    store().setDisplayName('last words')
    void store().saveFlow()
    store().reset()
    show('f4')
    store().setDisplayName('other')
    await settle()
    expect(names()).toEqual(['f3 last words'])
    // The failure belongs to f3 while f4 shows, so the store drops it. The draft mark that remains
    // is that of f4.
    await saves[0]!.end(new Error('Offline'))
    expect(store()).toMatchObject({ displayName: 'other', saveError: null, hasDraftChanges: true })
    // The failed edit was kept, so f3 can be sent again without being shown. Nothing of f4 goes
    // out, because no time has passed for its autosave.
    void sharedFlow('f3').flush()
    await vi.advanceTimersByTimeAsync(0)
    expect(names()).toEqual(['f3 last words', 'f3 last words'])
  })

  it('shows again what could not be saved when it was left', async () => {
    show('f9')
    store().updateNodeName('a', 'mine')
    void store().saveFlow()
    store().reset()
    await settle()
    // It shows at once, whatever the backend takes for its answer.
    expect(reopenFlow('f9')).toBe(true)
    store().reset()
    await saves[0]!.end(new Error('Busy'))
    // The store was empty when the request failed, so the message below can only come from what
    // the shared flow remembered.
    expect(reopenFlow('f9')).toBe(true)
    expect(store().graph.nodes.map(({ name }) => name)).toContain('mine')
    expect(store()).toMatchObject({ hasDraftChanges: true, saveError: 'Busy' })
    void store().saveFlow()
    await settle()
    await saves[1]!.end()
    expect(store().hasDraftChanges).toBe(false)
    expect(reopenFlow('f9')).toBe(false)
  })

  it('says why it could not be saved, until the next try', async () => {
    show('f5')
    // Nothing was edited here: an explicit save hands over the flow as it stands and sends it all
    // the same.
    void store().saveFlow()
    await settle()
    await saves[0]!.end(new FlowApiError('Not complete', 400, ['A step lacks its URL.']))
    expect(store()).toMatchObject({
      isSaving: false,
      saveError: 'Not complete',
      saveErrorDetails: ['A step lacks its URL.'],
    })
    void store().saveFlow()
    await settle()
    expect(store()).toMatchObject({ isSaving: true, saveError: null, saveErrorDetails: [] })
    // A thrown value that is no `Error` is shown as its own text and brings no details.
    await saves[1]!.end('Gone')
    expect(store()).toMatchObject({ saveError: 'Gone', saveErrorDetails: [] })
    void store().saveFlow()
    await settle()
    await saves[2]!.end(new FlowApiError('<html><title>502 Bad Gateway', 502))
    expect(store().saveError).toBe('Could not save the flow')
  })

  it('is only sent for what was edited before an agent took over', async () => {
    show('f6')
    store().setDisplayName('mine')
    // Locking the flow sends the waiting edit at once, without the autosave delay.
    useFlowBuilderStore.setState({ readOnly: true })
    await settle()
    expect(names()).toEqual(['f6 mine'])
    // The name does change in the store, but a read-only flow hands no edit on for saving.
    store().setDisplayName('not mine')
    await store().saveFlow()
    await vi.advanceTimersByTimeAsync(5000)
    expect(names()).toEqual(['f6 mine'])
  })
})

describe('a flow that others edit too', () => {
  // Makes the change in the store, copies the result to the backend and then puts back what was
  // shown, so the builder knows nothing of it.
  const edit = (id: string, change: () => void) => {
    const { displayName, graph } = store()
    change()
    const { displayName: name, graph: theirs } = store()
    backend.set(id, { id, version: { display_name: name, trigger: theirs } })
    useFlowBuilderStore.setState({ displayName, graph })
  }
  // Read-only keeps the change from counting as the user's own. Call it before the user's edits:
  // the lock would send those that wait, and the draft mark is cleared at the end.
  const theirs = (id: string, change: () => void) => {
    useFlowBuilderStore.setState({ readOnly: true })
    edit(id, change)
    useFlowBuilderStore.setState({ readOnly: false, hasDraftChanges: false })
  }

  it('keeps what each has changed', async () => {
    show('s1')
    theirs('s1', () => {
      store().updateNodeConfig('a', { prompt: 'Theirs' })
      store().setDisplayName('Their name')
    })
    store().updateNodeConfig('a', { timeout_seconds: 5 })
    void store().saveFlow()
    await settle()
    await saves[0]!.end()
    const { config } = store().graph.nodes.find(({ id }) => id === 'a')!
    expect(config).toMatchObject({ prompt: 'Theirs', timeout_seconds: 5 })
    expect(saves[0]!.flow).toMatchObject({ display_name: 'Their name', trigger: store().graph })
    expect(store().hasDraftChanges).toBe(false)
  })

  it.each([
    [true, 'Mine'],
    [false, 'Theirs'],
  ])('asks who is right where both have changed the same (mine: %s)', async (isMineKept, kept) => {
    const id = `s2 ${kept}`
    show(id)
    theirs(id, () => store().setDisplayName('Theirs'))
    store().setDisplayName('Mine')
    // Nobody else touched this value, so it has to survive whichever way the conflict is decided.
    store().updateNodeName('a', 'Also mine')
    void store().saveFlow()
    await settle()
    expect(saves).toEqual([])
    const { conflict } = store()
    expect(conflict).toMatchObject({ what: 'the name of the flow', mine: 'Mine', theirs: 'Theirs' })
    // The decision alone lets the held save go out; no second `saveFlow` is needed.
    sharedFlow(id).decide(conflict!, isMineKept)
    await settle()
    await saves[0]!.end()
    expect(store()).toMatchObject({ displayName: kept, conflict: null, saveError: null })
    expect(saves[0]!.flow.display_name).toBe(kept)
    expect(store().graph.nodes.map(({ name }) => name)).toContain('Also mine')
  })

  it('leaves what nobody has decided on for the next time, when the page closes', async () => {
    authState.setState({ activeWorkspaceId: 'W', dbUser: { id: 'me' } as CurrentUser })
    show('s4')
    theirs('s4', () => store().setDisplayName('Theirs'))
    store().setDisplayName('Mine')
    void store().saveFlow()
    await settle()
    window.dispatchEvent(new Event('pagehide'))
    await settle()
    expect(saves.filter(({ flowId }) => flowId === 's4')).toEqual([])
    // As the next page finds it.
    const ignore = () => {}
    const failed = vi.fn<(thrown: unknown) => void>()
    // Built directly, because `sharedFlow` would hand back the object that still has the edit in
    // memory and prove nothing about what was left behind.
    const again = new SharedFlow('s4', { joined: ignore, changed: ignore, saved: ignore, failed })
    again.takeUpWhatWasLeft()
    expect(again.unsaved()?.flow.displayName).toBe('Mine')
    await again.flush()
    expect(failed.mock.lastCall?.[0]).toMatchObject({ mine: 'Mine', theirs: 'Theirs' })
    again.begin(editedFlow(flow('s4')))
    sharedFlow('s4').begin(editedFlow(flow('s4')))
  })

  it('takes the service’s own way of writing a name for no change of others', async () => {
    show('s3')
    store().setDisplayName('Digest ')
    void store().saveFlow()
    await settle()
    await saves[0]!.end()
    // The name was sent as "Digest " and is stored as "Digest". Taken for somebody else's change,
    // that would clash with the next name typed.
    backend.set('s3', {
      ...flow('s3', 'Digest'),
      version: { display_name: 'Digest', trigger: store().graph },
    })
    for (const name of ['Digest o', 'Digest of']) {
      store().setDisplayName(name)
      void store().saveFlow()
      await settle()
      await saves.at(-1)!.end()
    }
    expect(names()).toEqual(['s3 Digest ', 's3 Digest o', 's3 Digest of'])
    expect(store().conflict).toBeNull()
  })
})

describe('what an agent made of a flow', () => {
  it('can be taken back, up to thirty times', () => {
    show('f7', 'Mine')
    // Thirty entries are kept, so the 31st pushes out the first, which led back to "Mine". The
    // oldest one left begins at "1", where the undoing ends. The blank name of the last turn keeps
    // "30".
    for (let turn = 1; turn <= 31; turn++)
      store().applyAiResult({
        graph: { nodes: [step(`s${turn}`)] },
        displayName: turn === 31 ? ' ' : `${turn}`,
      })
    expect(store()).toMatchObject({ displayName: '30', hasDraftChanges: true })
    expect(store().graph.nodes.map(({ id }) => id)).toEqual(['trigger_node', 's31'])
    for (let turn = 0; turn < 40; turn++) store().undo()
    expect([store().displayName, store().canUndo()]).toEqual(['1', false])
  })

  it('is taken back without what people have changed since', () => {
    show('f9', 'Mine')
    const { graph } = store()
    store().applyAiResult({ graph: renameStep(graph, 'a', 'By the agent'), displayName: 'Theirs' })
    store().setDisplayName('Better')
    store().updateNodeConfig('a', { prompt: 'My words' })
    store().undo()
    const { name, config } = store().graph.nodes.find(({ id }) => id === 'a')!
    // The agent and the user both changed the flow's name, and undoing returns it to "Mine", not
    // "Better". The prompt was the user's change alone and stays.
    expect([store().displayName, name, config.prompt]).toEqual(['Mine', 'a', 'My words'])
  })

  it('gives a step that it had removed its place again', () => {
    show('f10')
    // The added step stands behind `a` in the list, so the comparison also fails if `a` comes back
    // at the end.
    store().addNode('AI', {})
    const { graph } = store()
    store().applyAiResult({ graph: removeStep(graph, 'a') })
    store().undo()
    expect(store().graph).toEqual(graph)
  })

  it('selects a step that is there', () => {
    // No flow is open here: the result is still shown, but nothing is handed on for saving.
    store().applyAiResult({ graph: { nodes: [step('a')] }, selectNodeId: 'a' })
    expect(store().selectedNodeId).toBe('a')
    store().applyAiResult({ graph: { nodes: [step('b')] }, selectNodeId: 'a' })
    expect(store().selectedNodeId).toBeNull()
  })
})

describe('a copied step', () => {
  it('is pasted behind another one and shares nothing with it', () => {
    show('f8')
    // A nested list, because a shallow copy would still share it with the original.
    store().updateNodeConfig('a', { list: [1] })
    store().copyNode('start')
    // A trigger cannot be copied, so the clipboard is still empty.
    expect(store().pasteAfter('a')).toBeNull()
    store().copyNode('a')
    const id = store().pasteAfter('start')!
    expect(edgesOf(store().graph)).toEqual([`start ${id}`, `${id} a`])
    expect(store().selectedNodeId).toBe(id)
    const [original, copy] = ['a', id].map((id) => store().graph.nodes.find((node) => node.id === id)!.config)
    expect(copy).toEqual(original)
    expect(copy!.list).not.toBe(original!.list)
  })
})
