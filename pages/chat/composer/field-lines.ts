/**
 * The lines of the editable field. A letter has the browser lay out the whole block in which it stands, so the lines of
 * a long text that nobody is writing on rest in blocks of their own. They lie in the field again like all others before
 * an edit can reach them: what edits the text needs to know of no blocks.
 */
import { isChip, ZERO_WIDTH_SPACE } from './editor-markup'

/** What so many letters stand on rests together. */
const LETTERS_OF_BLOCK = 500

export const isBlankText = (text: string): boolean => text.replaceAll(ZERO_WIDTH_SPACE, '').trim() === ''

export const isText = (node: Node | null | undefined): node is Text => node?.nodeType === Node.TEXT_NODE

const isBlock = (node: Node | null | undefined): boolean => node?.nodeName === 'SECTION'

/** The next node in a direction that shows something: edits leave empty texts behind. */
export function neighbour(node: Node, side: 'previousSibling' | 'nextSibling'): Node | null {
  let other = node[side]
  while (isText(other) && other.data === '') other = other[side]
  return other
}

/** A block ends with the end of a line. */
export const endsLine = (node: Node | null): boolean =>
  node?.nodeName === 'BR' || isBlock(node) || (isText(node) && node.data.endsWith('\n'))

/** What the field or a copied part of it holds, in blocks or not. */
export const contentOf = (parent: ParentNode): ChildNode[] =>
  [...parent.childNodes].flatMap((node) => (isBlock(node) ? [...node.childNodes] : node))

const showsNothing = (node: Node): boolean =>
  node.nodeName === 'BR' || (isText(node) && isBlankText(node.data))

/** The field's children that an edit of what is selected could change: beyond empty lines, the next ones too. */
function withinReach(editor: HTMLElement): ChildNode[] {
  const selection = document.getSelection()
  if (!selection?.rangeCount) return []
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0)
  if (!editor.contains(startContainer) || !editor.contains(endContainer)) return []
  const children = [...editor.childNodes]
  const placeOf = (node: Node) => children.findIndex((child) => child.contains(node))
  const isBlankPart = (node: Node, start: number, end?: number) =>
    node === editor || (isText(node) && isBlankText(node.data.slice(start, end)))

  let first = startContainer === editor ? startOffset : placeOf(startContainer)
  let last = endContainer === editor ? endOffset - 1 : placeOf(endContainer)
  for (let goesOn = isBlankPart(startContainer, 0, startOffset); goesOn && first > 0;)
    goesOn = showsNothing(children[--first]!)
  for (let goesOn = isBlankPart(endContainer, endOffset); goesOn && last < children.length - 1;)
    goesOn = showsNothing(children[++last]!)
  return children.slice(first, last + 1)
}

/** The number, among all that the field holds, of what stands behind a place between two nodes. */
export function numberBehind(editor: HTMLElement, parent: Node, offset: number): number {
  const next = parent.childNodes[offset] ?? (parent === editor ? null : parent.nextSibling)
  const content = contentOf(editor)
  return next ? content.indexOf((isBlock(next) ? next.firstChild : next) as ChildNode) : content.length
}

/** Answers where the boundary is once blocks have gone. */
function holdBoundary(editor: HTMLElement, node: Node, offset: number): () => [Node, number] {
  if (node !== editor && !isBlock(node)) return () => [node, offset]
  const next = contentOf(editor)[numberBehind(editor, node, offset)]
  return () => {
    const parent = next?.parentNode ?? editor
    return [parent, next ? [...parent.childNodes].indexOf(next) : parent.childNodes.length]
  }
}

function dissolve(editor: HTMLElement, blocks: readonly ChildNode[]): void {
  if (blocks.length === 0) return
  const selection = document.getSelection()
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {}
  const isOwn = anchorNode && focusNode && editor.contains(anchorNode) && editor.contains(focusNode)
  const held = isOwn && [
    holdBoundary(editor, anchorNode, anchorOffset),
    holdBoundary(editor, focusNode, focusOffset),
  ]
  for (const block of blocks) block.replaceWith(...block.childNodes)
  if (held) selection!.setBaseAndExtent(...held[0]!(), ...held[1]!())
}

/** To be called before each edit of what is selected. */
export function wakeLines(editor: HTMLElement): void {
  for (;;) {
    const blocks = withinReach(editor).filter(isBlock)
    if (blocks.length === 0) return
    dissolve(editor, blocks)
  }
}

export const wakeAllLines = (editor: HTMLElement): void =>
  dissolve(editor, [...editor.childNodes].filter(isBlock))

/** After an edit. The last lines never rest. */
export function restLines(editor: HTMLElement): void {
  const awake = new Set(withinReach(editor))
  let lines: ChildNode[] = []
  let letters = 0
  for (let node = editor.firstChild, next: ChildNode | null; node; node = next) {
    next = node.nextSibling
    if (!isBlock(node)) {
      lines.push(node)
      letters += node.textContent!.length
      const follower = neighbour(node, 'nextSibling')
      if (letters < LETTERS_OF_BLOCK || !endsLine(node) || !follower || isChip(follower)) continue
      if (!lines.some((line) => awake.has(line))) {
        const block = document.createElement('section')
        node.after(block)
        block.append(...lines)
      }
    }
    lines = []
    letters = 0
  }
}
