/**
 * Whoever has called for a page or a field writes on without looking. Until that field has the focus, the keys go to an
 * unseen one, in which the browser edits, pastes and composes as in any other. What was written there then goes to the
 * first field that takes the focus by itself, and Enter with it.
 */
import { useEffect } from 'react'
import { flushSync } from 'react-dom'
import { editorInUse, isEditor, mayTakeFocus, WAITING_PLACE } from './writing-place'

/** Made with the first press that needs it. */
let place: HTMLTextAreaElement | undefined

/** A text, and what follows it: Enter, or something that only the field itself can take in. */
type Step = [text: string, then: 'Enter' | DataTransfer | null]
let steps: Step[] = []
/** How many fields are on their way. */
let awaited = 0
/** What had the focus, and whether that was in sight. */
let before: { element: Element | null; isSeen: boolean } = { element: null, isSeen: false }
/** The user has gone elsewhere meanwhile: what takes the focus there isn't the field that was called for. */
let isLeft = false
let isComposing = false
/** The page that is opened next was called for before this was written. */
let isLedOn = false
let openPage = ''
let keep = (_text: string, _path: string): void => {}
/**
 * While another page is on its way, whose path isn't known yet: what was written for it before the user went on. The
 * field of the open page may still come, but too late.
 */
let forNextPage: string[] | null = null

const hasFocus = () => place !== undefined && document.activeElement === place
const isEmpty = () => steps.length === 0 && !place?.value

function takeAll(): Step[] {
  const all: Step[] = place?.value ? [...steps, [place.value, null]] : steps
  steps = []
  if (place) place.value = ''
  return all
}

/** What no field has taken stays with the page that it was written for. */
export function keepRest(): void {
  const text = takeAll().map(([text, then]) => text + (then === 'Enter' ? '\n' : ''))
  const written = text.join('').trim()
  if (!written) return
  if (forNextPage) forNextPage.push(written)
  else keep(written, openPage)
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
  if (hasFocus()) return
  place ??= makePlace()
  const element = document.activeElement
  before = { element, isSeen: element?.matches(':focus-visible') ?? false }
  // A dialog keeps the focus to itself.
  const dialog = element?.closest('[role$=dialog][data-state=open]')
  ;(dialog ?? document.body).append(place)
  isLeft = false
  place.focus({ preventScroll: true })
}

function settle(): void {
  if (hasFocus()) {
    // Whoever writes on where no field has come presses nothing with it.
    if (awaited === 0 && (isEmpty() || (before.element && isEditor(before.element)))) giveBackFocus()
  } else if (awaited === 0) keepRest()
  else if (mayTakeFocus(document.body)) holdFocus()
}

/**
 * Called with the press that a field comes after. The answer is for when it has the focus, or won't come, and may be
 * called for both. With `leavesField` the press has ended what was written in the field that has the focus.
 */
export function awaitField(leavesField = false): () => void {
  awaited++
  if (leavesField) holdFocus()
  else queueMicrotask(settle)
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

function leavePage(texts: string[] | null): void {
  forNextPage = texts
  place?.setAttribute(WAITING_PLACE, texts ? 'page' : '')
}

/** What was called for before opens no page any more: the user waits for another one. */
export const isPageAwaited = (): boolean => forNextPage !== null

type PathOf<Answer> = (answer: Answer) => string | null

/**
 * Until the answer has opened its page, what is written goes to no field of this one. Whoever goes on before finds it in
 * the page that the answer is about.
 */
export async function leaveWith<Answer>(answer: Promise<Answer>, pathOf: PathOf<Answer>): Promise<Answer> {
  if (!isLedOn) keepRest()
  const texts: string[] = []
  let path: string | null = null
  leavePage(texts)
  try {
    const answered = await answer
    path = pathOf(answered)
    return answered
  } finally {
    if (isLeft && forNextPage === texts) keepRest()
    keepFor(path ?? openPage, texts)
    setTimeout(() => forNextPage === texts && leavePage(null))
  }
}

/** For a press that opens a page once the answer is there. */
export async function awaitPage<Answer>(answer: Promise<Answer>, pathOf: PathOf<Answer>): Promise<Answer> {
  const end = awaitField(true)
  try {
    return await leaveWith(answer, pathOf)
  } finally {
    // By then the page is open, and says itself whether there is more to wait for.
    setTimeout(end)
  }
}

/** Opens a page that was called for a while ago: what has been written since is for it. */
export function openAwaited(open: () => void): void {
  isLedOn = true
  flushSync(open)
  isLedOn = false
}

/** Tells which page is open, or on its way, and what becomes of a text that was written for it and isn't taken. */
export function noteOpenPage(path: string, keepText: (text: string, path: string) => void): void {
  if (path !== openPage) {
    if (!isLedOn) keepRest()
    leavePage(null)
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

/** What the unseen field can't take in itself. */
function follow(then: 'Enter' | DataTransfer): void {
  steps.push([place!.value, then])
  place!.value = ''
}

function pressed(event: KeyboardEvent): void {
  const { key, shiftKey, ctrlKey, metaKey, altKey } = event
  if (key === 'Tab') {
    isLeft = true
    giveBackFocus()
  } else if (key === 'Escape') {
    // It closes the dialog, and gives up the page that was called for there.
    isLeft = place!.closest('[role$=dialog]') !== null
  } else if (!ctrlKey && !metaKey && !altKey) {
    // A dialog around it would take it for its own.
    event.stopPropagation()
    if (key !== 'Enter' || shiftKey || event.isComposing) return
    event.preventDefault()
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
  if (isEmpty() || target === place || !(target instanceof HTMLElement)) return
  if (isLeft) queueMicrotask(settle)
  else if (target === editorInUse()) {
    const all = takeAll()
    // Whoever shows the field may still be at it.
    queueMicrotask(() => handOver(target, all))
  }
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
  document.addEventListener('pointerdown', () => (isLeft = true), true)
  // A press that leads into no other field leaves the keys waiting.
  document.addEventListener('click', () => awaited > 0 && setTimeout(settle), true)
  addEventListener('pagehide', keepAll)
  return place
}
