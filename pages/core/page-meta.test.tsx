// @vitest-environment happy-dom
import { cleanup, render } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it } from 'vitest'
import { joinOriginPath, PageMeta, type PageMetaProps, useDocumentTitle, withTitleSuffix } from './page-meta'

afterEach(cleanup)

/**
 * Renders the component and lists the head's elements in document order as pairs: the first filled
 * attribute of name, property, rel and type, then the content, the href or the text. The title
 * element is not among them. The address carries a query, so a canonical link that included more
 * than the pathname would show.
 */
const headOf = (props: PageMetaProps) => {
  // Whatever an earlier test left in the head would otherwise be listed too.
  document.head.replaceChildren()
  render(
    <MemoryRouter initialEntries={['/login?next=x']}>
      <PageMeta {...props} />
    </MemoryRouter>,
  )
  return [...document.head.querySelectorAll('meta, link, script')].map((element) => [
    ['name', 'property', 'rel', 'type'].map((name) => element.getAttribute(name)).find(Boolean),
    element.getAttribute('content') ?? element.getAttribute('href') ?? element.textContent,
  ])
}

it('tells the least about a page that is not for search engines', () => {
  expect(headOf({ title: withTitleSuffix('Log in'), noindex: true })).toEqual([
    ['robots', 'noindex,nofollow'],
    ['canonical', 'http://localhost:3001/login'],
    ['og:type', 'website'],
    ['og:title', 'Log in · Orvel'],
    ['og:url', 'http://localhost:3001/login'],
    ['twitter:card', 'summary_large_image'],
    ['twitter:title', 'Log in · Orvel'],
  ])
})

it('tells all that a page gives, with absolute addresses', () => {
  // An empty `canonicalPath` is not replaced by the current path, because `??` steps in only for
  // null and undefined. It is falsy as well, so both the canonical link and og:url drop out.
  const head = headOf({
    title: 'T',
    description: 'D',
    canonicalPath: '',
    ogImage: 'og.png',
    jsonLd: [{ name: '</script>' }],
  })
  // The JSON-LD text comes back whole although it holds a closing script tag: it enters the DOM as
  // text and is not parsed as HTML.
  expect(head).toEqual([
    ['description', 'D'],
    ['robots', 'index,follow'],
    ['og:type', 'website'],
    ['og:title', 'T'],
    ['og:description', 'D'],
    ['og:image', 'http://localhost:3001/og.png'],
    ['twitter:card', 'summary_large_image'],
    ['twitter:title', 'T'],
    ['twitter:description', 'D'],
    ['twitter:image', 'http://localhost:3001/og.png'],
    ['application/ld+json', '{"name":"</script>"}'],
  ])
  // One of the two slashes that meet is dropped; "og.png" above has none and gets one.
  expect(joinOriginPath('https://app.example/', '/og.png')).toBe('https://app.example/og.png')
})

it('gives the title back', () => {
  const Titled = ({ title }: { title: string }) => {
    useDocumentTitle(title)
    return null
  }
  document.title = 'Before'
  const page = render(<Titled title="First" />)
  // The new title first runs the old effect's cleanup, which restores "Before". The second effect
  // therefore remembers "Before" and not "First", and unmounting returns to it.
  page.rerender(<Titled title="Second" />)
  expect(document.title).toBe('Second')
  page.unmount()
  expect(document.title).toBe('Before')
})
