/** What a document holds of the text that was searched for. Its frames tell of themselves. */
interface Found {
  count: number
  /** For each frame in it, how many of the places come before the frame. */
  beforeFrames: number[]
  /** How many lie above what the user sees of the document. */
  above: number
  /** The place that was last shown: a half less than the next one where it has gone from the document since. */
  shown: number
}

/** What the host may call to search a document. */
export interface FindTools {
  search(text: string, matchCase: boolean): Found
  searchedFrame(index: number): Element | undefined
  showFound(index: number): void
  stopFinding(): void
}

/**
 * Finds text as a reader sees it: across inline elements and in open shadow trees, but not across blocks. It runs in
 * each document of a guest page, taken as text: it names nothing outside itself but the page's globals.
 */
export function findInDocument(): FindTools {
  const MAX_MATCHES = 10_000
  const ALL = 'orvel-find'
  const CURRENT = 'orvel-find-current'
  const colours = new CSSStyleSheet()
  colours.replaceSync(
    `::highlight(${ALL}) { background: #ffe066; color: #111 } ::highlight(${CURRENT}) { background: #ff9632; color: #111 }`,
  )
  let matches: Range[] = []
  let frames: { element: Element; start: number }[] = []
  let shown = -1

  const breaksText = (element: Element) =>
    /^(BR|HR|TD|TH|INPUT|TEXTAREA|SELECT|IMG|VIDEO|CANVAS|I?FRAME)$/.test(element.tagName) ||
    !/^(inline|contents|ruby)/.test(getComputedStyle(element).display)

  /** The document's text in one piece, with the places where each text node begins in it. */
  function readText() {
    const pieces: { node: Text; start: number }[] = []
    let text = ''
    frames = []
    const breakLine = () => {
      if (text && !text.endsWith('\n')) text += '\n'
    }
    function read(node: Node) {
      if (node instanceof Text) {
        pieces.push({ node, start: text.length })
        text += node.data
        return
      }
      if (!(node instanceof Element)) {
        for (const child of node.childNodes) read(child)
        return
      }
      if (/^(SCRIPT|STYLE|NOSCRIPT|TEMPLATE|HEAD)$/i.test(node.tagName)) return
      if (
        !node.checkVisibility({ visibilityProperty: true }) &&
        getComputedStyle(node).display !== 'contents'
      )
        return
      const isApart = breaksText(node)
      if (isApart) breakLine()
      if (/^I?FRAME$/.test(node.tagName) && node.clientWidth * node.clientHeight > 0)
        frames.push({ element: node, start: text.length })
      for (const child of (node.shadowRoot ?? node).childNodes) read(child)
      if (isApart) breakLine()
    }
    if (document.body) read(document.body)
    return { pieces, text }
  }

  function paint() {
    if (!document.adoptedStyleSheets.includes(colours)) document.adoptedStyleSheets.push(colours)
    CSS.highlights.set(ALL, new Highlight(...matches))
    const highlight = new Highlight(...matches.slice(shown, shown + 1))
    highlight.priority = 1
    CSS.highlights.set(CURRENT, highlight)
  }

  return {
    search(wanted, matchCase) {
      const from = matches[shown]
      const { pieces, text } = readText()
      // Any run of blanks reads as one.
      const source = wanted.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/\s+/g, '[^\\S\\n]+')
      const starts: number[] = []
      matches = []
      let piece = 0
      /** The text node that holds the character, and the character's place in it. */
      const place = (index: number) => {
        while ((pieces[piece + 1]?.start ?? Infinity) <= index) piece++
        const { node, start } = pieces[piece]!
        return [node, index - start] as const
      }
      for (const match of text.matchAll(new RegExp(source, matchCase ? 'gu' : 'giu'))) {
        const range = document.createRange()
        range.setStart(...place(match.index))
        const [node, last] = place(match.index + match[0].length - 1)
        range.setEnd(node, last + 1)
        matches.push(range)
        starts.push(match.index)
        if (matches.length === MAX_MATCHES) break
      }
      const at = matches.findIndex(
        ({ startContainer, startOffset }) =>
          startContainer === from?.startContainer && startOffset === from.startOffset,
      )
      const before = shown
      shown = -1
      if (matches.length > 0) paint()
      else clear()
      const below = matches.findIndex((range) => range.getBoundingClientRect().bottom > 0)
      return {
        count: matches.length,
        beforeFrames: frames.map(({ start }) => starts.filter((index) => index < start).length),
        above: below < 0 ? matches.length : below,
        shown: at >= 0 ? at : before - 0.5,
      }
    },
    searchedFrame: (index) => frames[index]?.element,
    showFound(index) {
      shown = index
      paint()
      const range = matches[index]
      if (!range) return
      const { top, bottom, left, right } = range.getBoundingClientRect()
      const isSeen = top >= 0 && left >= 0 && bottom <= innerHeight && right <= innerWidth
      // A frame does not know how much of itself is seen.
      if (!isSeen || window !== window.top)
        range.startContainer.parentElement?.scrollIntoView({ block: 'center', inline: 'nearest' })
    },
    stopFinding() {
      matches = []
      shown = -1
      clear()
      getSelection()?.removeAllRanges()
    },
  }

  function clear() {
    CSS.highlights.delete(ALL)
    CSS.highlights.delete(CURRENT)
  }
}
