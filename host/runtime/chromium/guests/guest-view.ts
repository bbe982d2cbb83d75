/*
 * A guest page is drawn by the window's own page, so the classes here only pass state and input
 * between the two. Changes of a guest view's bounds, visibility or crash state end in the content
 * view's update, which sends the view's place to the window and turns the guest's casting on or
 * off. Input travels the other way: the content view finds the child by its page's id, and the
 * entry for that kind of input dispatches it. The children and each view's shownIn must agree,
 * which addChildView and removeChildView see to. Changes made while no window shows a view are
 * kept and sent when it is added.
 */
import type { ContentView, GuestView } from '../../guests'
import type { Rectangle } from '../../runtime'
import { CHOSEN_FILES } from '../drawn-overlays'
import type { ChromiumGuestPage } from './guest-page'
import type { ChromiumPage } from '../page'
import type { PictureFeed } from '../picture-server'
import type { Dropped, ViewInput, ViewPlace } from '../view-layer'

export class ChromiumGuestView implements GuestView {
  place: ViewPlace = null
  isVisible = true
  /** The window that shows it. */
  shownIn: ChromiumContentView | null = null
  /**
   * Sent along with each place, so a window that draws its views anew also learns of it. The next
   * navigation clears it.
   */
  hasCrashed = false

  constructor(
    readonly page: ChromiumGuestPage,
    readonly pictures: PictureFeed,
  ) {
    page.on('frame', (jpeg) => pictures.show(jpeg))
    // Only the first navigation after a crash is passed on; others would send an unchanged place
    // again.
    page.on('did-navigate', () => this.hasCrashed && this.#tellCrashed(false))
    page.on('destroyed', () => pictures.end())
    page.on('render-process-gone', () => this.#tellCrashed(true))
    page.on('cursor', (cursor) => this.shownIn?.tell('view:cursor', page.id, cursor))
    page.on('copied', (text) => this.shownIn?.tell('view:copied', text))
  }

  #tellCrashed(hasCrashed: boolean) {
    this.hasCrashed = hasCrashed
    this.shownIn?.update(this)
  }

  setBounds(bounds: Rectangle): void {
    this.place = bounds
    // Bounds without width or height are still kept and make the view unseen, but the page stays
    // in its last size. Bounds carry no scale, so the present one is used again.
    const { width, height } = bounds
    // Known before the window has drawn it, so that the page begins in its right size.
    if (width > 0 && height > 0) this.page.resize({ width, height, scale: this.page.picture.size.scale })
    this.shownIn?.update(this)
  }

  setVisible(visible: boolean): void {
    this.isVisible = visible
    this.shownIn?.update(this)
  }

  take<Kind extends keyof ViewInput>(kind: Kind, input: ViewInput[Kind]): void {
    takers[kind](this.page, input)
  }
}

/** How the user's input reaches the page. */
const takers: {
  [Kind in keyof ViewInput]: (page: ChromiumGuestPage, input: ViewInput[Kind]) => void
} = {
  pointer(page, { x, y, deltaX, deltaY, ...event }) {
    // Places and distances come in the window's measure and are divided by the page's zoom: at a
    // zoom of 2, x 300 is dispatched as 150.
    const zoom = page.getZoomFactor()
    page.input.dispatch('Input.dispatchMouseEvent', {
      ...event,
      x: x / zoom,
      y: y / zoom,
      deltaX: deltaX / zoom,
      deltaY: deltaY / zoom,
    })
  },
  key(page, { isDown, key, code, keyCode, text, modifiers, location, isRepeat }) {
    // The bits 1, 2 and 4 stand for alt, control and meta, so 5 means alt with meta. The number
    // itself goes on to the page whole.
    const [alt, control, meta] = [1, 2, 4].map((bit) => (modifiers & bit) !== 0)
    const input = { key, alt: alt!, control: control!, meta: meta! }
    // Presses and releases are both asked about first, and a refused one never reaches the page.
    if (!page.mayTakeKey({ type: isDown ? 'keyDown' : 'keyUp', ...input })) return
    // A press that yields text goes as keyDown and carries it; one without, such as an arrow key,
    // goes as rawKeyDown. A release never carries text.
    page.input.dispatch('Input.dispatchKeyEvent', {
      type: isDown ? (text ? 'keyDown' : 'rawKeyDown') : 'keyUp',
      key,
      code,
      windowsVirtualKeyCode: keyCode,
      nativeVirtualKeyCode: keyCode,
      modifiers,
      location,
      autoRepeat: isRepeat,
      ...(isDown && text && { text, unmodifiedText: text }),
    })
  },
  compose(page, { text, isDone }) {
    // Finished text is inserted for good. Until then each step hands over the whole composition,
    // with the caret behind its last character.
    if (isDone) page.input.dispatch('Input.insertText', { text })
    else
      page.input.dispatch('Input.imeSetComposition', {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      })
  },
  paste(page, { text, html }) {
    void page.paste(text, html)
  },
  size(page, size) {
    if (size.width > 0 && size.height > 0) page.resize(size)
  },
}

/** The guest views of one window, drawn by its page. */
export class ChromiumContentView implements ContentView {
  /**
   * Adding and removing put a new array here and leave the old one as it was. The loop that
   * removes each view when the window's page is destroyed relies on this, as it would otherwise
   * skip children.
   */
  #children: ChromiumGuestView[] = []

  /** The page that the user last turned to. */
  #used: ChromiumGuestPage | null = null

  constructor(private readonly page: ChromiumPage) {
    page.on('destroyed', () => {
      for (const view of this.#children) this.removeChildView(view)
    })
  }

  get children(): readonly GuestView[] {
    return this.#children
  }

  /** A new document of the window knows of no views. */
  redraw(): void {
    for (const view of this.#children) this.update(view)
  }

  take(id: unknown, kind: keyof ViewInput, input: ViewInput[keyof ViewInput]): void {
    // A message may name a view that is no longer here; then nothing happens.
    const view = this.#children.find((child) => child.page.id === id)
    if (kind === 'pointer' && view) this.#used = view.page
    view?.take(kind, input)
  }

  async drop(id: unknown, { x, y, text, files: count }: Dropped): Promise<void> {
    const page = this.#children.find((child) => child.page.id === id)?.page
    if (!page) return
    // The dragged data must hold paths, so they are fetched before the first drag event is
    // dispatched.
    const files = await this.page.filePaths(CHOSEN_FILES, count)
    const zoom = page.getZoomFactor()
    const items = text ? [{ mimeType: 'text/plain', data: text }] : []
    const data = { items, files, dragOperationsMask: 1 } // to copy
    // A page expects a drop at the end of a drag, so it gets all three steps at the same point and
    // with the same data.
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      page.input.dispatch('Input.dispatchDragEvent', { type, x: x / zoom, y: y / zoom, data })
  }

  /** The guest page that takes the standard commands of a menu; none while the window's own page has the focus. */
  get usedPage(): ChromiumGuestPage | null {
    // Removing a view does not reset the remembered page, so each read checks that it still
    // belongs to a child.
    return this.#children.some(({ page }) => page === this.#used) ? this.#used : null
  }

  /** The guest page that fills the window. */
  get onlyPage(): ChromiumGuestPage | null {
    return this.#children.find(({ place }) => place === 'fill')?.page ?? null
  }

  /** Where the page's layout begins in the window; none when the window does not show it. */
  placeOf(page: ChromiumGuestPage): { x: number; y: number } | null {
    const place = this.#children.find((child) => child.page === page && child.isVisible)?.place
    return place === 'fill' ? { x: 0, y: 0 } : (place ?? null)
  }

  addChildView(view: GuestView): void {
    if (!(view instanceof ChromiumGuestView)) return
    // This must come before shownIn changes, because removeChildView ignores a view that another
    // window shows. A view added again to the same window moves to the end: A, B becomes B, A.
    view.shownIn?.removeChildView(view)
    view.shownIn = this
    this.#children = [...this.#children, view]
    this.update(view)
  }

  removeChildView(view: GuestView): void {
    if (!(view instanceof ChromiumGuestView) || view.shownIn !== this) return
    this.#children = this.#children.filter((child) => child !== view)
    view.page.cast(false)
    this.tell('view:place', view.page.id, null)
    view.shownIn = null
  }

  update(view: ChromiumGuestView): void {
    const { place, isVisible, page, pictures, hasCrashed } = view
    // A view of 0 by 600 counts as unseen, like a hidden one or one without a place. The window is
    // then told null as its place, and the page stops casting.
    const isSeen = isVisible && place !== null && (place === 'fill' || (place.width > 0 && place.height > 0))
    const order = this.#children.indexOf(view)
    this.tell('view:place', page.id, isSeen ? place : null, order, pictures.source, hasCrashed)
    page.cast(isSeen)
  }

  tell(name: string, ...values: unknown[]): void {
    this.page.send(name, ...values)
  }
}
