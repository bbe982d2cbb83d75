/** Turns a piece of markdown into elements, each piece once. */
import type { ReactElement } from 'react'
import Markdown, { defaultUrlTransform } from 'react-markdown'
import remarkDirective from 'remark-directive'
import remarkGfm from 'remark-gfm'
import { type Processor, unified } from 'unified'
import { markupUrlTransform } from '@/core/markup/links'
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { remarkMessageDirectives } from './directives'
import { remarkFootnotes } from './footnotes'
import { blockElements, inlineElements } from './markdown-elements'
import { normalizeMarkdownTables } from './normalize-tables'

/** The syntax, put together once for all pieces. */
const syntax = unified().use(remarkGfm).use(remarkDirective).freeze().data()

function remarkSyntax(this: Processor) {
  Object.assign(this.data(), syntax)
}

const remarkPlugins = [remarkSyntax, remarkMessageDirectives, remarkFootnotes]

/** An inline picture is no address to go to. */
const urlTransform = (url: string, attribute: string): string =>
  attribute === 'href' && url.startsWith('data:') ? '' : markupUrlTransform(url, defaultUrlTransform)

const LONGEST_PARSED = 30_000
const MOST_MARKS = 2000
const DEEP = /^(?:[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])[ \t])){20}/m

/** Nobody writes such a text by hand: parsing it would hold up the page. It stands as it was typed. */
const isTangled = (text: string): boolean => {
  if (/^\s*(?:```|~~~)/.test(text)) return false
  if (text.length > LONGEST_PARSED || DEEP.test(text)) return true
  return (
    text.length > MOST_MARKS &&
    ((text.match(/[[*_~]+|:\w/g)?.length ?? 0) > MOST_MARKS || (text.match(/^\s*:::/gm)?.length ?? 0) > 100)
  )
}

export function renderMarkdown(text: string, inline: boolean): ReactElement {
  if (isTangled(text)) return <p className="whitespace-pre-wrap">{text.trim()}</p>
  return Markdown({
    children: normalizeMarkdownTables(text),
    components: inline ? inlineElements : blockElements,
    remarkPlugins,
    urlTransform,
  })
}

/** What was drawn once needs no parsing again: when an answer is complete, and as rows scroll by. */
const rendered = new ByteBoundedLruCache<string, { element: ReactElement; size: number }>({
  maxEntries: 5000,
  maxBytes: 2_000_000,
  sizeOf: ({ size }) => size,
})

export function renderMarkdownOnce(text: string, inline: boolean): ReactElement {
  const key = `${inline ? 'inline' : 'block'}:${text}`
  const known = rendered.get(key)
  if (known) return known.element
  const element = renderMarkdown(text, inline)
  rendered.set(key, { element, size: text.length })
  return element
}
