/*
 * Checks how one's own edit is laid over what others have saved meanwhile. Separate changes join,
 * the same member changed in two ways throws with its name, and a choice among ids merges without
 * conflict.
 */
import { expect, test } from 'vitest'
import { ChangedElsewhere, joinChanges, joinChoice } from './shared-edit'

type Files = Partial<Record<'a' | 'b' | 'c', string>>

// After the title come the base, mine, theirs and the expected result.
test.each<[string, Files, Files, Files, Files]>([
  [
    'keeps what others have changed',
    { a: '1', b: '1' },
    { a: '2', b: '1' },
    { a: '1', b: '3' },
    { a: '2', b: '3' },
  ],
  ['keeps what others have added', { a: '1' }, { a: '2' }, { a: '1', c: 'new' }, { a: '2', c: 'new' }],
  ['keeps what others have removed away', { a: '1', b: '1' }, { a: '2', b: '1' }, { a: '1' }, { a: '2' }],
  ['adds and removes', { a: '1', b: '1' }, { b: '1', c: 'mine' }, { a: '1', b: '1' }, { b: '1', c: 'mine' }],
  ['has nothing to ask where both did the same', { a: '1' }, { a: '2' }, { a: '2' }, { a: '2' }],
])('a save %s', (_, base, mine, theirs, joined) => {
  expect(joinChanges(base, mine, theirs)).toEqual(joined)
})

test.each<[Files, Files]>([
  [
    { a: 'mine', b: '1' },
    { a: 'theirs', b: '1' },
  ],
  [{ b: '1' }, { a: 'theirs', b: '1' }],
  [{ a: 'mine', b: '1' }, { b: '1' }],
])('a save of %j over %j asks first', (mine, theirs) => {
  const conflict = new ChangedElsewhere(['a'])
  expect(() => joinChanges<Files>({ a: '1', b: '1' }, mine, theirs)).toThrow(conflict)
})

test('who was added or removed by others meanwhile stays so', () => {
  const base = ['ada', 'ben', 'cleo']
  expect(joinChoice(base, ['ada', 'cleo', 'dan'], ['ada', 'ben', 'eve'])).toEqual(['ada', 'eve', 'dan'])
})
