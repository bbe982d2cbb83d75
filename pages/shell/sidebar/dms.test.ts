/*
 * Checks whom a direct message names and when it counts as notes to oneself. Each letter of a case
 * is one participant, and 'm' is the current user.
 */
import { expect, test } from 'vitest'
import type { DmConversation, OrgUser } from '@/core/records'
import { dmPeople, isSelfDm } from './dm-people'

const dm = (participants: string, more: Partial<DmConversation> = {}): DmConversation => ({
  id: participants,
  display_name: 'Somebody',
  participant_user_ids: participants.split(''),
  ...more,
})
/**
 * 'x' is not among them, so it is named 'Someone', and a conversation with it alone shows its
 * `display_name`.
 */
const members = ['m', 'a', 'b', 'c'].map(
  (id) => ({ id, email: `${id}@x`, name: id.toUpperCase() }) as OrgUser,
)

// In 'mxb' B stands for all, being the first who is found, though 'x' comes before.
test.each([
  ['m', 'M', 'M', 'm'],
  ['ma', 'A', 'You and A', 'a'],
  ['mx', 'Somebody', 'You and Someone', 'x'],
  ['mxb', 'B', 'You, Someone, and B', null],
  ['mabc', 'A', 'You, A, B, and C', null],
])('a conversation of %s shows %s', (participants, shown, names, presence) => {
  const people = dmPeople(dm(participants), 'm', members)
  expect([people.shown.label, people.names, people.presenceId]).toEqual([shown, names, presence])
})

// A title of blanks is trimmed away and counts as no name.
test('notes to oneself are told apart unless they have a name', () =>
  expect(
    [dm('m', { title: ' ' }), dm('m', { title: 'Notes' }), dm('ma')].map((one) => isSelfDm(one, 'm')),
  ).toEqual([true, false, false]))
