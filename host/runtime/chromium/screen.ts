/*
 * Turns the colours that pages report into a theme event, and sends questions, menus and copied
 * text the other way, to a window that can draw or handle them. Each outgoing call picks its
 * window anew. Without one, a question gives null, a menu reports itself closed at once and copied
 * text goes nowhere. A menu's choice arrives later, through a promise.
 */
import { Emitter } from '../emitter'
import type { DesktopWindow, MenuItem, MessageBoxOptions, PopupMenuOptions } from '../runtime'
import { chooseItem } from './menu-items'
import type { Answer, Drawn, Overlays } from './overlays'
import type { PageIpc } from './page-ipc'
import type { ChromiumWindow } from './window'
import type { Windows } from './windows'

/** What the user sees and does outside the pages, as far as the pages of the windows can draw and tell it. */
export class Screen {
  #isDark = false
  readonly #theme = new Emitter<{ changed: () => void }>()

  constructor(
    ipc: PageIpc,
    private readonly windows: () => Windows,
    private readonly overlays: Overlays,
  ) {
    ipc.on('window:colors', (_, isDark) => {
      // Reports that repeat the known state stop here, so listeners hear only of changes.
      if (isDark === this.#isDark) return
      this.#isDark = isDark === true
      this.#theme.emit('changed')
    })
  }

  isDark(): boolean {
    return this.#isDark
  }

  onThemeChange(listener: () => void): void {
    this.#theme.on('changed', listener)
  }

  /** None when there is no window that could ask. */
  ask(options: MessageBoxOptions, owner?: DesktopWindow): Drawn<Answer> | null {
    const window = this.#window(owner)
    const { title, message, detail, buttons, defaultId, cancelId } = options
    return (
      window &&
      this.overlays.ask(
        { title, message, detail, buttons, defaultButton: defaultId, cancelButton: cancelId },
        window,
      )
    )
  }

  openMenu(template: MenuItem[], { window: owner, x, y, onClosed }: PopupMenuOptions): void {
    const window = this.#window(owner)
    if (!window) {
      onClosed?.()
      return
    }
    void this.overlays.openMenu(template, window, x, y).answered.then((item) => {
      // The choice is carried out before onClosed runs, and closing without a choice still reaches
      // onClosed.
      if (item) chooseItem(item, window)
      onClosed?.()
    })
  }

  copy(text: string): void {
    this.#window()?.page.send('view:copied', text)
  }

  #window(owner?: DesktopWindow): ChromiumWindow | null {
    const windows = this.windows()
    // An owner that is no longer in the list counts as none: the focused window takes its place,
    // then the first one.
    return windows.all().find((window) => window === owner) ?? windows.focused ?? windows.all()[0] ?? null
  }
}
