/** What somebody has selected of a conversation, for other programs: markdown, and the same as a document. */

interface CopiedText {
  text: string
  html: string
}

/**
 * Serves to count blocks in copiedPart: two with words in them are enough to switch from plain
 * text to markdown.
 */
const BLOCKS = 'p, li, h1, h2, h3, h4, h5, h6, pre, td, th'
/** Of no use outside the application. */
const FURNITURE = 'svg, [aria-hidden], .code-frame > :first-child'
const KEPT_ATTRIBUTES = new Set(['href', 'alt', 'start'])

/**
 * The keys are in capitals because tagName is so for HTML elements. Tags that are missing here
 * give their words without a mark.
 */
const MARKS: Readonly<Record<string, string>> = {
  STRONG: '**',
  B: '**',
  EM: '_',
  I: '_',
  DEL: '~~',
  CODE: '`',
}

/**
 * Later lines move in by the length of the marker: "2. " before "One\n- a" gives "2. One\n   - a".
 * The lookahead skips empty lines, which would otherwise end in stray spaces.
 */
const indented = (text: string, first: string): string =>
  first + text.replace(/\n(?=.)/g, `\n${' '.repeat(first.length)}`)

const fenced = (code: string, language: string): string =>
  `\`\`\`${language === 'text' ? '' : language}\n${code.replace(/\n$/, '')}\n\`\`\``

const cellsOf = (row: Element): string =>
  `| ${[...row.children]
    .map((cell) =>
      wordsOf(cell)
        .trim()
        .replaceAll('|', String.raw`\|`),
    )
    .join(' | ')} |`

/**
 * The first row serves as the head, whether or not it stands in a thead, since a markdown table
 * needs one. Its cell count sets the width of the dividing line.
 */
function tableOf(table: Element): string {
  const [head, ...rows] = [...table.querySelectorAll('tr')]
  if (!head) return ''
  return [cellsOf(head), `|${' --- |'.repeat(head.children.length)}`, ...rows.map(cellsOf)].join('\n')
}

/** The text of a line, with its marks. */
function wordsOf(node: Node): string {
  if (!(node instanceof Element)) return node.textContent ?? ''
  const words = [...node.childNodes].map(wordsOf).join('')
  if (node.matches('br')) return '\n'
  if (node.matches('input')) return node.hasAttribute('checked') ? '[x]' : '[ ]'
  if (node.matches('img')) return node.getAttribute('alt') ?? ''
  // Other addresses, such as relative ones, mean nothing in another program, so those links fall
  // through and leave just their words. A link whose words equal its address is given bare.
  if (node.matches('a') && /^(?:https?|mailto):/.test(node.getAttribute('href') ?? '')) {
    const href = node.getAttribute('href')!
    return words === href ? href : `[${words}](${href})`
  }
  // Marks around nothing or around mere spaces would show up as stray signs such as "****".
  const mark = words.trim() === '' ? '' : (MARKS[node.tagName] ?? '')
  return mark + words + mark
}

/**
 * Numbers are counted from the list's start attribute: with start 2, the second item gets 3. The
 * single line break as gap keeps a nested list directly below its item's words.
 */
function listOf(list: Element): string {
  const first = Number(list.getAttribute('start') ?? 1)
  const items = [...list.children].map((item, place) =>
    indented(blocksOf(item, '\n'), list.matches('ol') ? `${first + place}. ` : '- '),
  )
  return items.join('\n')
}

/**
 * Null tells blocksOf that the element belongs to the running line. An empty string differs: it is
 * a block, which ends that line but adds nothing.
 */
function blockOf(element: Element): string | null {
  const tag = element.tagName
  if (element.matches('.code-frame')) {
    const drawn = element.getAttribute('data-source')
    return fenced(
      drawn ?? element.querySelector('pre')?.textContent ?? '',
      element.getAttribute('data-language') ?? '',
    )
  }
  if (/^H[1-6]$/.test(tag)) return `${'#'.repeat(Number(tag[1]))} ${wordsOf(element)}`
  if (tag === 'UL' || tag === 'OL') return listOf(element)
  // The sign goes before empty lines too, so that paragraphs stay in one quote; then the space
  // left at the end of such lines is cut. "One\n\nTwo" becomes "> One\n>\n> Two".
  if (tag === 'BLOCKQUOTE') return blocksOf(element).replace(/^/gm, '> ').replace(/ $/gm, '')
  if (tag === 'TABLE') return tableOf(element)
  if (tag === 'HR') return '---'
  if (tag === 'P') return wordsOf(element)
  return tag === 'DIV' ? blocksOf(element) : null
}

/** The blocks below one another; words between them make lines of their own. */
function blocksOf(parent: ParentNode & Node, gap = '\n\n'): string {
  const blocks: string[] = []
  let words = ''
  const endLine = () => {
    if (words.trim()) blocks.push(words.trim())
    words = ''
  }
  for (const child of parent.childNodes) {
    const block = child instanceof Element ? blockOf(child) : null
    if (block === null) words += wordsOf(child)
    else {
      // Words collected so far stand before this block, so they must be pushed first to keep the
      // order.
      endLine()
      if (block.trim()) blocks.push(block)
    }
  }
  endLine()
  return blocks.join(gap)
}

function documentOf(part: DocumentFragment): string {
  const page = document.createElement('div')
  // Appending a fragment moves its nodes out of it; the clone leaves the caller's part intact.
  page.append(part.cloneNode(true))
  // This must come before the attributes are stripped, as the selector relies on class and
  // aria-hidden.
  for (const element of page.querySelectorAll(FURNITURE)) element.remove()
  for (const element of page.querySelectorAll('*'))
    for (const name of element.getAttributeNames())
      if (!KEPT_ATTRIBUTES.has(name)) element.removeAttribute(name)
  return page.innerHTML
}

/** A few words of one line are copied as they read; of more than that the structure counts, too. */
export function copiedPart(part: DocumentFragment): CopiedText {
  const blocks = [...part.querySelectorAll(BLOCKS)].filter(({ textContent }) => textContent?.trim())
  // A code frame counts as structure even when alone, so that it gets its fence.
  const isOneLine = blocks.length < 2 && !part.querySelector('.code-frame')
  return { text: isOneLine ? (part.textContent ?? '').trim() : blocksOf(part), html: documentOf(part) }
}

/**
 * Begins with the whole element and narrows it at each side where the selection's border lies
 * further in. The two must intersect, which copiedText checks beforehand; otherwise a border would
 * be set outside of the element.
 */
const within = (selected: Range, element: Element): Range => {
  const part = document.createRange()
  part.selectNodeContents(element)
  if (selected.compareBoundaryPoints(Range.START_TO_START, part) > 0)
    part.setStart(selected.startContainer, selected.startOffset)
  if (selected.compareBoundaryPoints(Range.END_TO_END, part) < 0)
    part.setEnd(selected.endContainer, selected.endOffset)
  return part
}

interface CopiedMessage {
  /** Who says it, and when. */
  heading: string
  /** As it was written. */
  written: () => string
}

/**
 * Headings are put into an HTML string, so signs such as < have to become entities; the browser
 * does this when text that was set is read back as innerHTML.
 */
const escaped = (text: string): string => {
  const holder = document.createElement('p')
  holder.textContent = text
  return holder.innerHTML
}

/**
 * The selected part of each message; null where the browser copies best: within code, among the cells of a table and
 * outside of what is said. A message that is selected as a whole gives the very text that was written.
 */
export function copiedText(
  list: Element,
  selected: Range,
  messageOf: (id: string) => CopiedMessage | undefined,
): CopiedText | null {
  const { commonAncestorContainer: common } = selected
  // A selection inside a single text node has that node as its ancestor, and text nodes have no
  // closest, so the search starts at the parent.
  if ((common instanceof Element ? common : common.parentElement)?.closest('pre, table')) return null
  const copied = [...list.querySelectorAll('[data-message-id]')].flatMap((row) => {
    const message = messageOf(row.getAttribute('data-message-id')!)
    const texts = [...row.querySelectorAll('.markdown')].filter((text) => selected.intersectsNode(text))
    const parts = texts.map((text) => within(selected, text))
    if (!message || !parts.some((part) => part.toString().trim())) return []
    const said = parts.map((part) => copiedPart(part.cloneContents()))
    // Words are compared, not borders: a selection from the first letter of a paragraph has
    // another starting point than the element around it, yet covers the same text.
    const isWhole = texts.every((text, place) => text.textContent === parts[place]!.toString())
    const text = isWhole ? message.written().trim() : said.map(({ text }) => text).join('\n\n')
    return { heading: message.heading, text, html: said.map(({ html }) => html).join('') }
  })
  // A heading is needed just to tell several messages apart. With none copied the result is null,
  // as in the cases left to the browser.
  if (copied.length < 2) return copied[0] ?? null
  return {
    text: copied.map(({ heading, text }) => `${heading}\n${text}`).join('\n\n'),
    html: copied.map(({ heading, html }) => `<p><b>${escaped(heading)}</b></p>${html}`).join(''),
  }
}
