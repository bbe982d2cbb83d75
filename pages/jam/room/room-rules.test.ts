/*
 * Checks the call's rule functions with plain values: no room is joined and nothing is rendered.
 * Small helpers such as said, camera and speaker build inputs with few fields, hence the casts.
 * Several cases run a chain: a reaction is encoded and read back, caption lines are converted and
 * then joined, and speakers are named through a directory built for the case.
 */
import type { TrackReferenceOrPlaceholder } from '@livekit/components-react'
import { describe, expect, it, test } from 'vitest'
import type { CurrentUser } from '@/core/records'
import { fullNameInitials } from '@/ui/members'
import { callerOf } from '../caller'
import { type CaptionLine, joinCaptions, speakerLabel, toCaptionLine } from './caption-lines'
import { loudnessOf, suppressedShare } from './noise-level'
import { buildJamDirectory } from './participant-directory'
import { buildPopOutTiles } from './pop-out-tiles'
import { decodeJamReaction, encodeJamReaction, type JamReaction, shortName } from './reaction-rules'
import { speakingTexts } from './speaking-badge'
import { fillStrip, presenterOrder } from './stage-rules'

describe('a reaction', () => {
  // Each row lays its fields over this valid reaction, so a refusal can come only from the field
  // it names. An unknown field is dropped in reading, and a ts of '5' is refused, not turned into
  // a number.
  const reaction: JamReaction = { type: 'reaction', emoji: '💖', senderIdentity: 'ann', ts: 5 }
  test.each([
    [{}, reaction],
    [{ more: 'than asked for' }, reaction],
    [{ emoji: '❤️' }, undefined],
    [{ type: 'message' }, undefined],
    [{ senderIdentity: '' }, undefined],
    [{ ts: '5' }, undefined],
  ])('with %o is read as %o', (fields, expected) => {
    expect(decodeJamReaction(encodeJamReaction({ ...reaction, ...fields } as JamReaction))).toEqual(expected)
  })

  // These two bytes are control characters, so parsing fails, and that has to end as undefined and
  // not as an exception.
  it('is nothing but JSON', () => expect(decodeJamReaction(Uint8Array.of(1, 2))).toBeUndefined())

  test.each([
    ['Ann Maria Bell', 'Ann Bell'],
    [' Ann ', 'Ann'],
    ['ann@x.example', ''],
    ['Ann ann@x.example Bell', 'Ann Bell'],
  ])('of %s names %s', (name, short) => expect(shortName(name)).toBe(short))
})

describe('captions', () => {
  // The id defaults to the text, so lines with different words are different sentences; passing
  // the same id makes a line a newer version of an earlier one.
  const said = (participant_user_id: string, text: string, id = text, is_final = true) =>
    toCaptionLine({ id, participant_user_id, text, is_final })
  const texts = (...lines: CaptionLine[]) => joinCaptions(lines).map(({ userId, text }) => [userId, text])

  // B's line ends A's run, so 'four' starts a new entry, and the blank line leaves no trace.
  it('join what one person says, and keep four lines', () => {
    expect(
      texts(said('A', 'one'), said('A', 'two'), said('B', 'three'), said('A', ' '), said('A', 'four')),
    ).toEqual([
      ['A', 'one two'],
      ['B', 'three'],
      ['A', 'four'],
    ])
    expect(texts(...['A', 'B', 'C', 'D', 'E', 'F'].map((id) => said(id, id)))).toHaveLength(4)
  })

  it('let a sentence grow without losing the one before', () => {
    const growing = [said('A', 'Go', '2', false), said('A', 'Good', '2', false), said('A', 'Good day.', '2')]
    expect(texts(said('A', 'Hello.', '1'), ...growing)).toEqual([['A', 'Hello. Good day.']])
  })

  it('let two sentences grow at the same time', () => {
    // A's final text comes after B has begun, yet it replaces 'Go' in its old place, because the
    // id matches.
    const both = [said('A', 'Go', '1', false), said('B', 'Hi', '2', false), said('A', 'Good day.', '1')]
    expect(texts(...both, said('B', 'Hi there.', '2'))).toEqual([
      ['A', 'Good day.'],
      ['B', 'Hi there.'],
    ])
  })

  it('show guests, of whom nothing is known but a name, or not even that', () => {
    // Guests have no user id, so the name takes its place in userId. With no line id either, three
    // equal texts must stay three lines.
    const guest = (participant_name: string | null) =>
      toCaptionLine({ participant_user_id: null, participant_name, text: 'Hello', is_final: null })
    expect(texts(guest('Ann'), guest('Ben'), guest(null))).toEqual([
      ['Ann', 'Hello'],
      ['Ben', 'Hello'],
      ['', 'Hello'],
    ])
    expect(guest(null).isFinal).toBe(true)
  })

  test.each([
    ['Ann ann@x.example', 'Ann'],
    ['ann@x.example', 'ann'],
    ['', 'Participant'],
  ])('name "%s" as %s', (name, label) => expect(speakerLabel(name)).toBe(label))
})

test('whoever began to share last is seen, and then the one before', () => {
  const both = presenterOrder(['ann'], ['ben', 'ann'])
  expect(both).toEqual(['ann', 'ben'])
  expect(presenterOrder(both, ['ann'])).toEqual(['ann'])
})

// At 400 pixels, (400 + 8) / (128 + 8) gives 3 places: five tiles show 2 and count 3, while three
// tiles all fit. At 100 the single place goes to the number, so no tile shows.
test.each([
  [400, 5, 2, 3],
  [400, 3, 3, 0],
  [100, 4, 0, 4],
  [undefined, 9, 9, 0],
])('a strip of %s pixels with %s tiles shows %s and counts %s', (width, count, shown, hidden) => {
  const strip = fillStrip(Array.from({ length: count }), width)
  expect([strip.shown.length, strip.hidden]).toEqual([shown, hidden])
})

describe('the small windows', () => {
  const camera = (identity: string, isMuted = false) =>
    ({
      participant: { identity, name: `${identity} in the room` },
      publication: { isMuted, track: {} },
    }) as unknown as TrackReferenceOrPlaceholder
  const cameras = (count: number) => Array.from({ length: count }, (_, at) => camera(`p${at}`))

  it('show shared screens first, by the names of the call', () => {
    const roster = [{ user_id: 'ben', name: ' Ben ' }]
    // The arguments are the call's roster, the screens, then the cameras. Cleo's muted screen gets
    // no tile, whereas ann's muted camera keeps one without video.
    const tiles = buildPopOutTiles(
      roster,
      [camera('ben'), camera('cleo', true)],
      [camera('ann', true), camera('ben')],
    )
    expect(tiles.map(({ id, name, hasVideo }) => [id, name, hasVideo])).toEqual([
      ['ben:screen', 'Ben', true],
      ['ben:camera', 'Ben', true],
      ['ann:camera', 'ann in the room', false],
    ])
  })

  it('have six places, the last of which counts the rest', () => {
    expect(buildPopOutTiles([], [], cameras(6)).at(-1)).toMatchObject({ id: 'p5:camera' })
    // Five cameras keep a tile and the sixth place counts the others: 7 - 5 = 2.
    const tiles = buildPopOutTiles([], [], cameras(7))
    expect(tiles).toHaveLength(6)
    expect(tiles.at(-1)).toMatchObject({ name: '+2 more', isOverflow: true, overflowCount: 2 })
  })
})

describe('names', () => {
  const user = { id: 'me', name: ' ', email: 'me@x.example' } as CurrentUser
  it('come from the call, and the own one from the account', () => {
    const directory = buildJamDirectory([{ user_id: 'ann', name: ' Ann ' }, { user_id: 'ben' }], user)
    expect([...directory].map(([id, { name }]) => [id, name])).toEqual([
      ['ann', 'Ann'],
      ['ben', ''],
      ['me', 'me'],
    ])
  })

  const speaker = (identity: string, fields = {}) => ({ identity, isLocal: false, isAgent: false, ...fields })
  // The agent isn't counted: alone it gives null, which reads as undefined below, and beside two
  // people the text stays '2 speaking'.
  test.each([
    [[speaker('bot', { isAgent: true })], undefined],
    [[speaker('ann')], 'Ann'],
    [[speaker('x', { name: 'Xenia Maria Young' })], 'Xenia'],
    [[speaker('me', { isLocal: true })], 'You'],
    [[speaker('me', { isLocal: true }), speaker('ann'), speaker('bot', { isAgent: true })], '2 speaking'],
  ])('of who speaks %#', (speakers, text) => {
    const directory = buildJamDirectory([{ user_id: 'ann', name: 'Ann Bell' }], user)
    expect(speakingTexts(speakers, directory)?.text).toBe(text)
  })

  // A host outranks started_by even with a blank name, so the first row gives the general words
  // and not Ben. Without a host, started_by decides.
  test.each([
    [
      [
        { user_id: 'a', name: ' ', role: 'host' },
        { user_id: 'b', name: 'Ben' },
      ],
      'A teammate',
    ],
    [
      [
        { user_id: 'a', name: 'Ann' },
        { user_id: 'b', name: 'Ben' },
      ],
      'Ben',
    ],
    [[], 'A teammate'],
  ])('of who calls %#', (participants, name) => {
    expect(callerOf({ participants, started_by: 'b' }).name).toBe(name)
  })

  test.each([
    ['ann', 'AN'],
    [' Ann  Maria bell ', 'AB'],
    ['', '?'],
  ])('of "%s" have the initials %s', (name, initials) => expect(fullNameInitials(name)).toBe(initials))
})

test('silence has no noise that could be suppressed', () => {
  // Samples swing around 128, the middle of a byte, so a height of 64 gives 64 / 128 = 0.5.
  const wave = (height: number) => new Uint8Array(512).map((_, at) => 128 + (at % 2 ? height : -height))
  expect(loudnessOf(wave(64))).toBeCloseTo(0.5)
  // A height of 1 is about 0.008 and counts as silence; the plain formula would give a share of 1.
  // The next lines give 1 - 0.1 / 0.5 = 0.8, and 0 instead of a negative share.
  expect(suppressedShare(loudnessOf(wave(1)), 0)).toBe(0)
  expect(suppressedShare(0.5, 0.1)).toBeCloseTo(0.8)
  expect(suppressedShare(0.1, 0.5)).toBe(0)
})
