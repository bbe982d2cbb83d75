/** The host's end of the menus and questions that a window's page draws. */
import type { MenuItem, MenuRole } from '../runtime'
import {
  CHOSEN_FILES,
  type DrawnItem,
  type DrawnPicker,
  type DrawnQuestion,
  type DrawnSuggestions,
  type PickerEvent,
} from './drawn-overlays'
import type { PageIpc } from './page-ipc'
import type { ChromiumWindow } from './window'

export interface Question extends Partial<DrawnQuestion> {
  buttons: string[]
}

export interface Answer {
  button: number
  /** What stands in the fields. */
  texts: string[]
}

/** What stands in a window until it is answered, or answered elsewhere. */
export interface Drawn<Given> {
  answered: Promise<Given>
  withdraw: () => void
}

interface Open {
  window: ChromiumWindow
  /** With nothing to tell when the window has gone. */
  close: (...values: unknown[]) => void
}

export class Overlays {
  /**
   * Menus, questions and file choices that still wait for their answer, by id.
   */
  readonly #open = new Map<number, Open>()
  /** By what the newest picker tells. */
  #picker: { id: number; tell: (event: PickerEvent, value: string) => void } | null = null
  #suggestions: { id: number; take: (index: number) => void } | null = null
  /**
   * Shared by everything drawn, so no two overlays have the same id, whatever their kind.
   */
  #lastId = 0

  constructor(ipc: PageIpc) {
    ipc.on('overlay:suggested', (_, id, index) => {
      // Only the newest suggestions are heard; a late message about earlier ones has another id
      // and is dropped.
      if (id === this.#suggestions?.id) this.#suggestions?.take(Number(index))
    })
    ipc.on('overlay:closed', (_, id, ...values) => this.#close(Number(id), ...values))
    ipc.on('overlay:picked', (_, id, event, value) => {
      if (id === this.#picker?.id) this.#picker?.tell(event as PickerEvent, String(value))
    })
    // What a window drew has gone with its document.
    ipc.on('window:opened', ({ page }) => this.#forget((window) => window.page === page))
  }

  /** Answers the chosen item, or none. */
  openMenu(template: MenuItem[], window: ChromiumWindow, x?: number, y?: number): Drawn<MenuItem | null> {
    // The index counts the template's entries, separators included, since each is drawn in its
    // place. A close without a number answers null.
    return this.#draw(window, 'overlay:menu', [template.map(drawnItem), x, y], (index) =>
      typeof index === 'number' ? (template[index] ?? null) : null,
    )
  }

  ask(question: Question, window: ChromiumWindow): Drawn<Answer> {
    // Without a choice of its own the last button cancels: of three buttons that is number 2.
    const cancelButton = question.cancelButton ?? question.buttons.length - 1
    // `cancelButton` stands after the spread, or an explicit undefined in the question would
    // overwrite the one worked out above.
    const drawn: DrawnQuestion = {
      title: '',
      message: '',
      detail: '',
      defaultButton: 0,
      fields: [],
      ...question,
      cancelButton,
    }
    // When the window goes, nothing is told: the button is then the cancel button and `texts` is
    // empty.
    return this.#draw(window, 'overlay:question', [drawn], (button = cancelButton, ...texts) => ({
      button: Number(button),
      texts: texts.map(String),
    }))
  }

  #draw<Given>(
    window: ChromiumWindow,
    name: string,
    values: unknown[],
    read: (...told: unknown[]) => Given,
  ): Drawn<Given> {
    let id = 0
    // The promise runs its function at once, so `id` is set before `withdraw` can be called.
    const answered = new Promise<Given>((resolve) => {
      id = this.#add(window, (...told) => resolve(read(...told)))
      window.page.send(name, id, ...values)
    })
    // This only asks the page to take the overlay away. `answered` settles when the page reports
    // the closing or its document goes.
    return { answered, withdraw: () => window.page.send('overlay:withdraw', id) }
  }

  /** Answers how to close it. */
  openPicker(
    picker: DrawnPicker,
    { page }: ChromiumWindow,
    tell: (event: PickerEvent, value: string) => void,
  ): () => void {
    const id = ++this.#lastId
    // Takes the place of the picker before it, whose events then no longer match and go unheard.
    this.#picker = { id, tell }
    page.send('overlay:picker', id, picker)
    return () => page.send('overlay:withdraw', id)
  }

  /** In place of those that were shown before. */
  suggest(given: DrawnSuggestions, { page }: ChromiumWindow, take: (index: number) => void): void {
    this.#suggestions = { id: ++this.#lastId, take }
    page.send('overlay:suggestions', this.#lastId, given)
  }

  /** The paths of the files that the user chooses; empty when they turn away. */
  async chooseFiles(window: ChromiumWindow, isMultiple: boolean): Promise<string[]> {
    const count = await new Promise<unknown>((resolve) => {
      // The entry is added before the message goes out, as the arguments are evaluated first.
      window.page.send('overlay:files', this.#add(window, resolve), isMultiple)
    })
    // The page tells only how many files were chosen; their paths are asked for afterwards. A
    // window that has gone gives no count, which is taken as 0.
    return window.page.filePaths(CHOSEN_FILES, Number(count ?? 0))
  }

  #add(window: ChromiumWindow, close: Open['close']): number {
    const id = ++this.#lastId
    const remove = window.page.on('destroyed', () => this.#close(id))
    this.#open.set(id, {
      window,
      close(...values) {
        remove()
        // This calls the `close` that was passed in, not the method around it: a method written
        // this way doesn't bring its own name into scope.
        close(...values)
      },
    })
    return id
  }

  #close(id: number, ...values: unknown[]) {
    const open = this.#open.get(id)
    // Removed before it is closed, so an overlay is answered once. An unknown id, or one closed
    // already, does nothing.
    this.#open.delete(id)
    open?.close(...values)
  }

  #forget(isGone: (window: ChromiumWindow) => boolean) {
    // A Map allows entries to be deleted while it is being walked through.
    for (const [id, { window }] of this.#open) if (isGone(window)) this.#close(id)
  }
}

/**
 * An item's own label goes before the one for its role, and with neither it is empty. Only an
 * explicit false disables an item.
 */
const drawnItem = ({ label, role, type, enabled, checked }: MenuItem): DrawnItem => ({
  label: label ?? (role && roleLabels[role]) ?? '',
  isSeparator: type === 'separator',
  isEnabled: enabled !== false,
  isChecked: checked === true,
})

const roleLabels: Partial<Record<MenuRole, string>> = {
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'Select All',
}
