import type { GuestTools } from './guest-script'

/**
 * Finds text as a reader sees it: across inline elements and in open shadow trees, but not across blocks. It
 * runs in a guest page, taken as text: it names nothing outside itself but the page's globals.
 */
export function findInDocument(): Pick<GuestTools, 'find' | 'stopFinding'> {
  const MAX_MATCHES = 10_000
  const ALL = 'orvel-find'
  const CURRENT = 'orvel-find-current'
  let matches: Range[] = []
  let current = -1
  let searched = ''
  let style: CSSStyleSheet | null = null

  const breaksText = (element: Element) =>
    /^(BR|HR|TD|TH|INPUT|TEXTAREA|SELECT|IMG|VIDEO|CANVAS)$/.test(element.tagName) ||
    !/^(inline|contents|ruby)/.test(getComputedStyle(element).display)

  /** The document's text in one piece, with the places where each text node begins in it. */
  function readText() {
    const pieces: { node: Text; start: number }[] = []
    let text = ''
    const breakLine = () => {
      if (text && !text.endsWith('\n')) text += '\n'
    }
    function read(node: Node) {
      if (node instanceof Text) {
        pieces.push({ node, start: text.length })
        text += node.data
        return
      }
      if (node instanceof Element) {
        if (/^(SCRIPT|STYLE|NOSCRIPT|TEMPLATE|HEAD)$/i.test(node.tagName)) return
        if (
          !node.checkVisibility({ visibilityProperty: true }) &&
          getComputedStyle(node).display !== 'contents'
        )
          return
        const isApart = breaksText(node)
        if (isApart) breakLine()
        for (const child of (node.shadowRoot ?? node).childNodes) read(child)
        if (isApart) breakLine()
        return
      }
      for (const child of node.childNodes) read(child)
    }
    if (document.body) read(document.body)
    return { pieces, text }
  }

  function search(wanted: string, matchCase: boolean) {
    const { pieces, text } = readText()
    // Any run of blanks reads as one.
    const source = wanted.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/\s+/g, '[^\\S\\n]+')
    const found: Range[] = []
    let piece = 0
    /** The text node that holds the character, and the character's place in it. */
    const place = (index: number) => {
      while ((pieces[piece + 1]?.start ?? Infinity) <= index) piece++
      const { node, start } = pieces[piece]!
      return { node, offset: index - start }
    }
    for (const match of text.matchAll(new RegExp(source, matchCase ? 'gu' : 'giu'))) {
      const range = document.createRange()
      const first = place(match.index)
      range.setStart(first.node, first.offset)
      const last = place(match.index + match[0].length - 1)
      range.setEnd(last.node, last.offset + 1)
      found.push(range)
      if (found.length === MAX_MATCHES) break
    }
    return found
  }

  function paint() {
    if (!style) {
      style = new CSSStyleSheet()
      style.replaceSync(
        `::highlight(${ALL}) { background: #ffe066; color: #111 } ::highlight(${CURRENT}) { background: #ff9632; color: #111 }`,
      )
      document.adoptedStyleSheets = [...document.adoptedStyleSheets, style]
    }
    const chosen = matches[current]
    CSS.highlights.set(ALL, new Highlight(...matches))
    const highlight = chosen ? new Highlight(chosen) : new Highlight()
    highlight.priority = 1
    CSS.highlights.set(CURRENT, highlight)
  }

  function reveal(range: Range | undefined) {
    const { top, bottom, left, right } = range?.getBoundingClientRect() ?? new DOMRect()
    const isSeen = top >= 0 && left >= 0 && bottom <= innerHeight && right <= innerWidth
    if (!isSeen) range?.startContainer.parentElement?.scrollIntoView({ block: 'center', inline: 'nearest' })
  }

  return {
    find(text, { forward, findNext, matchCase }) {
      const wanted = JSON.stringify([text, matchCase])
      const goesOn = findNext && wanted === searched
      const from = matches[current]
      searched = wanted
      // The page may have changed since.
      matches = search(text, matchCase)
      if (goesOn && from) {
        const isAfter = (range: Range) => range.compareBoundaryPoints(Range.START_TO_START, from) > 0
        const isBefore = (range: Range) => range.compareBoundaryPoints(Range.START_TO_START, from) < 0
        current = forward ? matches.findIndex(isAfter) : matches.findLastIndex(isBefore)
        if (current < 0) current = forward ? 0 : matches.length - 1
      } else {
        const isBelow = (range: Range) => range.getBoundingClientRect().bottom > 0
        current = Math.max(0, matches.findIndex(isBelow))
      }
      paint()
      reveal(matches[current])
      return [matches.length > 0 ? current + 1 : 0, matches.length]
    },
    stopFinding() {
      matches = []
      searched = ''
      CSS.highlights.delete(ALL)
      CSS.highlights.delete(CURRENT)
      getSelection()?.removeAllRanges()
    },
  }
}
