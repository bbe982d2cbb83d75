/*
 * Checks how a template is split into text and expressions, and which query the text before a
 * caret holds. Both are pure functions, so each row stands alone.
 */
import { expect, it } from 'vitest'
import { findSuggestionTrigger, splitTemplate } from './template-text'

it.each([
  ['', []],
  ['a {{steps.a.output.x}} b', [{ text: 'a ' }, { expression: 'steps.a.output.x' }, { text: ' b' }]],
  ['{{ a }}{{ b }}', [{ expression: 'a' }, { expression: 'b' }]],
  ['{{ }} {{}} {{ a } }}', [{ text: '{{ }} {{}} {{ a } }}' }]],
  ['{"k": {"v": "{{ x }}"}}', [{ text: '{"k": {"v": "' }, { expression: 'x' }, { text: '"}}' }]],
])('splits %j', (template, segments) => {
  expect(splitTemplate(template)).toEqual(segments)
})

it('splits a text full of open braces in a moment', () => {
  // The lone closing brace in the second case is the harder one: a search that resumed at the next
  // open pair would scan to the end 200,000 times.
  const text = '{{'.repeat(200_000)
  expect(splitTemplate(text)).toEqual([{ text }])
  expect(splitTemplate(`${text}}`)).toEqual([{ text: `${text}}` }])
})

it.each([
  ['Hi {{', { query: '', start: 3 }],
  ['Hi {{ resp', { query: 'resp', start: 3 }],
  ['{{ a }} ', undefined],
  ['@', { query: '', start: 0 }],
  ['mail me@home', undefined],
  ['a\u00A0@st.ep', { query: 'st.ep', start: 2 }],
  ['{{ a @b', { query: 'b', start: 5 }],
  ['[@x', { query: 'x', start: 1 }],
])('finds what is looked for in %j', (text, trigger) => {
  expect(findSuggestionTrigger(text)).toEqual(trigger)
})
