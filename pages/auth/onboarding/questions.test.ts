/*
 * Pins how chosen goals and a note become one saved text, using the sales list: list order beats
 * the order of choosing, blank notes vanish, long ones are cut, and 'decisions', an executive
 * goal, is dropped.
 */
import { expect, it } from 'vitest'
import { composeGoalsText, goalsForRole } from './questions'

it.each([
  { chosen: ['summarize', 'automate'], note: ' ', text: 'Automate busywork; Research and summarize' },
  { chosen: ['prep', 'pipeline'], note: ' Weekly ', text: 'Call prep; Pipeline updates. Weekly' },
  { chosen: [], note: `  ${'x'.repeat(501)}`, text: 'x'.repeat(500) },
  { chosen: ['decisions'], note: '', text: '' },
])('saves the goals $chosen with the note "$note"', ({ chosen, note, text }) => {
  expect(composeGoalsText(goalsForRole('sales'), chosen, note)).toBe(text)
})
