/** Turns a piece of markdown into elements, each piece once. */
import type { ReactElement } from 'react'
import Markdown, { defaultUrlTransform } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkDirective from 'remark-directive'
import remarkGfm from 'remark-gfm'
import { type Processor, unified } from 'unified'
import { markupUrlTransform } from '@/core/markup/links'
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { closeOpenMarkdown } from './close-open-markdown'
import { nestContainers, remarkMessageDirectives } from './directives'
import { remarkFootnotes, withDefinitions } from './footnotes'
import { elements } from './markdown-elements'
import { normalizeMarkdownTables } from './normalize-tables'

/** The syntax, put together once for all pieces. */
const syntax = unified().use(remarkGfm).use(remarkDirective).use(remarkCjkFriendly).freeze().data()

function remarkSyntax(this: Processor) {
  Object.assign(this.data(), syntax)
}

const { pre: Pre, code: Code } = elements

const extensions = [remarkSyntax, remarkMessageDirectives, remarkFootnotes]

/**
 * The marks that the extensions read: of tables, struck words, addresses, directives, tasks and footnotes; and the
 * scripts without blanks between words, in which emphasis ends elsewhere. Most pieces hold none, and are parsed in half
 * the time without them.
 */
const EXTENSION_MARKS = /[|~@:]|www\.|\[[ x^]|[\u3000-\u9FFF\uAC00-\uD7FF\uFF00-\uFFEF]/i

/** An inline picture is no address to go to. */
const urlTransform = (url: string, attribute: string): string =>
  attribute === 'href' && url.startsWith('data:') ? '' : markupUrlTransform(url, defaultUrlTransform)

const LONGEST_PARSED = 60_000
const MOST_MARKS = 2000
/** For each of these the parser looks through much of the text. */
const COSTLY_MARKS: [RegExp, most: number][] = [
  [/\[|[*_~]+|:\w/g, MOST_MARKS],
  [/\]/g, MOST_MARKS],
  [/<[!?]/g, 100],
  [/^[ \t]*:::/gm, 100],
]
const DEEP = /^(?:[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])[ \t])){20}/m

/** Nobody writes such a text by hand: parsing it would hold up the page. It stands as it was typed. */
const isTangled = (text: string): boolean => {
  if (/^\s*(?:```|~~~)/.test(text)) return false
  if (text.length > LONGEST_PARSED || DEEP.test(text)) return true
  return (
    text.length > MOST_MARKS && COSTLY_MARKS.some(([marks, most]) => (text.match(marks)?.length ?? 0) > most)
  )
}

function renderMarkdown(text: string): ReactElement {
  if (isTangled(text)) return <p className="whitespace-pre-wrap">{text.trim()}</p>
  return Markdown({
    children: nestContainers(normalizeMarkdownTables(text)),
    components: elements,
    remarkPlugins: EXTENSION_MARKS.test(text) ? extensions : null,
    urlTransform,
  })
}

const OPEN_CODE = /^ {0,3}(`{3,}|~{3,})[ \t]*([\w-]*)[^\n]*\n([^]*)\n\1$/

/** Words with strong ones and code among them, in a paragraph or an item: most of what streams in. */
const PLAIN =
  /^(?:([-*+]|\d{1,9}[.)]) )?(\p{L}(?:[\p{L}\p{N} ,.;?()%'"-]|`[^`\s]+`(?!`)|\*\*\p{L}[\p{L}\p{N} ]*(?<! )\*\*(?![\p{L}\p{N}*]))*)$/u

/** The very elements that the parser would make of plain words, in a tenth of its time; null for all others. */
function drawPlain(text: string): ReactElement | null {
  const [, mark, words] = (!EXTENSION_MARKS.test(text) && PLAIN.exec(text.trimEnd())) || []
  if (words === undefined) return null
  const seen = { code: 0, strong: 0 }
  const drawn = words.split(/(`[^`]+`|\*\*[^*]+\*\*)/).map((part) => {
    if (part[0] === '`') return <Code key={`code-${seen.code++}`}>{part.slice(1, -1)}</Code>
    return part[0] === '*' ? <strong key={`strong-${seen.strong++}`}>{part.slice(2, -2)}</strong> : part
  })
  const List = mark && /\d/.test(mark) ? 'ol' : 'ul'
  const item = mark && (
    <List key={`${List}-0`}>
      <li key="li-0">{drawn}</li>
    </List>
  )
  return <>{item || <p key="p-0">{drawn}</p>}</>
}

/** The end of a text that is being written. Code is drawn as it comes in, without being parsed for each line. */
export function renderGrowingMarkdown(text: string, definitions: string): ReactElement {
  const closed = closeOpenMarkdown(text)
  const [, , language, code] = (closed !== text && OPEN_CODE.exec(closed)) || []
  if (code === undefined) return drawPlain(closed) ?? renderMarkdown(withDefinitions(closed, definitions))
  // The very elements that the parsed text has, so that the block stays in place when it is complete.
  return (
    <>
      <Pre key="pre-0">
        <Code key="code-0" className={`language-${language || 'text'}`} growing>
          {code}
        </Code>
      </Pre>
    </>
  )
}

/** What was drawn once needs no parsing again: when an answer is complete, and as rows scroll by. */
const rendered = new ByteBoundedLruCache<string, { element: ReactElement; size: number }>({
  maxEntries: 5000,
  maxBytes: 2_000_000,
  sizeOf: ({ size }) => size,
})

export function renderMarkdownOnce(text: string, definitions: string): ReactElement {
  const whole = withDefinitions(text, definitions)
  const known = rendered.get(whole)
  if (known) return known.element
  const element = renderMarkdown(whole)
  rendered.set(whole, { element, size: whole.length })
  return element
}
