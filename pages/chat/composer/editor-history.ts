/**
 * Undo and redo for the editable field. The browser's own know nothing of chips, which are put in and taken out by
 * scripts, so the field keeps the states that it went through.
 */
import { contentOf, isText, numberBehind } from './field-lines'

/** A place in the field that outlives its nodes: a child's number, and the offset when that child is a text. */
interface Place {
  child: number
  offset?: number
}

interface Selected {
  anchor: Place
  focus: Place
}

interface State {
  /** Texts as strings. Chips never change, so each is kept as the element that it is. */
  nodes: (string | Node)[]
  /** What was selected before the edit that led here, and after it. */
  before: Selected | null
  after: Selected | null
}

const MOST_STATES = 200

function placeOf(editor: HTMLElement, node: Node, offset: number): Place {
  const content = contentOf(editor)
  const child = content.findIndex((child) => child.contains(node))
  if (child < 0) return { child: numberBehind(editor, node, offset) }
  return isText(content[child]) ? { child, offset } : { child: child + 1 }
}

function boundaryAt(editor: HTMLElement, { child, offset }: Place): [Node, number] {
  const node = editor.childNodes[child]
  return node?.nodeType === Node.TEXT_NODE && offset !== undefined
    ? [node, Math.min(offset, node.nodeValue!.length)]
    : [editor, Math.min(child, editor.childNodes.length)]
}

const isSame = (a: Selected | null, b: Selected | null): boolean => JSON.stringify(a) === JSON.stringify(b)

export class EditorHistory {
  readonly #editor: HTMLElement
  #states: State[] = []
  #current = 0
  /** What kind of edit led to the current state, while a further one of that kind may join it. */
  #openKind: string | null = null
  #before: Selected | null = null

  constructor(editor: HTMLElement) {
    this.#editor = editor
    this.reset()
  }

  #selected(): Selected | null {
    const selection = document.getSelection()
    const { anchorNode, focusNode } = selection ?? {}
    if (!anchorNode || !focusNode) return null
    if (!this.#editor.contains(anchorNode) || !this.#editor.contains(focusNode)) return null
    return {
      anchor: placeOf(this.#editor, anchorNode, selection!.anchorOffset),
      focus: placeOf(this.#editor, focusNode, selection!.focusOffset),
    }
  }

  #content(): State['nodes'] {
    return contentOf(this.#editor).map((node) => (isText(node) ? node.data : node))
  }

  /** Forgets everything: what the field shows now is the beginning. */
  reset(): void {
    this.#states = [{ nodes: this.#content(), before: null, after: this.#selected() }]
    this.#current = 0
    this.#openKind = null
  }

  /** To be called before each edit. */
  begin(): void {
    this.#before = this.#selected()
    // Whoever has moved the caret begins something new.
    if (!isSame(this.#before, this.#states[this.#current]!.after)) this.#openKind = null
  }

  /** To be called after each edit. Edits of one kind that follow one another are undone together. */
  record(kind: string | null): void {
    const state: State = { nodes: this.#content(), before: this.#before, after: this.#selected() }
    const { nodes } = this.#states[this.#current]!
    // An abandoned composition, for one, leaves everything as it was.
    if (nodes.length === state.nodes.length && nodes.every((node, index) => node === state.nodes[index]))
      return
    if (kind !== null && kind === this.#openKind) {
      state.before = this.#states[this.#current]!.before
      this.#states[this.#current] = state
    } else {
      this.#states.splice(this.#current + 1, Infinity, state)
      if (this.#states.length > MOST_STATES) this.#states.shift()
      this.#current = this.#states.length - 1
    }
    this.#openKind = kind
  }

  /** The current state looks another way now, without an edit. */
  amend(): void {
    const state = this.#states[this.#current]!
    this.#states[this.#current] = { ...state, nodes: this.#content() }
  }

  undo(): boolean {
    const left = this.#states[this.#current]!
    if (this.#current === 0) return false
    this.#current -= 1
    this.#show(this.#states[this.#current]!, left.before)
    return true
  }

  redo(): boolean {
    const next = this.#states[this.#current + 1]
    if (!next) return false
    this.#current += 1
    this.#show(next, next.after)
    return true
  }

  #show({ nodes }: State, selected: Selected | null): void {
    const editor = this.#editor
    editor.replaceChildren(
      ...nodes.map((node) => (typeof node === 'string' ? document.createTextNode(node) : node)),
    )
    this.#openKind = null
    if (!selected) return
    const [anchor, anchorOffset] = boundaryAt(editor, selected.anchor)
    const [focus, focusOffset] = boundaryAt(editor, selected.focus)
    document.getSelection()?.setBaseAndExtent(anchor, anchorOffset, focus, focusOffset)
  }
}
