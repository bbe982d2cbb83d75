/** What takes the keys that are typed. A frame keeps to itself what has the focus in it. */
const EDITORS = 'input, textarea, iframe, [role="textbox"]'

/** Marks the field in which keys wait for the one that they are meant for. With a value, that is on another page. */
export const WAITING_PLACE = 'data-waiting-keys'

/** What takes nothing now, or is on a page that is being left. */
const CLOSED =
  '[readonly], [aria-disabled="true"], [inert], [inert] *, [role$="dialog"][data-state="closed"] *'

export const isEditor = (element: Element): boolean =>
  element.isConnected && element.matches(EDITORS) && !element.matches(CLOSED)

/** What somebody writes in. */
export function editorInUse(): Element | null {
  const { activeElement } = document
  return activeElement && isEditor(activeElement) ? activeElement : null
}

/** What closes when the focus leaves it. */
const FLOATING = '[role="menu"][data-state="open"], [role="dialog"][data-state="open"]'

/** A dialog keeps the focus to itself. */
export const roomOf = (element: Element | null): Element =>
  element?.closest('[role$="dialog"][data-state="open"]') ?? document.body

const waitsFor = (place: Element, field: Element): boolean =>
  place.hasAttribute(WAITING_PLACE) &&
  !(place.getAttribute(WAITING_PLACE) && field.closest('main')) &&
  roomOf(place).contains(field)

/** Whether a field may take the focus by itself: nobody writes elsewhere, or chooses from an open menu. */
export function mayTakeFocus(field: Element): boolean {
  const inUse = editorInUse() ?? document.activeElement?.closest(FLOATING)
  return !inUse || inUse.contains(field) || waitsFor(inUse, field)
}

/** Whether somebody writes beside the page, where whatever opens by itself would take the editor away. */
export const isPanelInUse = (): boolean => Boolean(editorInUse()?.closest('aside'))

/** Long enough for a pause between two words not to count. */
const TYPING_PAUSE_MS = 1500

/** For a question that comes by itself and takes the keyboard: until then it waits, while somebody types in the page. */
export const untilTypingPauses = (): Promise<void> =>
  new Promise((resolve) => {
    const editor = editorInUse()
    // The keys of a frame don't come here.
    if (!editor || editor.matches('iframe')) {
      resolve()
      return
    }
    const go = () => {
      removeEventListener('keydown', wait, true)
      resolve()
    }
    let timer = setTimeout(go, TYPING_PAUSE_MS)
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(go, TYPING_PAUSE_MS)
    }
    addEventListener('keydown', wait, true)
  })
