/*
 * Checks how typed address text becomes a URL or null, and what the new-tab page makes of its
 * bookmarks. The page is never opened: the tests read the generated HTML as a string, or decode it
 * from the finished data address.
 */
import { describe, expect, it } from 'vitest'

import { bookmarkSectionHtml, buildNewTabHtml, buildNewTabUrl } from './new-tab'
import { isNewTabUrl, NEW_TAB_URL, normalizeNavigateUrl } from './types'

const search = 'https://www.google.com/search?q='

// Null means that the text leads nowhere. Letter case matters in part: ABOUT:blank is accepted,
// while about:BLANK and ORVEL:newtab are not.
describe('what somebody types into the address bar', () => {
  it.each([
    ['', null],
    ['   ', null],
    ['about:blank', NEW_TAB_URL],
    ['orvel:newtab', NEW_TAB_URL],
    ['ABOUT:blank', NEW_TAB_URL],
    ['about:BLANK', null],
    ['ORVEL:newtab', null],
    ['hello world', `${search}hello%20world`],
    ['word', `${search}word`],
    ['a.b c?&', `${search}a.b%20c%3F%26`],
    [' Example.com ', 'https://example.com/'],
    ['http://localhost:3000', 'http://localhost:3000/'],
    ['localhost:3000', null],
    ['https://example.com/a?b#c', 'https://example.com/a?b#c'],
    ['data:text/plain,a b', 'data:text/plain,a b'],
    ['file:///etc/passwd', null],
    ['javascript:alert(1)', null],
    ['mailto:ada@example.com', null],
    ['https://', null],
  ])('"%s" leads to %s', (text, url) => expect(normalizeNavigateUrl(text)).toBe(url))
})

describe('the new-tab page', () => {
  it('shows the oldest 24 bookmarks, and no section without any', () => {
    const bookmarks = Array.from({ length: 30 }, (_, index) => ({
      title: `Page ${index}`,
      url: `https://www.site${index}.example/`,
    }))
    const html = bookmarkSectionHtml(bookmarks)
    expect(html.match(/<a /g)).toHaveLength(24)
    expect(html).toContain('<span class="host">site23.example</span>')
    expect(buildNewTabHtml({ theme: 'dark', bookmarks: [], logoDataUrl: '' })).not.toContain('Bookmarks')
  })

  it('keeps what a bookmark says out of its markup', () => {
    const html = bookmarkSectionHtml([{ title: '<b>&', url: `https://a.example/"onclick=\`'` }])
    expect(html).toContain('&lt;b&gt;&amp;')
    expect(html).toContain('href="https://a.example/&quot;onclick=&#96;&#39;"')
  })

  // The limit is 42: a title of 43 shrinks to 39 characters and the ellipsis.
  it.each([
    ['x'.repeat(42), 'x'.repeat(42)],
    ['x'.repeat(43), `${'x'.repeat(39)}…`],
    ['', 'not a url'],
  ])('names a tile %s', (title, shown) => {
    expect(bookmarkSectionHtml([{ title, url: 'not a url' }])).toContain(
      `<span class="title">${shown}</span>`,
    )
  })

  // The emoji takes two UTF-16 units, at positions 39 and 40, so a cut after 39 would split it; it
  // is dropped whole instead. A lone half at the end would make encodeURIComponent throw.
  it.each([
    ['that is cut within a character', `${'x'.repeat(38)}😀 and more`, `${'x'.repeat(38)}…`],
    ['that ends in half a character', 'News \uD83D', 'News \uFFFD'],
  ])('opens with a bookmark %s', (_what, title, shown) => {
    const bookmarks = [{ title, url: 'https://a.example/' }]
    const url = buildNewTabUrl({ theme: 'dark', bookmarks, logoDataUrl: '' })
    expect(decodeURIComponent(url)).toContain(`<span class="title">${shown}</span>`)
  })

  it('is known by its address, as any blank or HTML data page', () => {
    expect(['', undefined, 'about:blank', 'data:text/html,x', NEW_TAB_URL].map(isNewTabUrl)).not.toContain(
      false,
    )
    expect(isNewTabUrl('https://example.com/')).toBe(false)
  })
})
