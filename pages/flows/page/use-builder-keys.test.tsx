// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { Select } from '@/ui/select'
import { playBackend, showPage } from '@/workspace/testing'
import { useFlowBuilderStore } from '../builder/flow-store'
import { edgesOf, graphOf, step } from '../graph/testing'
import { useBuilderKeys } from './use-builder-keys'

/**
 * Read anew at each call, because a state taken earlier doesn't show later changes.
 */
const store = () => useFlowBuilderStore.getState()

/**
 * One button per step with the data-step attribute that the key handler looks for, so keys can be
 * tried without the diagram.
 */
function Cards() {
  useBuilderKeys(() => {})
  const nodes = useFlowBuilderStore((state) => state.graph.nodes)
  return nodes.map(({ id }) => (
    <button key={id} type="button" data-step={id}>
      {id}
    </button>
  ))
}

afterEach(() => {
  cleanup()
  store().reset()
})

it('Delete takes the step that the keyboard is on, else the selected one, and goes on at the one before', async () => {
  useFlowBuilderStore.setState({
    graph: graphOf(['start a', 'a b', 'b c'], step('start', 'TRIGGER')),
    selectedNodeId: 'c',
  })
  playBackend()
  showPage(() => null, { screen: <Cards /> })
  // 'c' is selected, but the key comes from the card of 'b', so 'b' goes and its neighbours are
  // joined: 'a b' and 'b c' become 'a c'.
  fireEvent.keyDown(screen.getByText('b'), { key: 'Delete' })
  expect(edgesOf(store().graph)).toEqual(['start a', 'a c'])
  // The focus may move later than the graph changes, so this waits for it.
  await waitFor(() => expect(document.activeElement).toBe(screen.getByText('a')))
  // The event's target counts, not the card that has the focus now. The body is no card, so the
  // selected 'c' goes.
  fireEvent.keyDown(document.body, { key: 'Backspace' })
  expect(edgesOf(store().graph)).toEqual(['start a'])
  // A trigger is never deleted by key, so 'start' and 'a' both remain.
  fireEvent.keyDown(screen.getByText('start'), { key: 'Delete' })
  expect(store().graph.nodes).toHaveLength(2)
})

it('leaves the step alone while the keyboard is on a choice or a button, or was taken from a text by a click', () => {
  function Settings() {
    useBuilderKeys(() => {})
    return (
      <>
        <fieldset>
          <button type="button">Insert variable</button>
          <p>What the step does</p>
        </fieldset>
        <div data-chat-composer-root>
          <button type="button">Attach</button>
        </div>
        <Select label="Method" value="" onValueChange={() => {}}>
          {null}
        </Select>
      </>
    )
  }
  useFlowBuilderStore.setState({ graph: graphOf(['start a']), selectedNodeId: 'a' })
  playBackend()
  showPage(() => null, { screen: <Settings /> })
  // None of these controls is a card or the body, so the selected 'a' must stay.
  for (const control of [screen.getByRole('combobox'), ...screen.getAllByRole('button')])
    fireEvent.keyDown(control, { key: 'Backspace' })
  // As after a click on plain text: the body has the keyboard, but the selection is anchored in
  // the words, so the key isn't taken for the selected step.
  document.getSelection()!.collapse(screen.getByText('What the step does').firstChild)
  fireEvent.keyDown(document.body, { key: 'Backspace' })
  expect(store().graph.nodes).toHaveLength(2)
})
