/**
 * The editable field in which messages are written. The browser edits the text, so that input methods, spelling and
 * dictation work as everywhere; this keeps chips whole, remembers what can be undone and reports the markup.
 */
import { parseJsonList } from '@/core/json-record'
import {
  type ChipLookups,
  isChip,
  loadMarkupIntoEditor,
  markupNodes,
  OPEN_LINE,
  serializeEditor,
  serializeEditorNode,
  updateMentions,
  ZERO_WIDTH_SPACE,
} from './editor-markup'
import { EditorHistory } from './editor-history'
import { holdsWords, isComposerDrag } from './drops'
import { endsLine, isBlankText, isText, neighbour, restLines, wakeAllLines, wakeLines } from './field-lines'
import { selectedRangeIn } from './selected-range'

/**
 * The browser goes through the whole of a text for each key that is pressed in it, and lines can rest only where a text
 * ends with them: between mentions texts are shorter than a draft without any.
 */
const LONG_TEXT = 300

/** Of one text. The browser takes longer for each further one. */
const MOST_PIECES = 1000

const NO_BREAK_SPACE = '\u00a0'

/** On the clipboard and in drags: a list of texts and, in lists of their own, mentions. */
const PIECES_TYPE = 'application/x-orvel-message'

/** What the field needs of its composer. Read when it is needed, so it may differ from time to time. */
export interface FieldContext {
  lookups: ChipLookups
  /** After every change that was made in the field. */
  onEdit: (text: string) => void
  onPasteFiles: (transfer: DataTransfer) => void
}

/** Edits of one kind that follow one another are undone together; null joins none. */
type EditKind = string | null

const TYPING = 'insertText'

const kindOfInput = (inputType: string): EditKind => {
  if (inputType === TYPING || inputType === 'insertCompositionText') return TYPING
  return inputType.startsWith('deleteContent') ? inputType : null
}

type Piece = string | [markup: string]

const isPiece = (value: unknown): value is Piece =>
  typeof value === 'string' || (Array.isArray(value) && typeof value[0] === 'string')

const boundariesOf = (range: Range): [Node, number, Node, number] => [
  range.startContainer,
  range.startOffset,
  range.endContainer,
  range.endOffset,
]

/** Whether the text's last line holds nothing, and the caret needs a place there: at the end or before a chip. */
function isOpenLine(text: Text): boolean {
  if (!OPEN_LINE.test(text.data)) return false
  const [before, after] = [neighbour(text, 'previousSibling'), neighbour(text, 'nextSibling')]
  return (text.length > 1 || !before || endsLine(before)) && (!after || isChip(after))
}

/** Where a long text is best cut; 0 for one that is better left whole. */
function lineEndNearMiddle(text: string): number {
  const middle = text.length / 2
  // What holds a last line open stays with the line before it.
  const ends = [text.indexOf('\n', middle) + 1, text.lastIndexOf('\n', middle) + 1]
  return ends.find((end) => end >= LONG_TEXT / 2 && end < text.length - 1) ?? 0
}

export class ComposerField {
  readonly element: HTMLElement
  readonly #context: () => FieldContext
  readonly #history: EditorHistory
  readonly #listening = new AbortController()
  #text = ''
  /** Texts whose last line is held open by nothing but a zero-width space. */
  readonly #openLines = new WeakSet<Text>()
  #isComposing = false
  #dragged: Range | null = null
  /** Puts the caret where it was when the focus left. */
  #goOn = (): void => this.caretToEnd()

  constructor(element: HTMLElement, context: () => FieldContext) {
    this.element = element
    this.#context = context
    element.replaceChildren()
    this.#history = new EditorHistory(element)
    const listen = <Name extends keyof HTMLElementEventMap>(
      name: Name,
      listener: (event: HTMLElementEventMap[Name]) => void,
    ) => element.addEventListener(name, listener, { signal: this.#listening.signal })
    listen('keydown', (event) => {
      // Between blocks, the browser loses its way from line to line.
      if (/^(?:Arrow|Page)(?:Up|Down)$/.test(event.key)) wakeAllLines(element)
      if (!event.isComposing && !event.ctrlKey && !event.metaKey && !event.altKey) this.#passOpenLine(event)
    })
    listen('beforeinput', (event) => this.#beforeInput(event))
    listen('input', (event) => {
      if (this.#isComposing) this.#report()
      else this.#finish(kindOfInput(event.inputType), event.inputType.startsWith('delete'))
    })
    listen('compositionstart', () => {
      this.#isComposing = true
      wakeLines(element)
      this.#history.begin()
      this.#deleteSelected()
    })
    listen('compositionend', () => {
      this.#isComposing = false
      this.#finish(TYPING)
    })
    listen('copy', (event) => this.#copy(event))
    listen('cut', (event) => {
      if (this.#copy(event)) this.#edit(null, () => this.#deleteSelected())
    })
    listen('paste', (event) => this.#paste(event))
    listen('dragstart', (event) => {
      wakeLines(element)
      const range = selectedRangeIn(this.element)
      if (!range || range.collapsed || !event.dataTransfer) return
      this.#write(event.dataTransfer, range)
      this.#dragged = range.cloneRange()
    })
    listen('drop', (event) => this.#drop(event))
    listen('dragend', () => {
      this.#dragged = null
    })
    // The browser puts the caret at the beginning when a closed dialog, or whatever else, gives the focus back.
    listen('blur', () => {
      this.#goOn = this.rememberCaret()
    })
    listen('focus', () => {
      if (selectedRangeIn(element)?.startOffset === 0) this.#goOn()
    })
  }

  dispose(): void {
    this.#listening.abort()
  }

  /** The markup that the field reported last or was given last. */
  get text(): string {
    return this.#text
  }

  get isEmpty(): boolean {
    return isBlankText(this.#text) && !this.element.querySelector('[data-mention-type], [data-mention-id]')
  }

  /** Shows another text. What the field has itself reported is left alone, and the caret with it. */
  load(text: string): boolean {
    if (text === this.#text) return false
    const isContinued = this.#text !== '' && text.startsWith(this.#text)
    if (isContinued) this.#history.begin()
    const hadFocus = this.element.contains(document.getSelection()?.focusNode ?? null)
    this.#text = text
    loadMarkupIntoEditor(this.element, text, this.#context().lookups)
    this.#openLinesOfChips()
    this.#noteOpenLine()
    this.#splitLongTexts()
    if (hadFocus) this.caretToEnd()
    this.#goOn = () => this.caretToEnd()
    restLines(this.element)
    // A text that goes on can be taken back to where it was; another conversation's text never comes back here.
    if (isContinued) this.#history.record(null)
    else this.#history.reset()
    return true
  }

  /** Shows names and chips that newer lists know. */
  refresh(lookups: ChipLookups): void {
    wakeAllLines(this.element)
    const hasChanged = updateMentions(this.element, lookups)
    if (hasChanged) this.#openLinesOfChips()
    this.#history.amend()
    if (hasChanged) this.#report()
  }

  /** Goes on where the caret was last. */
  focus(): void {
    this.rememberCaret()()
  }

  /** Answers how to go on writing where the caret is now, after the focus was elsewhere. */
  rememberCaret(): () => void {
    const range = selectedRangeIn(this.element)?.cloneRange()
    return () => {
      this.element.focus()
      if (range) document.getSelection()?.setBaseAndExtent(...boundariesOf(range))
      else this.caretToEnd()
    }
  }

  caretToEnd(): void {
    const last = this.element.lastChild
    if (isText(last)) this.#caretTo(last, last.length)
    else this.#caretTo(this.element, this.element.childNodes.length)
  }

  #caretTo(node: Node, offset: number): void {
    document.getSelection()?.collapse(node, offset)
  }

  /** What is selected in the field, else its end. Chips are selected whole or not at all. */
  #selection(): Range {
    const range = selectedRangeIn(this.element)
    if (!range) {
      const end = document.createRange()
      end.selectNodeContents(this.element)
      end.collapse(false)
      return end
    }
    const chipAround = (node: Node) => {
      const chip = (node instanceof Element ? node : node.parentElement)?.closest('[data-mention-type]')
      return chip && this.element.contains(chip) ? chip : null
    }
    const [first, last] = [chipAround(range.startContainer), chipAround(range.endContainer)]
    if (first) range.setStartBefore(first)
    if (last) range.setEndAfter(last)
    return range
  }

  // Edits

  #edit(kind: EditKind, change: () => void): void {
    wakeLines(this.element)
    this.#history.begin()
    change()
    this.#finish(kind)
    this.#showCaret()
  }

  /** As the browser does after edits of its own. */
  #showCaret(): void {
    const range = selectedRangeIn(this.element)
    if (!range) return
    const { startContainer, startOffset } = range
    // Between two chips a range has no place.
    const chip = isText(startContainer) ? null : startContainer.childNodes[startOffset - 1]
    const caret = (chip instanceof Element ? chip : range).getBoundingClientRect()
    const view = this.element.getBoundingClientRect()
    this.element.scrollTop += Math.max(0, caret.bottom - view.bottom) - Math.max(0, view.top - caret.top)
  }

  #beforeInput(event: InputEvent): void {
    // What the spelling menu puts right is a word that need not be selected.
    if (event.inputType === 'insertReplacementText') wakeAllLines(this.element)
    else if (!event.isComposing) wakeLines(this.element)
    if (event.inputType === 'historyUndo' || event.inputType === 'historyRedo') {
      event.preventDefault()
      if (event.inputType === 'historyUndo') this.undo()
      else this.redo()
    } else if (event.inputType === 'insertParagraph' || event.inputType === 'insertLineBreak') {
      event.preventDefault()
      if (!this.#isComposing) this.insertLineBreak()
    } else if (event.inputType === TYPING && event.data?.includes('\n')) {
      // Several lines at once, as dictation writes them: the browser would put each into a block.
      event.preventDefault()
      this.insertText(event.data)
    } else if (this.#isComposing) return
    else if (event.inputType === TYPING && event.data === ' ' && this.#takeSpaceOfChip())
      event.preventDefault()
    else {
      this.#history.begin()
      if (!this.#deleteSelected() || !event.inputType.startsWith('delete')) return
      event.preventDefault()
      this.#finish(kindOfInput(event.inputType), true)
      this.#showCaret()
    }
  }

  /** The browser would take a time that grows with the square of the text. Answers whether anything was selected. */
  #deleteSelected(): boolean {
    const range = this.#selection()
    if (range.collapsed) return false
    range.deleteContents()
    return true
  }

  /** Whoever types a space behind a new chip means the one that has come with it. */
  #takeSpaceOfChip(): boolean {
    const range = selectedRangeIn(this.element)
    const node = range?.startContainer
    if (!range?.collapsed || range.startOffset !== 1 || !isText(node) || node.data[0] !== NO_BREAK_SPACE)
      return false
    if (!isChip(neighbour(node, 'previousSibling'))) return false
    this.#edit(TYPING, () => {
      node.replaceData(0, 1, ' ')
      this.#caretTo(node, 1)
    })
    return true
  }

  #finish(kind: EditKind, isDeletion = false): void {
    this.#closeLines()
    if (kind !== TYPING) this.#tidy()
    this.#openLinesOfChips(isDeletion)
    restLines(this.element)
    this.#history.record(kind)
    this.#report()
  }

  /** Edits leave torn and empty texts behind, and a last line break that shows no line. */
  #tidy(): void {
    const { element } = this
    this.#leaveEmptyText()
    element.normalize()
    this.#splitLongTexts()
    this.#noteOpenLine()
    const last = element.lastChild
    if (last?.nodeName !== 'BR') return
    const { focusNode, focusOffset } = document.getSelection() ?? {}
    const place = focusNode === element ? focusOffset! : -1
    const count = element.childNodes.length
    // With the caret behind it, it was written. Any other is the browser's, for a line that the caret may stand on.
    if (place !== count) last.remove()
    if (place === count || (place > 0 && place === count - 1)) {
      element.append(ZERO_WIDTH_SPACE)
      element.normalize()
      this.#noteOpenLine()
      const line = element.lastChild as Text
      this.#caretTo(line, line.length - 1)
    }
  }

  /** The caret would lose its place with a text that goes. */
  #leaveEmptyText(): void {
    const node = selectedRangeIn(this.element)?.collapsed && document.getSelection()!.focusNode
    if (!node || !isText(node) || node.data !== '') return
    const before = neighbour(node, 'previousSibling')
    if (isText(before)) this.#caretTo(before, before.length - Number(isOpenLine(before)))
  }

  /** At the ends of lines, where nobody can tell. The caret stays where it is. */
  #splitLongTexts(): void {
    for (let node = this.element.firstChild, next: ChildNode | null; node; node = next) {
      next = node.nextSibling
      if (isText(node)) this.#cut(node, Math.max(LONG_TEXT, node.length / MOST_PIECES))
    }
  }

  /** In halves: each cut copies the text, and a pasted log has megabytes. */
  #cut(text: Text, longest: number): void {
    const end = text.length > longest ? lineEndNearMiddle(text.data) : 0
    if (end === 0) return
    const rest = text.splitText(end)
    if (this.#openLines.delete(text)) this.#openLines.add(rest)
    this.#cut(text, longest)
    this.#cut(rest, longest)
  }

  #noteOpenLine(): void {
    const last = this.element.lastChild
    if (isText(last) && OPEN_LINE.test(last.data)) this.#openLines.add(last)
  }

  #report(): void {
    this.#text = serializeEditor(this.element)
    this.#context().onEdit(this.#text)
  }

  /** Once something stands on a line, the space that held it open goes: it would end up in addresses and names. */
  #closeLines(): void {
    for (const node of this.element.childNodes) {
      if (!isText(node) || !this.#openLines.has(node) || isOpenLine(node)) continue
      this.#openLines.delete(node)
      const place = node.data.lastIndexOf(ZERO_WIDTH_SPACE)
      if (place >= 0) node.deleteData(place, 1)
    }
  }

  /**
   * Browsers put no caret between a line break and a chip, and take the break away with the chip. When the last letter
   * before a chip was deleted, they have left the caret on the line above.
   */
  #openLinesOfChips(takeCaret = false): void {
    for (const chip of this.element.querySelectorAll(':scope > [data-mention-type]')) {
      const before = neighbour(chip, 'previousSibling')
      const line = isText(before) ? before : document.createTextNode('')
      if (endsLine(before)) {
        if (line !== before) chip.before(line)
        line.appendData(ZERO_WIDTH_SPACE)
        if (takeCaret) this.#caretTo(line, line.length - 1)
      }
      if (isOpenLine(line)) this.#openLines.add(line)
    }
  }

  /** The caret passes the space that holds a line open unnoticed, whatever the key then does. */
  #passOpenLine({ key, shiftKey: isExtending }: KeyboardEvent): void {
    const selection = document.getSelection()
    const node = selection?.focusNode
    if (!selection || !isText(node) || !this.#openLines.has(node) || !isChip(neighbour(node, 'nextSibling')))
      return
    const { anchorNode, anchorOffset, focusOffset } = selection
    if (key === 'Backspace' || key === 'Delete') {
      const [from, to] = key === 'Delete' ? [node.length - 1, node.length] : [node.length, node.length - 1]
      if (selection.isCollapsed && focusOffset === from) this.#caretTo(node, to)
    } else if ((key === 'ArrowLeft' || key === 'ArrowRight') && (selection.isCollapsed || isExtending)) {
      // The browser knows which way the line runs.
      selection.modify(isExtending ? 'extend' : 'move', key === 'ArrowLeft' ? 'left' : 'right', 'character')
      const hasPassed =
        selection.focusNode === node && Math.min(selection.focusOffset, focusOffset) === node.length - 1
      if (!hasPassed) selection.setBaseAndExtent(anchorNode!, anchorOffset, node, focusOffset)
    }
  }

  undo(): void {
    if (this.#history.undo()) this.#reportMove()
  }

  redo(): void {
    if (this.#history.redo()) this.#reportMove()
  }

  #reportMove(): void {
    this.#openLinesOfChips()
    this.#noteOpenLine()
    this.#report()
    this.#showCaret()
  }

  /** Puts the nodes in the place of what is selected, and the caret behind them. */
  #insert(nodes: Node[]): void {
    const range = this.#selection()
    const { startContainer } = range
    if (range.collapsed && isText(startContainer) && this.#openLines.has(startContainer)) {
      const place = startContainer.length - 1
      if (range.startOffset >= place) {
        range.setStart(startContainer, place)
        range.setEnd(startContainer, place + 1)
        this.#openLines.delete(startContainer)
      }
    }
    range.deleteContents()
    const last = nodes.at(-1)
    if (!last) return
    const fragment = document.createDocumentFragment()
    fragment.append(...nodes)
    range.insertNode(fragment)
    const isLast = last === this.element.lastChild || this.element.lastChild?.textContent === ''
    if (isText(last) && isLast && last.data.endsWith('\n')) {
      last.appendData(ZERO_WIDTH_SPACE)
      this.#openLines.add(last)
      this.#caretTo(last, last.length - 1)
    } else if (isText(last)) this.#caretTo(last, last.length)
    else this.#caretTo(this.element, [...this.element.childNodes].indexOf(last as ChildNode) + 1)
  }

  /** As if it had been typed. */
  insertText(text: string): void {
    if (text) this.#edit(null, () => this.#insert([document.createTextNode(text)]))
  }

  /** A chip and the space after it, at the caret or, when that is elsewhere, at the end. */
  insertChipAtCaret(chip: HTMLElement): void {
    this.#edit(null, () => {
      if (!selectedRangeIn(this.element)?.collapsed) this.caretToEnd()
      this.#insert([chip, document.createTextNode(NO_BREAK_SPACE)])
    })
    this.focus()
  }

  /** Puts a chip where its name was being typed. */
  replaceWithChip(node: Text, start: number, end: number, chip: Node[]): void {
    this.#edit(null, () => {
      const rest = node.data.slice(end)
      const after = document.createTextNode(/^[ \u00a0]/.test(rest) ? rest : NO_BREAK_SPACE + rest)
      const before = node.data.slice(0, start)
      node.replaceWith(...(before ? [before] : []), ...chip, after)
      this.#caretTo(after, 1)
    })
  }

  insertLineBreak(): void {
    this.#edit(null, () => {
      const range = this.#selection()
      range.deleteContents()
      const wasOpen = isText(range.startContainer) && this.#openLines.has(range.startContainer)
      const lineBreak = document.createElement('br')
      range.insertNode(lineBreak)
      // Splitting a text at its end leaves an empty one.
      while (isText(lineBreak.nextSibling) && lineBreak.nextSibling.data === '')
        lineBreak.nextSibling.remove()
      let next = lineBreak.nextSibling
      if (!isText(next)) {
        next = document.createTextNode(ZERO_WIDTH_SPACE)
        lineBreak.after(next)
        this.#openLines.add(next as Text)
      } else if (wasOpen) this.#openLines.add(next)
      this.#caretTo(next, 0)
    })
  }

  /**
   * Backspace behind a chip takes the chip as a whole, and the space that came with it. Answers whether there was
   * one to take.
   */
  deleteChipBeforeCaret(): boolean {
    wakeLines(this.element)
    const range = selectedRangeIn(this.element)
    if (!range?.collapsed) return false
    const { startContainer: node, startOffset: offset } = range
    const isInText = isText(node)
    let before = isInText ? node.previousSibling : (this.element.childNodes[offset - 1] ?? null)
    if (!isInText && node !== this.element) return false
    while (isText(before) && before.data === '') before = before.previousSibling
    const hasSpace = isInText && offset === 1 && node.data.startsWith(NO_BREAK_SPACE)
    if (isInText && offset > 0 && !hasSpace) return false
    if (isChip(before)) {
      this.#edit(null, () => {
        if (hasSpace) node.deleteData(0, 1)
        before.remove()
        if (isInText) this.#caretTo(node, 0)
      })
      return true
    }
    // A line that nothing has been written on goes with its break.
    if (
      isInText &&
      this.#openLines.has(node) &&
      node.data === ZERO_WIDTH_SPACE &&
      before?.nodeName === 'BR'
    ) {
      this.#edit(null, () => {
        const isLast = !neighbour(node, 'nextSibling')
        before.remove()
        node.remove()
        if (isLast) this.caretToEnd()
      })
      return true
    }
    return false
  }

  // Clipboard and drags

  #write(transfer: DataTransfer, range: Range): void {
    const nodes = [...range.cloneContents().childNodes]
    const text = nodes.map((node) => (node.nodeName === 'BR' ? '\n' : node.textContent)).join('')
    const pieces = nodes.map((node): Piece => {
      const markup = serializeEditorNode(node)
      return isChip(node) ? [markup] : markup
    })
    transfer.setData('text/plain', text.replaceAll(ZERO_WIDTH_SPACE, '').replaceAll(NO_BREAK_SPACE, ' '))
    transfer.setData(PIECES_TYPE, JSON.stringify(pieces))
  }

  #copy(event: ClipboardEvent): boolean {
    wakeLines(this.element)
    const range = selectedRangeIn(this.element) && this.#selection()
    if (!range || range.collapsed || !event.clipboardData) return false
    event.preventDefault()
    this.#write(event.clipboardData, range)
    return true
  }

  #paste(event: ClipboardEvent): void {
    const transfer = event.clipboardData
    if (!transfer) return
    event.preventDefault()
    if (transfer.files.length > 0 && !holdsWords(transfer)) this.#context().onPasteFiles(transfer)
    else this.#edit(null, () => this.#insert(this.#read(transfer)))
  }

  /** Formatting stays behind. */
  #read(transfer: DataTransfer): Node[] {
    const pieces = parseJsonList(transfer.getData(PIECES_TYPE)).filter(isPiece)
    if (pieces.length === 0) {
      const text = transfer.getData('text/plain').replaceAll(/\r\n?/g, '\n')
      return text ? [document.createTextNode(text)] : []
    }
    const { lookups } = this.#context()
    return pieces.flatMap((piece) =>
      typeof piece === 'string' ? [document.createTextNode(piece)] : markupNodes(piece[0], lookups),
    )
  }

  /** Text that is dragged. What else a composer takes is left to it. */
  #drop(event: DragEvent): void {
    const { dataTransfer: transfer, clientX, clientY } = event
    if (!transfer?.types.includes('text/plain') || isComposerDrag(transfer)) return
    event.preventDefault()
    event.stopPropagation()
    // Before the caret, which would bring the focus with it.
    this.element.focus()
    wakeAllLines(this.element)
    const place = document.caretPositionFromPoint(clientX, clientY)
    const dragged = this.#dragged
    if (!place || !this.element.contains(place.offsetNode)) return
    if (dragged?.isPointInRange(place.offsetNode, place.offset)) return
    this.#edit(null, () => {
      this.#caretTo(place.offsetNode, place.offset)
      this.#insert(this.#read(transfer))
      if (!event.ctrlKey && !event.altKey) dragged?.deleteContents()
    })
    this.focus()
  }
}
