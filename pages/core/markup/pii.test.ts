/*
 * Checks how placeholders for personal data are shown, gathered and matched with what the sender
 * typed. The first table reveals values from a map, the last group recovers such a map by laying
 * the stored template over the typed text.
 */
import { describe, expect, it } from 'vitest'

import { collectPiiPlaceholders, extractPiiValues, piiPlaceholdersToLinks } from './pii'

/**
 * The phone number is left out, so its placeholder has to stand in for the missing value.
 */
const values = { '<<email::1>>': 'a_b@x.example' }

it.each([
  ['no placeholder', 'no placeholder'],
  ['Write to <<email::1>>', String.raw`Write to [a\_b@x.example](pii:email::1)`],
  ['Call <<phone::2>>', String.raw`Call [\<\<phone::2\>\>](pii:phone::2)`],
  ['`<<email::1>>` and ``<<phone::2>>``', '`a_b@x.example` and ``<<phone::2>>``'],
  [
    '~~~\n<<email::1>>\n~~~ <<phone::2>>',
    String.raw`~~~` + '\na_b@x.example\n~~~ ' + String.raw`[\<\<phone::2\>\>](pii:phone::2)`,
  ],
  ['```\n<<email::1>> still open', '```\na_b@x.example still open'],
  ['a ` b <<email::1>>', String.raw`a ` + '` b ' + String.raw`[a\_b@x.example](pii:email::1)`],
])('links placeholders outside code: %s', (text, expected) => {
  expect(piiPlaceholdersToLinks(text, values)).toBe(expected)
})

it('collects each placeholder once', () => {
  const texts = ['b <<phone::2>>', '&lt;&lt;email::1&gt;&gt; <<phone::2>>', '<<user:x>>']
  // Escaped and plain brackets count as the same placeholder, the result is sorted, and a single
  // colon makes a mention instead.
  expect(collectPiiPlaceholders(texts)).toEqual(['<<email::1>>', '<<phone::2>>'])
})

describe("the sender's own values", () => {
  it.each([
    ['I am Ann, mail a@x, thanks', 'I am <<name::1>>, mail <<email::1>>, thanks', ['Ann', 'a@x']],
    ['Ann', '<<name::1>>', ['Ann']],
    ['AnnLee', '<<name::1>><<name::2>>', ['A', 'nnLee']],
    ['Ann > a & b', '&lt;&lt;name::1&gt;&gt; &gt; a &amp; b', ['Ann']],
    ['I am , hi', 'I am <<name::1>>, hi', null],
    ['You are Ann', 'I am <<name::1>>', null],
    ['I am Ann!', 'I am <<name::1>>.', null],
    ['same', 'same', []],
    ['same', 'other', null],
  ])('%s', (text, template, expected) => {
    const found = extractPiiValues(text, template)
    // Between two adjoining placeholders the text is empty, so the first takes the one character
    // it must have, "A", and the last the rest, "nnLee".
    expect(found && Object.values(found)).toEqual(expected)
  })

  it('are found at once however many there are', () => {
    const template = '<<a::1>>x'.repeat(60)
    // The last "x" must end the text, where "!" stands; the search goes forward once and tries no
    // other split.
    expect(extractPiiValues(`${'x'.repeat(5000)}!`, template)).toBeNull()
  })
})
