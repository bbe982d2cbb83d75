import { expect, test } from 'vitest'
import { soundCatalogEntry, soundDm, soundMcpServer, soundProject } from './sound-records'

test('a damaged row takes no other with it', () => {
  const mine = { id: 'c', name: 'C', is_personal: true }
  // Null and the row without an id disappear; a name of spaces counts as empty.
  expect(
    soundProject.list([{ id: 'a', name: null }, null, { name: 'b' }, mine, { id: 'd', name: ' ' }]),
  ).toEqual([
    { id: 'a', name: 'Untitled project', is_personal: false },
    mine,
    { id: 'd', name: 'Untitled project', is_personal: false },
  ])
  // An object is no list, though `typeof` says the same of both.
  expect(soundDm.list([{ id: 'd', display_name: 'D', participant_user_ids: {} }])).toEqual([
    { id: 'd', display_name: 'D', participant_user_ids: [] },
  ])
  // Inside a list of the right kind, the nulls alone are taken out.
  expect(soundDm.one({ id: 'd', display_name: 'D', participant_user_ids: [null, 'u'] })).toEqual({
    id: 'd',
    display_name: 'D',
    participant_user_ids: ['u'],
  })
  expect(soundDm.list(null)).toEqual([])
})

test('a name that is no text leaves a row without a name', () => {
  const config = { transport: 'stdio', command: 'x' }
  const server = { id: 's', config, enabled: true, trusted: true }
  expect(soundMcpServer.list([{ ...server, name: 42 }])).toEqual([{ ...server, name: '' }])
  const app = { unique_key: 'a', provider: 'a', logo: '' }
  // Entries of the catalog are keyed by `unique_key`, so one that has just an `id` is dropped.
  expect(soundCatalogEntry.list([{ ...app, display_name: 42 }, { id: 'b' }])).toEqual([
    { ...app, display_name: '' },
  ])
})

test('what is no list at all is a failure, not an empty one', () => {
  expect(() => soundProject.list('<html>')).toThrow('no list')
  expect(() => soundProject.answered({ ok: true })).toThrow('no record')
})
