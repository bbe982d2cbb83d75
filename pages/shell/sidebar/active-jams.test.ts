import { expect, test } from 'vitest'
import { afterJamUpdate } from './active-jams'

const jam = { anchor_type: 'topic', anchor_id: 't', status: 'active' } as const

test.each([
  ['begins', { ...jam, anchor_id: 'new', participant_count: 1 }, { t: 2, new: 1 }],
  ['grows', { ...jam, participant_count: 3 }, { t: 3 }],
  ['does not say how many take part', jam, { t: 0 }],
  ['ends', { ...jam, status: 'ended' }, {}],
  ['is one of a direct message', { ...jam, anchor_type: 'dm', status: 'ended' } as const, { t: 2 }],
])('a call that %s', (_case, update, jams) =>
  expect(Object.fromEntries(afterJamUpdate(new Map([['t', 2]]), 'topic', update))).toEqual(jams),
)
