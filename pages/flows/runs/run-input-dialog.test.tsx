// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '@/ui/tooltip'
import type { InputTexts, TriggerInputField } from '../triggers/trigger-inputs'
import { RunInputDialog } from './run-input-dialog'

afterEach(cleanup)

// A list cut off in the middle is refused, while an empty text passes because the field isn't
// required.
it.each([
  ['[1, 2', false],
  ['[1, 2]', true],
  ['', true],
])('runs with no half of a list: %s', (ids, isTaken) => {
  const field = { name: 'ids', type: 'array', format: undefined, description: undefined, required: false }
  const ignore = () => {}
  const actions = { onChange: ignore, onClose: ignore, onRun: ignore }
  render(
    <TooltipProvider>
      <RunInputDialog fields={[field]} values={{ ids }} {...actions} />
    </TooltipProvider>,
  )
  expect(screen.getByLabelText<HTMLTextAreaElement>('ids').checkValidity()).toBe(isTaken)
})

it('draws the fields of a wide schema as somebody asks for them, but always those that it waits for', () => {
  // The one required field stands last, at place 399, where a form that drew just the first fields
  // would miss it.
  const fields = Array.from({ length: 400 }, (_, place): TriggerInputField => ({
    name: `field ${place}`,
    type: 'string',
    format: undefined,
    description: undefined,
    required: place === 399,
  }))
  const run = vi.fn<() => void>()
  const dialog = (values: InputTexts) => (
    <TooltipProvider>
      <RunInputDialog fields={fields} values={values} onChange={() => {}} onClose={() => {}} onRun={run} />
    </TooltipProvider>
  )
  const { rerender } = render(dialog({}))
  const drawn = screen.getAllByRole('textbox').length
  expect(drawn).toBeLessThan(100)
  // The label of a required field ends in a star.
  const waitsFor = screen.getByLabelText('field 399 *')
  fireEvent.submit(waitsFor)
  // The required text is still missing, so even a submit event sent straight to the form must not
  // start the run.
  expect(run).not.toHaveBeenCalled()
  rerender(dialog({ 'field 399': 'x' }))
  // The same element is used again, so the rerender has to keep the field mounted.
  fireEvent.submit(waitsFor)
  expect(run).toHaveBeenCalledOnce()
  fireEvent.click(screen.getByText('Show more fields'))
  // Compared with the first count, not with 400: one click needn't bring them all.
  expect(screen.getAllByRole('textbox').length).toBeGreaterThan(drawn)
})
