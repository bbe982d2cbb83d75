// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { findMessageLinks, messageLinkLabel, parseMessageLink, parsePageLink } from './message-links'

/**
 * Passed in as the only accepted origin, so the results depend on neither the page's location nor
 * the deployment settings.
 */
const ORIGIN = 'https://app.example'
const id = '0c4e1c1e-9d7b-4f57-9a51-2f3d6f0a1b2c'
const message = '1c4e1c1e-9d7b-4f57-9a51-2f3d6f0a1b2c'
const parse = (url: string) => parseMessageLink(url, [ORIGIN])

it.each([
  [`${ORIGIN}/topics/${id}`, { kind: 'topic', id, path: `/topics/${id}`, isMessageLink: false }],
  [
    `${ORIGIN}/#/topics/${id}?messageId=${message}`,
    {
      kind: 'topic',
      id,
      path: `/topics/${id}?messageId=${message}`,
      isMessageLink: true,
      messageId: message,
    },
  ],
  [`/p/any/${id}`, { kind: 'thread', id, path: `/p/any/${id}`, isMessageLink: false }],
  [`/p/${id}/main`, { kind: 'project', id, path: `/p/${id}/main`, isMessageLink: false }],
  [
    `${ORIGIN}/dms/${id}?messageId=x&company=w`,
    { kind: 'dm', id, companyId: 'w', path: `/dms/${id}?company=w`, isMessageLink: false },
  ],
  // Ids go into the paths of requests.
  [
    `${ORIGIN}/dms/${id}?messageId=../../users/me`,
    { kind: 'dm', id, path: `/dms/${id}`, isMessageLink: false },
  ],
])('reads %s', (url, link) => {
  // With "messageId=x" the path is built anew from the bare path and the company, which is why it
  // ends in "?company=w" alone.
  expect(parse(url)).toEqual(link)
})

it.each([
  '',
  'https://',
  `https://elsewhere.example/topics/${id}`,
  `${ORIGIN}/topics/general`,
  `${ORIGIN}/topics/${id}/more/x`,
  'javascript:alert(1)',
])('finds no conversation in %j', (url) => {
  expect(parse(url)).toBeNull()
  // "null" is the origin that URL reports for schemes such as "javascript:", so listing it must
  // not let such an address in. Nor is it a base that anything could be resolved against.
  expect(parseMessageLink(url, ['null'])).toBeNull()
})

it.each([
  [`${ORIGIN}/flows/f1?company=w`, '/flows/f1?company=w'],
  [`${ORIGIN}/#/canvas/c1`, '/canvas/c1'],
  [`${ORIGIN}/j/t`, '/j/t'],
  [`${ORIGIN}/canvas/c1/view`, null],
  [`${ORIGIN}/app/integrations/mcp/callback?code=c`, null],
  ['https://elsewhere.example/flows/f1', null],
])('opens %s within the application at %s', (url, path) => {
  // One segment may follow the section, so "/canvas/c1" passes and "/canvas/c1/view" doesn't.
  expect(parsePageLink(url, [ORIGIN])).toBe(path)
})

it('finds three messages of a text, each once', () => {
  // The number replaces the first digit of the id, which keeps it a valid UUID and lets the first
  // character tell the messages apart.
  const link = (n: number) => `${ORIGIN}/threads/${id}?messageId=${n}${message.slice(1)}`
  // The first link comes twice, the second time in brackets; the thread link names no message; the
  // fourth lies past the limit of three. The comma and exclamation mark must not end up in the
  // ids.
  const text = `See ${link(1)}, (${link(1)}) and ${ORIGIN}/threads/${id} or ${link(2)}! ${link(3)} ${link(4)}`
  const found = findMessageLinks(text, 3, [ORIGIN]).map((one) => one.messageId?.[0])
  expect(found).toEqual(['1', '2', '3'])
})

it.each([
  ['topic', ' ##  launch\n plan ', '#launch plan'],
  ['topic', '', '#channel'],
  ['dm', 'Ann', 'DM with Ann'],
  ['dm', null, 'Direct message'],
  ['thread', undefined, 'Thread'],
  ['project', 'Shop', 'Shop'],
] as const)('calls a %s named %j %s', (kind, name, label) => {
  // White space is collapsed before the leading signs go: " ##  launch\n plan " becomes "## launch
  // plan", then "launch plan" behind a single "#".
  expect(messageLinkLabel({ kind, isMessageLink: false }, name)).toBe(label)
  expect(messageLinkLabel({ kind, isMessageLink: true }, name)).toBe(`Message in ${label}`)
})
