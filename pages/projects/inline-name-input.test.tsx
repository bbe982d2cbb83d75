// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { wait } from '@/core/wait'
import { InlineNameInput } from './inline-name-input'

// Unmounts the field after each case, so that its timers and focus don't reach the next one.
afterEach(cleanup)

const validate = (name: string) => (name === 'taken' ? 'There is one already' : undefined)
const enter = (field: HTMLElement) => fireEvent.keyDown(field, { key: 'Enter' })
const escape = (field: HTMLElement) => fireEvent.keyDown(field, { key: 'Escape' })
const leave = (field: HTMLElement) => fireEvent.blur(field)
/**
 * A blur event fired by hand doesn't move the focus. With the field focused first, it is still the
 * active element when the event arrives, which is how the component tells that the whole window
 * was left. The plain leave above skips that step and counts as going elsewhere on the page.
 */
const leaveWindow = (field: HTMLElement) => {
  field.focus()
  fireEvent.blur(field)
}

// The names are compared trimmed: " plans " comes out as "plans", and " notes" equals the initial
// "notes", so it cancels. A refused name keeps the field open on Enter but gives up on blur.
test.each([
  ['a new name with Enter', ' plans ', enter, 'submits plans'],
  ['a new name by leaving the field', 'plans', leave, 'submits plans'],
  ['the old name', ' notes', enter, 'cancels'],
  ['blanks', '  ', leave, 'cancels'],
  ['a refused name with Enter', 'taken', enter, 'stays'],
  ['a refused name by leaving the field', 'taken', leave, 'cancels'],
  ['a new name with Escape', 'plans', escape, 'cancels'],
  ['a new name by going to another application', 'plans', leaveWindow, 'stays'],
])('%s', (_case, name, end, outcome) => {
  const outcomes: string[] = []
  render(
    <InlineNameInput
      initialName="notes"
      label="Name"
      placeholder="Name"
      validate={validate}
      onSubmit={(name) => outcomes.push(`submits ${name}`)}
      onCancel={() => outcomes.push('cancels')}
    />,
  )
  const field = screen.getByLabelText('Name')
  fireEvent.change(field, { target: { value: name } })
  end(field)
  // No call at all leaves an empty string, which reads as "stays". Two calls would be joined by a
  // comma and match no outcome.
  expect(outcomes.join() || 'stays').toBe(outcome)
})

test('whoever takes the field away at once gets the keyboard back', async () => {
  const { rerender } = render(
    <InlineNameInput label="Name" placeholder="Name" onSubmit={() => {}} onCancel={() => {}} />,
  )
  // Unmounts the field before its focusing timer has run; the effect's cleanup has to clear that
  // timer.
  rerender(<button type="button">Next</button>)
  const button = screen.getByRole('button')
  button.focus()
  fireEvent.click(button)
  // Long enough for a timer that was left behind to fire and pull the focus off the button.
  await wait(10)
  expect(document.activeElement).toBe(button)
})

test('nothing happens to a name that is on its way', () => {
  // One mock stands for both endings, since Enter on the unchanged name would cancel rather than
  // submit.
  const end = vi.fn<() => void>()
  render(
    <InlineNameInput
      initialName="plans"
      label="Name"
      placeholder="Name"
      isSubmitting
      onSubmit={end}
      onCancel={end}
    />,
  )
  const field = screen.getByLabelText('Name')
  for (const act of [enter, escape, leave]) act(field)
  expect(end).not.toHaveBeenCalled()
})
