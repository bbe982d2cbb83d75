/*
 * Pins down searching, choosing and quoting for forwarding, with one channel, one conversation and
 * two people as the fixture. Targets are compared by key, so the expected strings also fix the
 * order of the groups.
 */
import { expect, it, test } from 'vitest'
import type { DmConversation, OrgUser, Topic } from '@/core/records'
import { chooseTarget, forwardGroups, forwardPreviewText, type ForwardTarget } from './forward-targets'

const user = (id: string, name: string | null = id) =>
  ({
    id,
    name,
    email: `${id}@w.example`,
    zitadel_user_id: '',
    groups: [{ id: 'g', name: 'Design' }],
  }) as OrgUser
/**
 * Ben's name is blank, so his label falls back to his email address.
 */
const places = {
  channels: [{ id: 't', title: 'launch', member_count: 4, created_by: 'ann' } as Topic],
  dms: [{ id: 'd', display_name: 'Ann, Ben', participant_user_ids: ['me', 'ann', 'ben'] } as DmConversation],
  users: [user('ann'), user('ben', ' ')],
  currentUserId: 'me',
}
/**
 * Keys of a group with an obstacle come back in parentheses.
 */
const found = (search: string, chosen: readonly ForwardTarget[] = []) =>
  forwardGroups(places, search, chosen).flatMap(({ targets, obstacle }) =>
    targets.map(({ key }) => (obstacle ? `(${key})` : key)),
  )

// "ben@" finds the person by email but not the conversation "Ann, Ben", whose label lacks the "@".
test.each([
  ['', 'topic:t dm:d member:ann member:ben'],
  [' LAUNCH', 'topic:t'],
  ['ben@', 'member:ben'],
  ['w.example', 'member:ann member:ben'],
  ['nobody', ''],
])('a search for %j finds %j', (search, keys) => expect(found(search).join(' ')).toBe(keys))

it('takes one channel, or people', () => {
  const [channel, dm, ann] = forwardGroups(places, '', []).flatMap(({ targets }) => targets)
  const people = chooseTarget(chooseTarget([], dm!), ann!)
  expect(found('', people).join(' ')).toBe('(topic:t) dm:d member:ann member:ben')
  // Choosing the conversation a second time takes it out and leaves Ann.
  expect(chooseTarget(people, dm!)).toEqual([ann])
  expect(found('', chooseTarget(people, channel!)).join(' ')).toBe('topic:t (dm:d) (member:ann) (member:ben)')
  expect(chooseTarget([channel!], channel!)).toEqual([])
  expect(dm).toMatchObject({ memberCount: 2, avatarUser: { id: 'ann' }, secondUser: { id: 'ben' } })
})

// The unknown user x keeps its bare id, and the flow leaves nothing before its bar.
test('a quote reads like text', () => {
  const text =
    '<<orvel>> <<user:ben>> <<user:x>> <<group:g>> <<file:/a/b>> <<skill:x/y>> <<schedule:1>>|<<flow:1>>|'
  expect(forwardPreviewText(text, places.users)).toBe('@orvel @ben@w.example @x @Design @a/b /y @schedule||')
})
