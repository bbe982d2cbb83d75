// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { buildVariableCatalog, type FlowVariable } from './variable-catalog'
import { VariablePicker } from './variable-picker'

afterEach(cleanup)

it('picks what was found by the Enter key, which writes nothing where the focus goes then', () => {
  const pick = vi.fn<(variable: FlowVariable) => void>()
  // An empty graph still yields the utilities and the whole input, enough for a search.
  const graph = { nodes: [], edges: [], trigger: { type: 'manual' }, action_schemas: {} }
  render(<VariablePicker options={buildVariableCatalog(graph, 'a', undefined)} onSelect={pick} />)
  const search = screen.getByRole('textbox')
  fireEvent.change(search, { target: { value: 'uuid' } })
  // fireEvent gives false when preventDefault was called, which is what keeps the key from also
  // breaking a line in the newly focused text.
  expect(fireEvent.keyDown(search, { key: 'Enter' })).toBe(false)
  expect(pick.mock.lastCall![0].path).toBe('uuid')
})
