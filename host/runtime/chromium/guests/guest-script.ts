/**
 * What the layer learns of a guest page, and does in it, where the debugging protocol has no word for it. The
 * functions run in a script world of their own, which the page cannot see, taken as text: each names nothing
 * outside itself but its arguments and the page's globals.
 */
import type { GuestContext } from '../../guests'
import type { Rectangle } from '../../runtime'
import type { DrawnPicker, PickerEvent, SuggestedTexts } from '../drawn-overlays'
import { findInDocument, type FindTools } from './guest-find'
import { SHOWN_SCHEMES } from './guest-requests'

export interface SelectChoice {
  options: { label: string; enabled: boolean }[]
  index: number
  place: Rectangle | null
}

export interface GuestNews {
  title: string
  icons: string[]
  audible: boolean
  /** An element fills the screen, or leaves it. */
  screen: null
  cursor: string
  context: GuestContext
  copied: string
  /** The address of a link that is to open beside the page. */
  beside: string
  /** That of a link to another application. */
  external: string
  /** A list of choices opens, which the engine would draw outside the page. */
  select: SelectChoice
  /** So does the picker of a date, a time or a colour. */
  picker: DrawnPicker
  /** What may stand in the field in which somebody writes. */
  suggestions: SuggestedTexts
  /** A page's call waits for the answer. */
  ask: { id: number; permission: string; mediaTypes: string[]; requestingOrigin: string }
}

/** What the host may call there. */
export interface GuestTools extends FindTools {
  /** Puts it where the page's next paste takes it from. */
  setClipboard(text: string, html: string): void
  choose(index: number): void
  /** Takes one of the newest suggestions; with -1 the list only closes. */
  takeSuggestion(index: number): void
  /** Fills the field whose picker opened last. */
  pick(event: PickerEvent, value: string): void
  answer(id: number, isGranted: boolean): void
}

export const GUEST_WORLD = 'orvel'
export const GUEST_TOOLS = 'guestTools'

export const guestScript = (binding: string): string => `(() => {
const __name = (value) => value // Some compilers wrap every function in it.
if (globalThis.${GUEST_TOOLS}) return
const post = globalThis[${JSON.stringify(binding)}]
const tell = (...news) => post?.(JSON.stringify(news))
const finder = (${String(findInDocument)})()
const tools = globalThis.${GUEST_TOOLS} = { ...finder, ...(${String(createTools)})(${JSON.stringify(binding)}) }
const watchers = [${[trimErrorPage, watchHead, watchSound, watchScreen, watchPointer, watchLinks, watchCopies, watchSelects, watchSuggestions, watchPickers, watchDepartures, passQuestions].map(String).join(',')}]
for (const watch of watchers) watch({ tell, tools, key: ${JSON.stringify(binding)}, afterPage: ${String(afterPage)}, holdUp: ${String(holdUp)}, placeOf: ${String(placeOf)}, shownSchemes: ${JSON.stringify(SHOWN_SCHEMES)} })
})()`

interface Ends {
  tell: <Name extends keyof GuestNews>(name: Name, value: GuestNews[Name]) => void
  tools: GuestTools
  /** The name under which this world and the page's own exchange questions and answers. */
  key: string
  afterPage: typeof afterPage
  holdUp: typeof holdUp
  placeOf: typeof placeOf
  shownSchemes: string[]
}

/**
 * Called once for an event whose dispatch has just begun, after the page's own listeners: at the event's end,
 * or late where the page keeps it from getting there.
 */
function afterPage(event: Event, act: (isLate: boolean) => void): void {
  let hasActed = false
  const last = () => {
    hasActed = true
    act(false)
  }
  // Registered only now, it comes after every listener of the page's.
  addEventListener(event.type, last, { once: true })
  setTimeout(() => {
    removeEventListener(event.type, last)
    if (!hasActed) act(true)
  })
}

/**
 * Only the page itself has to wait. The engine has a few things to do for each of its titles and addresses, and no
 * time for other pages while a script makes thousands of them.
 */
function holdUp(milliseconds: number): void {
  const end = performance.now() + milliseconds
  while (performance.now() < end);
}

/** None in a frame, which does not know where it lies. */
function placeOf(field: Element): Rectangle | null {
  const { x, y, width, height } = field.getBoundingClientRect()
  return window === window.top ? { x, y, width, height } : null
}

function createTools(
  key: string,
): Pick<GuestTools, 'setClipboard' | 'choose' | 'takeSuggestion' | 'pick' | 'answer'> {
  return {
    setClipboard(text, html) {
      const fill = (event: ClipboardEvent) => {
        event.preventDefault()
        event.stopImmediatePropagation()
        event.clipboardData?.setData('text/plain', text)
        if (html) event.clipboardData?.setData('text/html', html)
      }
      addEventListener('copy', fill, { capture: true, once: true })
      // The one way that works on insecure pages too.
      document.execCommand('copy')
      removeEventListener('copy', fill, { capture: true })
    },
    // There is a list or a field only once one has opened.
    choose() {},
    takeSuggestion() {},
    pick() {},
    answer: (...answer) => void dispatchEvent(new CustomEvent(`${key}:answer`, { detail: answer })),
  }
}

/** The engine's own error pages offer what only its own windows have: settings, help and services of its maker. */
function trimErrorPage(): void {
  if (location.protocol !== 'chrome-error:') return
  const styles = new CSSStyleSheet()
  styles.replaceSync(`
    #learn-more-link, #enhanced-protection-message, .neterror #details-button { display: none !important }
    #suggestions-list a { pointer-events: none; color: inherit; text-decoration: none }`)
  document.adoptedStyleSheets = [styles]
}

/** The title and the icons of the top document. */
function watchHead({ tell, holdUp }: Ends): void {
  if (window !== window.top) return
  // A page without an icon says so too: the one of the page before is not its own.
  const known = { title: '', icons: '-' }
  const TITLE_MS = 0.5
  const isTitle = ({ target }: MutationRecord) =>
    target instanceof HTMLTitleElement || target.parentNode instanceof HTMLTitleElement
  function read() {
    const title = document.title.slice(0, 4096) // as long as engines let it be
    if (title !== known.title) tell('title', (known.title = title))
    if (document.readyState === 'loading') return
    const icons = [...document.querySelectorAll<HTMLLinkElement>('link[rel~="icon" i][href]')].map(
      ({ href }) => href,
    )
    if (/^https?:$/.test(location.protocol)) icons.push(new URL('/favicon.ico', location.href).href)
    if (icons.join('\n') === known.icons) return
    known.icons = icons.join('\n')
    tell('icons', icons)
  }
  function watch() {
    if (!document.head) {
      requestAnimationFrame(watch)
      return
    }
    const changes = { childList: true, subtree: true, characterData: true, attributeFilter: ['href', 'rel'] }
    new MutationObserver((records) => {
      read()
      holdUp((records.filter(isTitle).length - 1) * TITLE_MS)
    }).observe(document.head, changes)
    read()
  }
  watch()
  addEventListener('DOMContentLoaded', read)
  addEventListener('load', read)
}

function watchSound({ tell }: Ends): void {
  let wasAudible = false
  const read = () => {
    const isAudible = [...document.querySelectorAll<HTMLMediaElement>('video, audio')].some(
      (media) => !media.paused && !media.ended && !media.muted && media.volume > 0 && media.readyState > 2,
    )
    if (isAudible !== wasAudible) tell('audible', (wasAudible = isAudible))
  }
  for (const name of ['playing', 'pause', 'ended', 'volumechange', 'emptied'])
    addEventListener(name, read, true)
  addEventListener('pagehide', () => {
    if (wasAudible) tell('audible', (wasAudible = false))
  })
}

function watchScreen({ tell }: Ends): void {
  document.addEventListener('fullscreenchange', (event) => event.isTrusted && tell('screen', null), true)
}

function watchPointer({ tell, afterPage }: Ends): void {
  let cursor = ''
  let isReading = false
  const isEditable = (element: Element | undefined) =>
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLElement && element.isContentEditable) ||
    (element instanceof HTMLInputElement &&
      !/^(button|checkbox|color|file|image|radio|range|reset|submit)$/.test(element.type))
  const holdsText = (element: Element) =>
    [...element.childNodes].some((node) => node instanceof Text && node.data.trim() !== '')

  function readCursor(event: MouseEvent) {
    const element = event.composedPath()[0]
    if (isReading || !(element instanceof Element)) return
    isReading = true
    requestAnimationFrame(() => {
      isReading = false
      const { cursor: wanted, userSelect } = getComputedStyle(element)
      const isText = isEditable(element) || (userSelect !== 'none' && holdsText(element))
      const shown = wanted === 'auto' ? (isText ? 'text' : 'default') : wanted
      if (shown !== cursor) tell('cursor', (cursor = shown))
    })
  }

  const selectedText = (element: Element | undefined) => {
    const field = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement
    if (field && element.selectionStart !== null)
      return element.value.slice(element.selectionStart, element.selectionEnd ?? undefined)
    return String(getSelection() ?? '')
  }

  function readContext(event: MouseEvent) {
    const path = event.composedPath().filter((node) => node instanceof Element)
    const link = path.find((node) => node instanceof HTMLAnchorElement || node instanceof HTMLAreaElement)
    const media = path.find((node) => node instanceof HTMLImageElement || node instanceof HTMLMediaElement)
    const kind = media instanceof HTMLImageElement ? 'image' : media?.localName
    tell('context', {
      linkURL: link?.href ?? '',
      srcURL: media?.currentSrc || media?.src || '',
      mediaType: kind ?? 'none',
      selectionText: selectedText(path[0]),
      isEditable: isEditable(path[0]),
      x: event.clientX,
      y: event.clientY,
    })
  }

  function askForMenu(event: MouseEvent) {
    if (!event.isTrusted) return
    afterPage(event, () => {
      if (event.defaultPrevented) return
      event.preventDefault() // or the engine opens a menu that nobody sees
      readContext(event)
    })
  }

  addEventListener('mousemove', readCursor, { capture: true, passive: true })
  addEventListener('contextmenu', askForMenu, true)
}

/** The engine would open such a link where nobody sees it. */
function watchLinks({ tell, afterPage }: Ends): void {
  function open(event: MouseEvent) {
    const isBeside = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    if (!event.isTrusted || !isBeside || event.button === 2) return
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href !== '')
    if (!(link instanceof HTMLAnchorElement) || !/^https?:$/.test(link.protocol)) return
    afterPage(event, () => {
      if (event.defaultPrevented) return
      event.preventDefault()
      tell('beside', link.href)
    })
  }
  addEventListener('click', open, true)
  addEventListener('auxclick', open, true)
}

/** What the page copies goes to the system's clipboard too. */
function watchCopies({ tell, afterPage }: Ends): void {
  const read = (event: ClipboardEvent) => {
    if (!event.isTrusted) return
    const field = document.activeElement
    const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    const selected = isField
      ? field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
      : String(getSelection() ?? '')
    // Only during the event can it be read, and many pages let it go no further than to their own listener.
    let written = ''
    const readWritten = () => (written = event.clipboardData?.getData('text/plain') ?? '')
    const reading = new AbortController()
    for (const node of event.composedPath())
      for (const capture of [true, false])
        node.addEventListener(event.type, readWritten, { capture, signal: reading.signal })
    afterPage(event, () => {
      reading.abort()
      const text = event.defaultPrevented ? written : selected
      if (text) tell('copied', text)
    })
  }
  addEventListener('copy', read, true)
  addEventListener('cut', read, true)
}

function watchSelects({ tell, tools, placeOf }: Ends): void {
  function open(event: Event) {
    const [select] = event.composedPath()
    if (!event.isTrusted || !(select instanceof HTMLSelectElement)) return
    if (select.multiple || select.size > 1 || select.disabled) return
    event.preventDefault()
    select.focus()
    const rows = [...select.querySelectorAll('option, optgroup')].filter(
      (row): row is HTMLOptionElement | HTMLOptGroupElement =>
        row instanceof HTMLOptionElement || row instanceof HTMLOptGroupElement,
    )
    tools.choose = (row) => {
      const option = rows[row]
      if (!(option instanceof HTMLOptionElement) || option.selected) return
      option.selected = true
      for (const name of ['input', 'change']) select.dispatchEvent(new Event(name, { bubbles: true }))
    }
    tell('select', {
      options: rows.map((row) => ({
        label: row.label,
        enabled: !row.disabled && row instanceof HTMLOptionElement,
      })),
      index: rows.findIndex((row) => row instanceof HTMLOptionElement && row.selected),
      place: placeOf(select),
    })
  }
  addEventListener(
    'mousedown',
    (event) => {
      if (event.button === 0) open(event)
    },
    true,
  )
  addEventListener(
    'keydown',
    (event) => {
      if (/^( |Enter)$/.test(event.key) || (event.altKey && /^Arrow(Up|Down)$/.test(event.key))) open(event)
    },
    true,
  )
}

/** The list of a text field is the engine's, which draws it where nobody sees it. */
function watchSuggestions({ tell, tools, placeOf }: Ends): void {
  const MOST = 200
  let field: HTMLInputElement | null = null
  let options: HTMLOptionElement[] = []

  function show(next: HTMLInputElement | null, isClosed = false) {
    if (!field && !next) return
    field = next
    tell('suggestions', {
      options: next ? options.map(({ value, label }) => ({ value, note: label === value ? '' : label })) : [],
      place: next && placeOf(next),
      isClosed,
    })
  }
  function offer(used: HTMLInputElement, isClosed?: boolean) {
    const typed = used.value.toLowerCase()
    options = [...(used.list?.querySelectorAll('option') ?? [])]
      .filter(({ value, label, disabled }) => {
        return value !== '' && !disabled && `${value}\n${label}`.toLowerCase().includes(typed)
      })
      .slice(0, MOST)
    show(options.length > 0 ? used : null, isClosed)
  }
  function suggest(event: Event) {
    const [used] = event.composedPath()
    const isText = used instanceof HTMLInputElement && /^(text|search|url|tel|email|number)$/.test(used.type)
    if (!event.isTrusted || !isText || !used.list || used.disabled || used.readOnly) return
    offer(used)
  }
  tools.takeSuggestion = (at) => {
    const [filled, option] = [field, options[at]]
    show(null)
    if (!filled || !option) return
    filled.value = option.value
    const input = { bubbles: true, composed: true, inputType: 'insertReplacementText', data: option.value }
    filled.dispatchEvent(new InputEvent('input', input))
    filled.dispatchEvent(new Event('change', { bubbles: true }))
    // The engine's list is still there, and would keep the next arrow key from the page.
    if (filled.matches(':focus')) offer(filled, true)
  }
  for (const name of ['click', 'input']) addEventListener(name, suggest, true)
  addEventListener('keydown', (event) => /^Arrow(Up|Down)$/.test(event.key) && suggest(event), true)
  addEventListener('blur', () => show(null), true)
  addEventListener('pagehide', () => show(null))
  addEventListener('scroll', ({ target }) => target !== field && show(null), true)
}

/** No event tells of a picker, which the page's own scripts may open too. */
function watchPickers({ tell, tools, placeOf }: Ends): void {
  function look(event: Event) {
    const [used] = event.composedPath()
    if (!event.isTrusted || !(used instanceof Node)) return
    setTimeout(() => {
      const root = used.getRootNode() as Document | ShadowRoot
      const field =
        root.querySelector<HTMLInputElement>('input:open') ??
        document.querySelector<HTMLInputElement>('input:open')
      if (!field) return
      tools.pick = (name, value) => {
        field.value = value
        field.dispatchEvent(new Event(name, { bubbles: true, composed: name === 'input' }))
      }
      const { type, value, min, max, step } = field
      tell('picker', { field: { type, min, max, step, value }, place: placeOf(field) })
    })
  }
  for (const name of ['click', 'keydown']) addEventListener(name, look, true)
}

/** The engine would ask about another application where nobody sees it, and the page would wait for ever. */
function watchDepartures({ tell, shownSchemes, holdUp }: Ends): void {
  const LONG = 100_000
  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination
    if (sameDocument) holdUp((url.length - LONG) / 1000) // a file that is saved may be as long
    if (shownSchemes.includes(url.slice(0, url.indexOf(':')))) return
    event.preventDefault()
    tell('external', url)
  })
}

function passQuestions({ tell, key }: Ends): void {
  addEventListener(`${key}:copied`, (event) => {
    event.stopImmediatePropagation()
    const text = (event as CustomEvent<unknown>).detail
    // No page writes into the clipboard before its user has pressed something there.
    if (navigator.userActivation.isActive && typeof text === 'string') tell('copied', text)
  })
  addEventListener(`${key}:ask`, (event) => {
    event.stopImmediatePropagation()
    const [id, permission, mediaTypes] = (event as CustomEvent<[number, string, string[]]>).detail
    tell('ask', { id, permission, mediaTypes, requestingOrigin: origin })
  })
}
