import { expect, test } from 'vitest'
import { soundDm, soundProject } from './sound-records'

test('a damaged row takes no other with it', () => {
  expect(soundProject.list([{ id: 'a', name: null }, null, { name: 'b' }, { id: 'c', name: 'C' }])).toEqual([
    { id: 'a', name: 'Untitled project' },
    { id: 'c', name: 'C' },
  ])
  expect(soundDm.list([{ id: 'd', display_name: 'D', participant_user_ids: {} }])).toEqual([
    { id: 'd', display_name: 'D', participant_user_ids: [] },
  ])
  expect(soundDm.list(null)).toEqual([])
})

test('what is no list at all is a failure, not an empty one', () => {
  expect(() => soundProject.list('<html>')).toThrow('no list')
  expect(() => soundProject.answered({ ok: true })).toThrow('no record')
})
