import type { GuestTools } from './guest-script'

/**
 * Finds text as a reader sees it: across inline elements, in open shadow trees and in frames of the same site, but
 * not across blocks. It runs in a guest page, taken as text: it names nothing outside itself but the page's globals.
 */
export function findInDocument(): Pick<GuestTools, 'find' | 'stopFinding'> {
  const MAX_MATCHES = 10_000
  const ALL = 'orvel-find'
  const CURRENT = 'orvel-find-current'
  let matches: Range[] = []
  let current = -1
  let searched = ''
  /** Those of the page and its frames that know how to paint what is found. */
  const painted = new Set<Document>()

  const isElement = (node: Node): node is Element => node.nodeType === Node.ELEMENT_NODE
  const documentOf = ({ startContainer }: Range) => startContainer.ownerDocument!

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
      // By their types: those of a frame are of its own classes.
      if (node.nodeType === Node.TEXT_NODE) {
        pieces.push({ node: node as Text, start: text.length })
        text += (node as Text).data
        return
      }
      if (isElement(node)) {
        if (/^(SCRIPT|STYLE|NOSCRIPT|TEMPLATE|HEAD)$/i.test(node.tagName)) return
        if (
          !node.checkVisibility({ visibilityProperty: true }) &&
          getComputedStyle(node).display !== 'contents'
        )
          return
        const isFrame = /^I?FRAME$/.test(node.tagName)
        const isApart = isFrame || breaksText(node)
        if (isApart) breakLine()
        const inside = isFrame ? (node as HTMLIFrameElement).contentDocument?.body : null
        if (inside) read(inside)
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
      const first = place(match.index)
      const range = first.node.ownerDocument.createRange()
      range.setStart(first.node, first.offset)
      const last = place(match.index + match[0].length - 1)
      range.setEnd(last.node, last.offset + 1)
      found.push(range)
      if (found.length === MAX_MATCHES) break
    }
    return found
  }

  function paint() {
    const chosen = matches[current]
    const found = new Set(matches.map(documentOf))
    for (const page of painted) if (!found.has(page)) clear(page)
    for (const page of found) {
      const view = page.defaultView
      if (!view) continue
      if (!painted.has(page)) {
        painted.add(page)
        const style = new view.CSSStyleSheet()
        style.replaceSync(
          `::highlight(${ALL}) { background: #ffe066; color: #111 } ::highlight(${CURRENT}) { background: #ff9632; color: #111 }`,
        )
        page.adoptedStyleSheets = [...page.adoptedStyleSheets, style]
      }
      const isHere = (range: Range) => documentOf(range) === page
      view.CSS.highlights.set(ALL, new view.Highlight(...matches.filter(isHere)))
      const highlight = new view.Highlight(...(chosen && isHere(chosen) ? [chosen] : []))
      highlight.priority = 1
      view.CSS.highlights.set(CURRENT, highlight)
    }
  }

  function clear({ defaultView: view }: Document) {
    view?.CSS.highlights.delete(ALL)
    view?.CSS.highlights.delete(CURRENT)
  }

  function reveal(range: Range | undefined) {
    const { top, bottom, left, right } = range?.getBoundingClientRect() ?? new DOMRect()
    const isOwn = range !== undefined && documentOf(range) === document
    const isSeen = isOwn && top >= 0 && left >= 0 && bottom <= innerHeight && right <= innerWidth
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
        const isSame = ({ startContainer, startOffset }: Range) =>
          startContainer === from.startContainer && startOffset === from.startOffset
        const at = matches.findIndex(isSame)
        // What has gone from the page leaves its turn to what came after it.
        if (at >= 0 || !forward) current = (at >= 0 ? at : current) + (forward ? 1 : -1)
        current = matches.length > 0 ? (current + matches.length) % matches.length : 0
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
      for (const page of painted) clear(page)
      getSelection()?.removeAllRanges()
    },
  }
}
