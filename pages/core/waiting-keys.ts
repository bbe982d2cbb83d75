/**
 * Whoever has called for a page or a field writes on without looking. Until that field has the focus, the keys go to an
 * unseen one, in which the browser edits, pastes and composes as in any other. Its rules:
 *
 * - What is written is for what the last press has called for. It goes to the first field that takes the focus by itself,
 *   and Enter with it.
 * - Once the user has called for something else, what no field has taken stays with the page that it was written for.
 * - An answer opens its page only for those who have called for no other one since.
 */
import { useEffect } from 'react'
import { flushSync } from 'react-dom'
import { editorInUse, isEditor, mayTakeFocus, roomOf, WAITING_PLACE } from './writing-place'

/** Made with the first press that needs it. */
let place: HTMLTextAreaElement | undefined

/** A text, and what follows it: Enter, or something that only the field itself can take in. */
type Step = [text: string, then: 'Enter' | DataTransfer | null]
let steps: Step[] = []
/** How many of them came before the last press. If that has called for another field, they aren't for it. */
let earlier = 0
/** How many fields are on their way. */
let awaited = 0
/** What had the focus, and whether that was in sight. */
let before: { element: Element | null; isSeen: boolean } = { element: null, isSeen: false }
let isComposing = false
/** The page that opens now is the one that was called for. */
let isLedOn = false
let openPage = ''
let keep = (_text: string, _path: string): void => {}
/**
 * While another page is on its way, whose path isn't known yet: what was written for it before the last press. The field
 * of the open page may still come, but too late.
 */
let forNextPage: string[] | null = null

const hasFocus = () => place !== undefined && document.activeElement === place
const isEmpty = () => steps.length === 0 && !place?.value

function takeAll(): Step[] {
  const all: Step[] = place?.value ? [...steps, [place.value, null]] : steps
  steps = []
  earlier = 0
  if (place) place.value = ''
  return all
}

function keepTexts(of: Step[]): void {
  const text = of.map(([text, then]) => text + (then === 'Enter' ? '\n' : ''))
  const written = text.join('').trim()
  if (!written) return
  if (forNextPage) forNextPage.push(written)
  else keep(written, openPage)
}

/** What no field has taken stays with the page that it was written for. */
export const keepRest = (): void => keepTexts(takeAll())

function keepEarlier(): void {
  keepTexts(steps.splice(0, earlier))
  earlier = 0
}

function keepFor(path: string, texts: string[]): void {
  const text = texts.splice(0).join('\n\n')
  if (text) keep(text, path)
}

/** The workspace of the open page is being left, or the window closes. */
export function keepAll(): void {
  keepRest()
  if (forNextPage) keepFor(openPage, forNextPage)
}

/** What has the focus, or had it before its keys began to wait. */
export const focusedElement = (): Element | null => (hasFocus() ? before.element : document.activeElement)

function giveBackFocus(): void {
  const { element, isSeen } = before
  place!.blur()
  place!.remove()
  if (!(element instanceof HTMLElement)) return
  element.focus({ preventScroll: true })
  // The Tab key goes on from there all the same.
  if (!isSeen) element.blur()
}

function holdFocus(): void {
  place ??= makePlace()
  const element = document.activeElement
  const room = roomOf(element)
  // A dialog that closes takes along what is in it.
  if (element === place && place.parentElement === room) return
  if (element !== place) before = { element, isSeen: element?.matches(':focus-visible') ?? false }
  room.append(place)
  place.focus({ preventScroll: true })
}

/** Nobody writes, or is at the buttons of a panel or dialog, which may have nothing to do with the field. */
function isFocusFree(): boolean {
  const { activeElement } = document
  const room = roomOf(activeElement)
  return mayTakeFocus(room) && (room === document.body || room === activeElement)
}

function settle(): void {
  if (awaited > 0) {
    if (hasFocus() || isFocusFree()) holdFocus()
  } else if (!hasFocus()) keepRest()
  // Whoever writes on where no field has come presses nothing with it.
  else if (isEmpty() || (before.element && isEditor(before.element))) giveBackFocus()
}

/**
 * Called with the press that a field comes after. The answer is for when it has the focus, or won't come, and may be
 * called for both.
 */
export function awaitField(): () => void {
  awaited++
  queueMicrotask(settle)
  let isAwaited = true
  return () => {
    if (!isAwaited) return
    isAwaited = false
    awaited--
    queueMicrotask(settle)
  }
}

/** For what stands in the place of a field that is on its way. */
export const useAwaitedField = (isAwaited = true): void =>
  useEffect(() => (isAwaited ? awaitField() : undefined), [isAwaited])

export function AwaitedField(): null {
  useAwaitedField()
  return null
}

function leavePage(texts: string[] | null): void {
  forNextPage = texts
  place?.setAttribute(WAITING_PLACE, texts ? 'page' : '')
}

/** What was called for before opens no page any more: the user waits for another one. */
export const isPageAwaited = (): boolean => forNextPage !== null

/**
 * For a press that opens a page once its path is there. Until then nothing that is written goes to the open one. Whoever
 * calls for another page meanwhile finds it in the page that they had called for.
 */
export async function awaitPage<Path extends string | null | void>(
  answer: Promise<Path>,
  open: (path: Path) => void,
): Promise<void> {
  const end = awaitField()
  // The press has ended what was done where the focus is.
  holdFocus()
  if (!isLedOn) keepEarlier()
  const texts: string[] = []
  leavePage(texts)
  try {
    const path = await answer
    if (path) keepFor(path.replace(/\?.*/, ''), texts)
    // Whoever writes in another field by now stays there.
    if (forNextPage === texts && (hasFocus() || !editorInUse())) {
      leavePage(null)
      isLedOn = true
      flushSync(() => open(path))
      isLedOn = false
      settle()
    }
  } finally {
    if (forNextPage === texts) leavePage(null)
    keepFor(openPage, texts)
    // By then the page says itself whether there is more to wait for.
    setTimeout(end)
  }
}

/**
 * Tells which page is open, or on its way, and what becomes of a text that was written for it and isn't taken. What was
 * written for an address that only leads to another one is for that.
 */
export function noteOpenPage(path: string, keepText: typeof keep, isLedTo: boolean): void {
  if (path !== openPage && !isLedTo) {
    if (!isLedOn) keepRest()
    leavePage(null)
    // The press has taken the focus to what led here.
    queueMicrotask(settle)
  }
  openPage = path
  keep = keepText
}

/** A word that is being composed is ended before a field takes the focus. */
export function onceComposed(takeFocus: () => void): () => void {
  if (!isComposing) {
    takeFocus()
    return () => {}
  }
  const listening = new AbortController()
  place!.addEventListener('compositionend', () => queueMicrotask(takeFocus), listening)
  return () => listening.abort()
}

const takesKeys = (field: HTMLElement): boolean => document.activeElement === field && isEditor(field)

function press(field: HTMLElement, key: 'Enter'): void {
  const isTaken = !field.dispatchEvent(
    new KeyboardEvent('keydown', { key, code: key, bubbles: true, cancelable: true }),
  )
  if (!isTaken && field instanceof HTMLInputElement) field.form?.requestSubmit()
}

function paste(field: HTMLElement, clipboardData: DataTransfer): void {
  const isTaken = !field.dispatchEvent(
    new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
  )
  if (!isTaken) document.execCommand('insertText', false, clipboardData.getData('text/plain'))
}

/** As if it were typed now. Each step is drawn before the next, and no other key comes in between. */
function handOver(field: HTMLElement, all: Step[]): void {
  while (all.length > 0 && takesKeys(field)) {
    const [text, then] = all.shift()!
    flushSync(() => text && document.execCommand('insertText', false, text))
    flushSync(() => {
      if (then === 'Enter') press(field, then)
      else if (then) paste(field, then)
    })
  }
  steps = all
  if (all.length > 0) settle()
}

function follow(then: Step[1]): void {
  steps.push([place!.value, then])
  place!.value = ''
}

function notePress(): void {
  if (place!.value) follow(null)
  earlier = steps.length
}

function pressed(event: KeyboardEvent): void {
  const { key, shiftKey, ctrlKey, metaKey, altKey } = event
  if (key === 'Tab') {
    keepRest()
    giveBackFocus()
  } else if (key === 'Escape') {
    // By now the dialog may be gone with which it has given up the page that was called for there.
    if (!event.composedPath().some((part) => part instanceof Element && part.matches('[role$=dialog]')))
      return
    keepRest()
    leavePage(null)
    place!.blur()
  } else if (!ctrlKey && !metaKey && !altKey) {
    // A dialog around it would take it for its own.
    event.stopPropagation()
    if (key !== 'Enter' || shiftKey || event.isComposing) return
    event.preventDefault()
    // What the unseen field can't take in itself.
    follow('Enter')
  }
}

function pasted(event: ClipboardEvent): void {
  const { clipboardData: from } = event
  if (!from || from.types.every((type) => /^text\/(?:plain|html)$/.test(type))) return
  event.preventDefault()
  const copy = new DataTransfer()
  for (const type of from.types) if (type !== 'Files') copy.setData(type, from.getData(type))
  for (const file of from.files) copy.items.add(file)
  follow(copy)
}

function focused({ target }: FocusEvent): void {
  if (isEmpty() || target === place || !(target instanceof HTMLElement) || target !== editorInUse()) return
  // A press that led to no other field hasn't ended what is written for the page.
  if (forNextPage || !target.closest('main')) keepEarlier()
  const all = takeAll()
  // Whoever shows the field may still be at it.
  queueMicrotask(() => handOver(target, all))
}

function makePlace(): HTMLTextAreaElement {
  const place = document.createElement('textarea')
  place.setAttribute(WAITING_PLACE, forNextPage ? 'page' : '')
  place.tabIndex = -1
  // Screen readers tell what goes on, and count no field more.
  place.role = 'group'
  place.ariaLabel = 'Opening'
  place.style.cssText =
    'position: fixed; inset: 0 auto auto 0; width: 1px; height: 1px; padding: 0; border: 0; opacity: 0; pointer-events: none'
  place.addEventListener('keydown', pressed)
  place.addEventListener('paste', pasted)
  place.addEventListener('compositionstart', () => (isComposing = true))
  place.addEventListener('compositionend', () => (isComposing = false))
  document.addEventListener('focusin', focused, true)
  document.addEventListener('pointerdown', notePress, true)
  // A press that leads into no other field leaves the keys waiting.
  document.addEventListener('click', () => awaited > 0 && setTimeout(settle), true)
  addEventListener('pagehide', keepAll)
  return place
}
