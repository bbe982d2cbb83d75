/*
 * Checks which cached reads a run makes outdated: two for a flow, three for a schedule, none for
 * another kind or an empty parent id.
 */
import { expect, test } from 'vitest'
import { runUpdatedInvalidations } from './run-updates'

const update = { parent_id: 'P', kind: 'flow' }

test.each([
  ['a flow', update, [[['flows', 'W', 'P', 'runs']], [['flows', 'W', 'all'], true]]],
  [
    'a schedule',
    { ...update, kind: 'schedule' },
    [[['schedules', 'W', 'P', 'runs']], [['schedule-run', 'P']], [['schedules', 'W'], true]],
  ],
  ['another kind', { ...update, kind: 'task' }, []],
  ['nothing in particular', { ...update, parent_id: '' }, []],
])('a run of %s makes its cached reads outdated', (_case, run, expected) => {
  // The flag is added only when set, so a lone key means a match without `exact`.
  const found = runUpdatedInvalidations(run, 'W').map(({ queryKey, exact }) => [
    queryKey,
    ...(exact ? [exact] : []),
  ])
  expect(found).toEqual(expected)
})
