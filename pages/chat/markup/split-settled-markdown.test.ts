/*
 * Checks where a markdown text is cut into pieces, and that cutting it again and again while it
 * grows ends in the same result as cutting it once. The table runs the one-shot splitter and
 * compares bare strings. The growing case runs the splitter that remembers, and feeds a single
 * instance ever longer beginnings of one text, since what it keeps is of use only then.
 */
import { expect, it } from 'vitest'
import { markdownSplitter, splitSettledMarkdown } from './split-settled-markdown'

/**
 * A piece still carries the blank lines that follow it, so each is trimmed before it is compared.
 * The tail comes last, and for an empty text it is the only piece.
 */
const pieces = (text: string): string[] => {
  const { settled, tail } = splitSettledMarkdown(text)
  return [...settled, tail].map((piece) => piece.text.trim())
}

it.each([
  ['paragraphs', 'One\n\nTwo\nmore', ['One', 'Two\nmore']],
  [
    'a list by its items',
    'One\n- a\n\n  more\n- b\n  - c\n\nTwo',
    ['One', '- a\n\n  more', '- b\n  - c', 'Two'],
  ],
  [
    'what ends a list without a blank line',
    '- a\nlazy\n```\nb\n```\n2. c\n## D\ne\n- f\n> g',
    ['- a\nlazy', '```\nb\n```', '2. c', '## D', 'e', '- f', '> g'],
  ],
  ['an item that goes on after a tab', '- a\n\n\tmore\n- b', ['- a\n\n\tmore', '- b']],
  ['a number that begins no list', 'In\n1999. That was\n2000. So', ['In\n1999. That was\n2000. So']],
  ['a rule, which is no item', 'One\n\n- - -\n\nTwo', ['One', '- - -', 'Two']],
  ['code as one', '```\na\n\n- b\n```\n\nTwo', ['```\na\n\n- b\n```', 'Two']],
  ['code in a longer fence', '````\n```\n\na\n```\n\nb\n````', ['````\n```\n\na\n```\n\nb\n````']],
  ['a table with gaps', '| a | b |\n\n| c | d |\n\nTwo', ['| a | b |\n\n| c | d |', 'Two']],
  ['a card as one', ':::app-card\nOne\n\nTwo\n:::\n\nThree', [':::app-card\nOne\n\nTwo\n:::', 'Three']],
  ['indented text as one', '    a\n\n    b', ['a\n\n    b']],
  ['nothing', '', ['']],
])('splits %s', (_name, text, expected) => {
  expect(pieces(text)).toEqual(expected)
})

it('splits a growing text as it would the whole, and keeps what has settled', () => {
  const text =
    '# One\n\nTwo\n\n1. a\n2. b\n\n   more\n3. c\n\n## Three\n\n- x\n- y\n\n```\n\ncode\n```\n\n# End\n\nof it'
  const split = markdownSplitter()
  let before = split('')
  for (let end = 1; end <= text.length; end++) {
    const sections = split(text.slice(0, end))
    // The last section is left out because the tail may still change it. "toBe" asks for the very
    // same object, as an equal copy would be laid out again.
    for (const [place, section] of before.slice(0, -1).entries()) expect(sections[place]).toBe(section)
    before = sections
  }
  expect(before).toEqual(markdownSplitter()(text))
  // This text doesn't begin with what had settled, so the used splitter has to drop its state and
  // answer like a new one.
  expect(split('Another text')).toEqual(markdownSplitter()('Another text'))
})
