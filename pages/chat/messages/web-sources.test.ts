/*
 * Runs one mixed trace through extractWebSources and compares the whole list, so order, merging
 * and the dropping of unusable steps are checked together.
 */
import { expect, test } from 'vitest'
import { extractWebSources } from './web-sources'

/**
 * The content doubles as the id, and `fields` is spread last so that a case can change the status
 * or add arguments.
 */
const step = (name: string, content: string, fields = {}) =>
  ({ id: content, type: 'tool_call', name, content, status: 'completed', ...fields }) as const

test('what an answer stands on: pages that were read, then those that were only found', () => {
  const sources = extractWebSources([
    step(
      'WebSearch',
      'Found:\n 1. First hit\n https://www.a.example/x#part\n2. Twice\nhttps://b.example/\n3. No page\n',
    ),
    step('webfetch', 'Title:  B itself \nURL: https://b.example/ and more'),
    step('webfetch', 'No address', { arguments: '{"url":"https://c.example/y"}' }),
    step('webfetch', 'URL: javascript:alert(1)'),
    step('webfetch', 'No address', { arguments: 'no record' }),
    step('webfetch', 'URL: https://failed.example', { status: 'failed' }),
    step('read', 'URL: https://read.example'),
  ])
  expect(sources).toEqual([
    { url: 'https://b.example/', title: 'B itself', host: 'b.example' },
    { url: 'https://c.example/y', title: 'c.example', host: 'c.example' },
    { url: 'https://www.a.example/x', title: 'First hit', host: 'a.example' },
  ])
})
