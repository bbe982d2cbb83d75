/**
 * The page's end of the wire. The functions here run in the page, taken as text: each names nothing outside
 * itself but its arguments and the page's own globals.
 */
import type { PageTransport } from '../page-transport'
import type { StorageChange } from './storage-journal'
import { windowBehaviours } from './window-behaviours'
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
  /** The user may close the window, so the page has to ask the host first. */
  hasDisplay: boolean
  /** Another one at each start of the application. */
  run: string
  /** What the last run has stored and the browser may have lost. */
  lostStorage: StorageChange[]
}

/** What every document of a window runs before its own scripts. Only the top frame gets the preload script. */
export const pageScript = (settings: PageSettings, preload: string): string => `(() => {
const __name = (value) => value // Some compilers wrap every function in it.
const settings = ${JSON.stringify(settings)}
const post = globalThis[settings.key]
// It cannot be deleted where this script has run before.
if (!post || !delete globalThis[settings.key] || window !== window.top) return
const pageTransport = (${String(connectPage)})(settings, post, (${String(createWire)})())
for (const behave of [${windowBehaviours.map(String).join(',')}]) behave(pageTransport, settings)
;${preload}
})()`

function connectPage({ key, facts }: PageSettings, post: (text: string) => void, wire: Wire): PageTransport {
  const waiting = new Map<number, { resolve: (answer: unknown) => void; reject: (error: Error) => void }>()
  const listeners = new Map<string, Set<{ listener: (...values: unknown[]) => void }>>()
  let lastId = 0

  const tell = (message: ToHost) => post(wire.encode(message))

  /** A listener that fails is told as any script that fails, and the others still hear. */
  function hand(values: unknown[], listener: (...values: unknown[]) => void) {
    try {
      listener(...values)
    } catch (error) {
      reportError(error)
    }
  }

  function receive(text: string) {
    const message = wire.decode(text) as ToPage
    if (message[0] === 'push') {
      for (const { listener } of listeners.get(message[1]) ?? []) hand(message[2], listener)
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
