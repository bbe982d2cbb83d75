/**
 * The editable field of a template. The browser edits the text; this keeps chips whole, knows where the caret was last
 * and reports the template after each change.
 */
import { EditorHistory } from '@/chat/composer/editor-history'
import { selectedRangeIn } from '@/chat/composer/selected-range'
import type { FlowGraph } from '@/core/flow-graph'
import { findSuggestionTrigger, type SuggestionTrigger } from '../variables/template-text'
import {
  createVariableChip,
  editorToTemplate,
  holdLastLine,
  renderTemplateIntoEditor,
  textNodes,
} from './template-content'

const NO_BREAK_SPACE = '\u00A0'

/** What the field needs of the component that shows it. Read when it is needed. */
interface TemplateEditorContext {
  isReadOnly: boolean
  isMultiline: boolean
  getGraph: () => FlowGraph
  onEdit: (template: string) => void
}

export class TemplateEditor {
  readonly element: HTMLElement
  readonly #context: () => TemplateEditorContext
  readonly #history: EditorHistory
  readonly #listening = new AbortController()
  /** What the field has shown or reported last. */
  #template = ''
  /** Moves with the text around it. */
  #caret: Range | null = null

  constructor(element: HTMLElement, context: () => TemplateEditorContext) {
    this.element = element
    this.#context = context
    this.#history = new EditorHistory(element)
    const listen = <Name extends keyof HTMLElementEventMap>(
      name: Name,
      listener: (event: HTMLElementEventMap[Name]) => void,
    ) => element.addEventListener(name, listener, { signal: this.#listening.signal })
    document.addEventListener('selectionchange', () => this.#stepOutOfChips(), {
      signal: this.#listening.signal,
    })
    listen('beforeinput', (event) => this.#beforeInput(event))
    listen('input', ({ inputType, isComposing }) => {
      const isDeletion = inputType.startsWith('deleteContent')
      // An input method loses its place when anything else changes meanwhile.
      if (isComposing) this.#report()
      else this.#finish(inputType === 'insertText' ? 'typing' : isDeletion ? inputType : null)
    })
    listen('compositionstart', () => this.#history.begin())
    listen('compositionend', () => this.#finish('typing'))
    // The browser puts the caret at the beginning when a closed dialog gives the focus back.
    listen('focus', () => {
      if (this.#caret && selectedRangeIn(element)?.startOffset === 0) this.focus()
    })
    listen('paste', (event) => this.#take(event, event.clipboardData))
    listen('drop', (event) => this.#take(event, event.dataTransfer))
    // Dropped elsewhere, a chip would be nothing but its words.
    listen('dragstart', (event) => event.preventDefault())
    listen('copy', (event) => this.#copy(event))
    listen('cut', (event) => {
      if (this.#copy(event) && !this.#context().isReadOnly)
        this.#edit(() => this.#selected().deleteContents())
    })
  }

  dispose(): void {
    this.#listening.abort()
  }

  /** Shows what comes from elsewhere. What the field itself reported is left alone, and the caret with it. */
  load(template: string): boolean {
    if (template === this.#template) return false
    const { getGraph, isMultiline } = this.#context()
    this.#template = template
    this.#caret = null
    renderTemplateIntoEditor(this.element, template, getGraph(), isMultiline)
    if (this.element === document.activeElement) this.focus()
    this.#history.reset()
    return true
  }

  // The caret

  /** A click below a chip leads browsers into it, where nothing that is typed would be kept. */
  #stepOutOfChips(): void {
    const range = selectedRangeIn(this.element)?.cloneRange()
    if (!range || document.activeElement !== this.element) return
    const [first, last] = [chipAround(range.startContainer), chipAround(range.endContainer)]
    if (!first && !last) return
    const isCaret = range.collapsed
    if (first) range.setStartBefore(first)
    const isAtStart = isCaret && range.toString() === ''
    if (last) range.setEndAfter(last)
    if (isCaret) range.collapse(isAtStart)
    this.#select(range)
  }

  saveCaret(): void {
    this.#stepOutOfChips()
    this.#caret = selectedRangeIn(this.element)?.cloneRange() ?? this.#caret
  }

  /** What was selected last, else the end of the text. */
  #selected(): Range {
    if (this.#caret && this.element.contains(this.#caret.startContainer)) return this.#caret
    const end = document.createRange()
    end.selectNodeContents(this.element)
    end.collapse(false)
    return end
  }

  /** Goes on where the caret was last. */
  focus(): void {
    const range = this.#selected()
    this.element.focus()
    this.#select(range)
  }

  #select({ startContainer, startOffset, endContainer, endOffset }: Range): void {
    document.getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
  }

  /** What is being looked for at the caret. */
  findTrigger(): SuggestionTrigger | undefined {
    const range = selectedRangeIn(this.element)
    return range?.collapsed ? triggerBefore(range) : undefined
  }

  // Edits

  #report(): void {
    this.#template = editorToTemplate(this.element).replace(/^\n/, '')
    this.#context().onEdit(this.#template)
  }

  #finish(kind: string | null): void {
    holdLastLine(this.element)
    this.#history.record(kind)
    this.saveCaret()
    this.#report()
  }

  #edit(change: () => void): void {
    this.#history.begin()
    change()
    this.#finish(null)
  }

  #beforeInput(event: InputEvent): void {
    const { inputType } = event
    if (inputType === 'historyUndo' || inputType === 'historyRedo') {
      event.preventDefault()
      this.travel(inputType === 'historyRedo')
    } else if (inputType === 'insertParagraph' || inputType === 'insertLineBreak') {
      event.preventDefault()
      if (this.#context().isMultiline) this.insertText('\n')
    } else if (!event.isComposing) this.#history.begin()
  }

  /** Takes back the last edit of this field, or makes it again. */
  travel(isForward: boolean): void {
    document.getSelection()?.removeAllRanges()
    const hasChanged = isForward ? this.#history.redo() : this.#history.undo()
    // A chip is changed while the focus is elsewhere, and leaves no caret to go back to.
    if (hasChanged) this.#caret = selectedRangeIn(this.element)?.cloneRange() ?? null
    this.focus()
    if (hasChanged) this.#report()
  }

  /** Puts the nodes in the place of what is selected, and the caret behind them. */
  #insert(nodes: Node[]): void {
    const range = this.#selected()
    range.deleteContents()
    const last = nodes.at(-1)
    if (!last) return
    const fragment = document.createDocumentFragment()
    fragment.append(...nodes)
    range.insertNode(fragment)
    if (last.nodeType === Node.TEXT_NODE) range.setStart(last, last.nodeValue!.length)
    else range.setStartAfter(last)
    range.collapse(true)
    holdLastLine(this.element)
    this.#caret = range
    this.focus()
  }

  insertText(text: string): void {
    this.saveCaret()
    this.#edit(() => this.#insert(textNodes(text, this.#context().isMultiline)))
  }

  /** Puts a value in the place of what was typed to find it. */
  insertVariable(path: string): void {
    this.focus()
    this.#edit(() => {
      const range = this.#selected()
      const trigger = triggerBefore(range)
      if (trigger) range.setStart(range.startContainer, trigger.start)
      this.#caret = range
      const chip = createVariableChip(path, this.#context().getGraph())
      this.#insert([chip, document.createTextNode(NO_BREAK_SPACE)])
    })
  }

  /** Whoever presses a chip selects it, and would write over it afterwards. */
  leaveChip(chip: HTMLElement): void {
    const behind = document.createRange()
    behind.setStartAfter(chip)
    behind.collapse(true)
    this.#caret = behind
  }

  /** Answers the chip that stands there now. */
  replaceChip(chip: HTMLElement, expression: string): HTMLElement {
    const next = createVariableChip(expression, this.#context().getGraph())
    this.#history.begin()
    chip.replaceWith(next)
    this.leaveChip(next)
    this.#history.record('chip')
    this.#report()
    return next
  }

  removeChip(chip: HTMLElement): void {
    this.leaveChip(chip)
    this.focus()
    this.#edit(() => chip.remove())
  }

  // Clipboard and drags: templates, as text

  #take(event: Event, transfer: DataTransfer | null): void {
    event.preventDefault()
    if (this.#context().isReadOnly) return
    if (event instanceof DragEvent) {
      this.element.focus()
      const place = document.caretPositionFromPoint(event.clientX, event.clientY)
      if (place && this.element.contains(place.offsetNode))
        document.getSelection()?.collapse(place.offsetNode, place.offset)
    }
    const text = transfer?.getData('text/plain')
    if (text) this.insertText(text)
  }

  #copy(event: ClipboardEvent): boolean {
    const range = selectedRangeIn(this.element)
    if (!range || range.collapsed || !event.clipboardData) return false
    event.preventDefault()
    this.saveCaret()
    event.clipboardData.setData('text/plain', editorToTemplate(range.cloneContents()))
    return true
  }
}

function triggerBefore({ startContainer: node, startOffset }: Range): SuggestionTrigger | undefined {
  return node.nodeType === Node.TEXT_NODE
    ? findSuggestionTrigger(node.nodeValue!.slice(0, startOffset))
    : undefined
}

function chipAround(node: Node): HTMLElement | undefined {
  const element = node instanceof Element ? node : node.parentElement
  return element?.closest<HTMLElement>('[data-expression]') ?? undefined
}

/** The chip that an event came from. */
export const chipOfEvent = ({ target }: Pick<Event, 'target'>): HTMLElement | undefined =>
  target instanceof Node ? chipAround(target) : undefined
