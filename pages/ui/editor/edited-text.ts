import type { editor } from 'monaco-editor/editor/editor.api'
import { type LineEndings, mixedLineEndings } from './line-endings'

type Model = Pick<
  editor.ITextModel,
  'getAlternativeVersionId' | 'getEOL' | 'getLinesContent' | 'getValue' | 'onDidChangeContent' | 'setValue'
>

/** Somebody else's text takes the reader nowhere. */
export const replaceInView = (view: editor.ICodeEditor) => (text: string) => {
  const state = view.saveViewState()
  view.getModel()?.setValue(text)
  view.restoreViewState(state)
}

const BYTE_ORDER_MARK = '\uFEFF'

/**
 * An editor's text and the page's, kept the same in both directions. What the page gets is exact to the byte: the
 * editor itself would drop a byte order mark, and end all lines alike.
 */
export class EditedText {
  /** As it is in the editor now, which the page may not have drawn yet. */
  text = ''
  private original = ''
  private originalVersion = 0
  private endings: LineEndings | undefined
  /** Told to the page, which gives them back in this order, some of them when more was typed already. */
  private echoes: string[] = []
  private isReplacing = false
  private readonly listener: { dispose: () => void }

  constructor(
    private readonly model: Model,
    content: string,
    onEdit: (text: string) => void,
  ) {
    this.begin(content)
    this.listener = model.onDidChangeContent(({ changes }) => {
      if (this.isReplacing) return
      // Undone to the beginning, it is the text of the beginning.
      if (model.getAlternativeVersionId() === this.originalVersion) this.begin(this.original)
      else {
        this.endings?.follow(changes, model.getEOL())
        this.text = this.read()
      }
      this.echoes.push(this.text)
      onEdit(this.text)
    })
  }

  /** The page's text: a new one replaces what the editor has. */
  show(content: string, replace = (text: string) => this.model.setValue(text)): void {
    const isShown = content === this.text
    const echo = this.echoes.indexOf(content)
    this.echoes = isShown ? [] : this.echoes.slice(echo + 1)
    if (isShown || echo >= 0) return
    this.echoes = []
    this.isReplacing = true
    replace(content)
    this.isReplacing = false
    this.begin(content)
  }

  stop(): void {
    this.listener.dispose()
  }

  private begin(content: string): void {
    this.text = content
    this.original = content
    this.originalVersion = this.model.getAlternativeVersionId()
    this.endings = mixedLineEndings(content)
  }

  private read(): string {
    if (!this.endings) return this.model.getValue(undefined, true)
    const mark = this.original.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
    return mark + this.endings.join(this.model.getLinesContent())
  }
}
