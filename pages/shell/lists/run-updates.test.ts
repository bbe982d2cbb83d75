import { expect, test } from 'vitest'
import { runUpdatedInvalidations } from './run-updates'

const update = { type: 'run_updated', company_id: 'W', parent_id: 'P', kind: 'flow' }

test.each([
  ['a flow', update, [[['flows', 'W', 'P', 'runs']], [['flows', 'W'], true]]],
  [
    'a schedule',
    { ...update, kind: 'schedule' },
    [[['schedules', 'W', 'P', 'runs']], [['schedule-run', 'P']], [['schedules', 'W'], true]],
  ],
  ['another kind', { ...update, kind: 'task' }, []],
  ['another workspace', { ...update, company_id: 'W2' }, []],
  ['nothing in particular', { ...update, parent_id: '' }, []],
  ['another event', { ...update, type: 'run_started' }, []],
])('a run of %s makes its cached reads outdated', (_case, frame, expected) => {
  const found = runUpdatedInvalidations(frame, 'W').map(({ queryKey, exact }) => [
    queryKey,
    ...(exact ? [exact] : []),
  ])
  expect(found).toEqual(expected)
})
