/*
 * Checks how people and groups are found and named, and how profile pictures are addressed and
 * accepted. Most cases are tables of input and expected text, run against one small set of made-up
 * users.
 */
import { expect, test } from 'vitest'
import type { OrgUser } from '@/core/records'
import {
  dmParticipantsLabel,
  findOrgUser,
  joinNamesWithAnd,
  listOrgGroups,
  nameInitials,
  orgUserDisplayName,
} from './members'
import { PROFILE_IMAGE_MAX_BYTES, profileImageUrl, validateProfileImage } from './profile-image'

const user = (id: string, more: Partial<OrgUser> = {}): OrgUser => ({
  id,
  zitadel_user_id: `z-${id}`,
  email: `${id}@northwind.example`,
  name: id.toUpperCase(),
  role: 'member',
  groups: [],
  deactivated: false,
  ...more,
})
/**
 * `dan` has a blank name and no e-mail, so only a fallback can name him. His empty e-mail would
 * also match an empty key if `findOrgUser` didn't turn that away first.
 */
const users = [user('ann'), user('ben'), user('cleo'), user('dan', { name: '  ', email: '' })]

test('people are found by either id or by e-mail, and nobody by an empty key', () => {
  expect(
    ['ann', 'z-ben', 'cleo@northwind.example', 'nobody', ''].map((key) => findOrgUser(users, key)?.id),
  ).toEqual(['ann', 'ben', 'cleo', undefined, undefined])
})

test('a person without a name goes by e-mail, else by the fallback', () => {
  expect(orgUserDisplayName(user('eve', { name: ' ' }))).toBe('eve@northwind.example')
  expect(orgUserDisplayName(users[3], 'Someone')).toBe('Someone')
  expect(orgUserDisplayName(undefined)).toBe('?')
})

// The second of three words counts here, not the last. The rocket takes two UTF-16 units and must
// come out whole.
test.each([
  [' mina  maria kovač ', 'MM'],
  ['orvel', 'O'],
  ['🚀 rocket team', '🚀R'],
  ['', '?'],
])('the initials of “%s” are %s', (name, initials) => expect(nameInitials(name)).toBe(initials))

// The optional third value is the current user, `ann` by default. Ids without a record still
// count: four participants less `ann` leave three, two named and one in "+1".
test.each([
  [['ann'], 'ANN'],
  [['stranger'], 'Just you', 'stranger'],
  [['ann', 'ben'], 'BEN'],
  [['ann', 'gone'], 'Someone'],
  [['ann', 'ben', 'cleo', 'gone'], 'BEN, CLEO +1 others'],
])('the direct conversation of %j is called “%s”', (participants, label, me = 'ann') =>
  expect(dmParticipantsLabel(participants, me, users)).toBe(label),
)

test.each([
  [[], ''],
  [['Ann'], 'Ann'],
  [['Ann', 'Ben'], 'Ann and Ben'],
  [['Ann', 'Ben', 'Cleo'], 'Ann, Ben, and Cleo'],
])('%j reads “%s”', (names, text) => expect(joinNamesWithAnd(names)).toBe(text))

// Both records with id 1 share one entry: "Support" replaces "Old", then sorting puts "Design"
// before it.
test('groups are listed once, by name, as the last record has them', () => {
  const groups = [
    { id: '1', name: 'Old' },
    { id: '2', name: 'Design' },
    { id: '1', name: 'Support' },
  ]
  expect(listOrgGroups(groups.map((group) => user('x', { groups: [group] })))).toEqual([groups[1], groups[2]])
})

test('a stored image resolves under the API, an address stays as it is', () => {
  expect(profileImageUrl('/people/mina k.png')).toMatch(/\/api\/images\/people\/mina%20k\.png$/)
  expect(profileImageUrl('HTTPS://cdn.example/a b.png')).toBe('HTTPS://cdn.example/a b.png')
  expect(profileImageUrl('')).toBeUndefined()
})

// A file without a type passes by its extension, and the size limit itself is still allowed. The
// last row breaks both rules and shows that size is answered first.
test.each([
  ['photo.JPG', '', PROFILE_IMAGE_MAX_BYTES, undefined],
  ['photo', 'image/webp', 1, undefined],
  ['photo.bmp', 'image/bmp', 1, 'Invalid image type. Use JPEG, PNG, GIF, or WEBP'],
  ['photo.bmp', 'image/bmp', PROFILE_IMAGE_MAX_BYTES + 1, 'Image must be 5MB or smaller'],
])('the picture %s (%s, %i bytes) is answered with %s', (name, type, size, error) =>
  expect(validateProfileImage({ name, type, size })).toBe(error),
)
