/**
 * The page's end of the wire. The functions here run in the page, taken as text: each names nothing outside
 * itself but its arguments and the page's own globals.
 */
import type { PageTransport } from '../page-transport'
import type { Shortcut } from './shortcuts'
import { createWire, type Wire } from './wire'

export type ToHost =
  | [kind: 'invoke', id: number, name: string, args: unknown[]]
  | [kind: 'send', name: string, args: unknown[]]
export type ToPage =
  | [kind: 'answer', id: number, answer: unknown]
  | [kind: 'failure', id: number, message: string]
  | [kind: 'push', name: string, values: unknown[]]

export interface PageSettings {
  /** The global under which the page finds its way to the host, and afterwards the host its way to the page. */
  key: string
  facts: Pick<PageTransport, 'platform' | 'versions'>
  /** The user can close the window, so the page has to ask the host first. */
  hasCloseButton: boolean
}

/** Chromium's own addition to the screen's record. */
interface ScreenOrigin {
  availLeft?: number
  availTop?: number
}

/** What every document of a window runs before its own scripts. Only the top frame gets the preload script. */
export const pageScript = (settings: PageSettings, preload: string): string => `(() => {
const __name = (value) => value // Some compilers wrap every function in it.
const settings = ${JSON.stringify(settings)}
const post = globalThis[settings.key]
delete globalThis[settings.key]
if (!post || window !== window.top) return
const pageTransport = (${connectPage})(settings, post, (${createWire})())
;(${behaveAsWindow})(settings, pageTransport)
${preload}
})()`

function connectPage(
  { key, facts }: PageSettings,
  post: (text: string) => void,
  wire: Wire,
): PageTransport {
  const waiting = new Map<number, { resolve: (answer: unknown) => void; reject: (error: Error) => void }>()
  const listeners = new Map<string, Set<{ listener: (...values: unknown[]) => void }>>()
  let lastId = 0

  const tell = (message: ToHost) => post(wire.encode(message))

  function receive(text: string) {
    const message = wire.decode(text) as ToPage
    if (message[0] === 'push') {
      for (const { listener } of [...(listeners.get(message[1]) ?? [])]) listener(...message[2])
      return
    }
    const request = waiting.get(message[1])
    waiting.delete(message[1])
    if (message[0] === 'answer') request?.resolve(message[2])
    else request?.reject(new Error(message[2]))
  }
  Object.defineProperty(globalThis, key, { value: receive })

  return {
    ...facts,
    invoke: (name, args) =>
      new Promise((resolve, reject) => {
        waiting.set(++lastId, { resolve, reject })
        tell(['invoke', lastId, name, args])
      }),
    send: (name, args) => tell(['send', name, args]),
    on(name, listener) {
      const registered = listeners.get(name) ?? new Set()
      const registration = { listener }
      listeners.set(name, registered.add(registration))
      return () => void registered.delete(registration)
    },
    expose: (name, value) => void Object.defineProperty(globalThis, name, { value, enumerable: true }),
  }
}

/** What a page in a window of a desktop application can do, and a page in a browser's tab cannot. */
function behaveAsWindow({ hasCloseButton }: PageSettings, { invoke, send, on }: PageTransport): void {
  // The application menu's shortcuts
  let shortcuts: Shortcut[] = []
  on('window:shortcuts', (changed) => (shortcuts = changed as Shortcut[]))
  const { availLeft = 0, availTop = 0, availWidth, availHeight } = screen as Screen & ScreenOrigin
  send('window:opened', [{ x: availLeft, y: availTop, width: availWidth, height: availHeight }])
  const claimShortcut = (event: KeyboardEvent) => {
    const claimed = shortcuts.find(
      ({ key, ctrl, alt, shift, meta }) =>
        key === event.key.toLowerCase() &&
        ctrl === event.ctrlKey &&
        alt === event.altKey &&
        shift === event.shiftKey &&
        meta === event.metaKey,
    )
    if (!claimed) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!event.repeat) send('window:shortcut', [claimed.accelerator])
  }
  addEventListener('keydown', claimShortcut, true)

  // Focus and visibility, as the system changes them
  const tellFocus = () => setTimeout(() => send('window:focus', [document.hasFocus()]))
  addEventListener('focus', tellFocus)
  addEventListener('blur', tellFocus)
  document.addEventListener('visibilitychange', () => send('window:visibility', []))

  // Closing asks the host
  window.close = () => send('window:close', [])
  if (hasCloseButton) addEventListener('beforeunload', (event) => event.preventDefault())

  // A page that is not of this origin opens no window here, so the host is asked without one appearing.
  const openWindow = window.open.bind(window)
  window.open = (url, target, features) => {
    const address = URL.canParse(String(url ?? ''), document.baseURI)
      ? new URL(String(url ?? ''), document.baseURI)
      : null
    const staysHere = /^_(self|parent|top)$/.test(target ?? '')
    const isForeign = address && address.protocol !== 'about:' && address.origin !== location.origin
    if (staysHere || !isForeign) return openWindow(url, target, features || 'popup')
    send('window:open', [address.href])
    return null
  }
  const openLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (!link?.href || link.download || event.defaultPrevented || event.button > 1) return
    const wantsWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    if (!wantsWindow && /^(_self|_parent|_top)?$/.test(link.target)) return
    event.preventDefault()
    window.open(link.href, '_blank', 'popup,noopener')
  }
  addEventListener('click', openLink)
  addEventListener('auxclick', openLink)

  // Sharing a screen: the host says whether and what, and never with sound
  const media = globalThis.MediaDevices?.prototype
  const capture = media?.getDisplayMedia
  if (capture)
    media.getDisplayMedia = async function getDisplayMedia(options) {
      if (!(await invoke('window:share-screen', []))) throw new DOMException('Permission denied', 'NotAllowedError')
      return capture.call(this, { ...options, audio: false })
    }
}
