/**
 * What guest pages may use. The engine only knows settled permissions and asks nobody, so each call of a page
 * that would make a browser ask first waits here for the host's word, and then finds the permission settled.
 */
import type { PermissionRequest } from '../../guests'
import type { Session } from '../connection'

/** The engine's own names for what the host decides. */
const engineNames: Record<string, { name: string; sysex?: boolean }[]> = {
  media: [{ name: 'camera' }, { name: 'microphone' }],
  notifications: [{ name: 'notifications' }],
  geolocation: [{ name: 'geolocation' }],
  midiSysex: [{ name: 'midi' }, { name: 'midi', sysex: true }],
}
const alwaysRefused = [
  'clipboard-read',
  'idle-detection',
  'window-management',
  'local-fonts',
  'display-capture',
]

type Setting = 'granted' | 'denied' | 'prompt'

export class GuestPermissions {
  onRequest: (request: PermissionRequest) => Promise<boolean> = async () => false
  onCheck: (permission: string) => boolean = () => false
  #engine: Session | null = null
  #offered = ''

  connect(engine: Session): void {
    this.#engine = engine
    this.#offered = ''
    for (const name of alwaysRefused) void this.#set({ name }, 'denied')
    this.offer()
  }

  /** Pages may look up what is worth asking for. */
  offer(): void {
    const offered = Object.keys(engineNames).map((kind) => [kind, this.onCheck(kind)] as const)
    if (JSON.stringify(offered) === this.#offered) return
    this.#offered = JSON.stringify(offered)
    for (const [kind, isOffered] of offered)
      for (const engineName of engineNames[kind] ?? [])
        void this.#set(engineName, isOffered ? 'prompt' : 'denied')
  }

  /** Settles the permission for the page's origin before it answers. */
  async decide(request: PermissionRequest): Promise<boolean> {
    const { permission, requestingOrigin, mediaTypes } = request
    const isGranted = await this.onRequest(request).catch((error) => {
      console.error('[chromium] no answer for a permission', error)
      return false
    })
    const wanted = (engineNames[permission] ?? []).filter(
      ({ name }) =>
        permission !== 'media' ||
        mediaTypes.length === 0 ||
        mediaTypes.includes(name === 'camera' ? 'video' : 'audio'),
    )
    await Promise.all(
      wanted.map((name) => this.#set(name, isGranted ? 'granted' : 'denied', requestingOrigin)),
    )
    return isGranted
  }

  async #set(permission: { name: string; sysex?: boolean }, setting: Setting, origin?: string) {
    await this.#engine
      ?.send('Browser.setPermission', { permission, setting, ...(origin && { origin }) })
      .catch((error) => console.warn(`[chromium] ${permission.name} was not settled`, error))
  }
}

/** Runs in every document of a guest, before the page's own scripts. */
export const permissionScript = (key: string): string => `(() => {
'use strict' // or what the page runs could look up who called it, and with what
const __name = (value) => value // Some compilers wrap every function in it.
;(${String(askFirst)})(${JSON.stringify(key)})
})()`

/**
 * Taken as text, so it names nothing outside itself but the page's globals. It keeps what it needs of them: the
 * page may change its globals later, and must never learn the name of the events. So nothing of the page's own
 * goes along with them, and no list is taken apart on the way: the page may have changed how that is done.
 */
function askFirst(key: string): void {
  // oxlint-disable-next-line typescript/unbound-method -- always applied to what they are called on
  const { addEventListener, dispatchEvent, CustomEvent, DOMException, Promise, String, TypeError, Event } =
    window
  const { apply } = Reflect
  // oxlint-disable-next-line typescript/unbound-method -- always applied to an event
  const { get: detailOf } = Object.getOwnPropertyDescriptor(CustomEvent.prototype, 'detail')!
  const waiting: Record<number, (isGranted: boolean) => void> = Object.create(null)
  let lastId = 0
  apply(addEventListener, window, [
    `${key}:answer`,
    // Whatever of the page's ran in here, be it a changed method of an array, would see the event's name.
    (event: CustomEvent) => {
      const detail = apply(detailOf!, event, []) as { 0: number; 1: boolean }
      waiting[detail[0]]?.(detail[1])
      delete waiting[detail[0]]
    },
    true,
  ])
  const tell = (name: string, detail: unknown) =>
    apply(dispatchEvent, window, [
      new CustomEvent(`${key}:${name}`, { __proto__: null, detail } as CustomEventInit),
    ])
  const ask = (permission: string, mediaTypes: string[] = []) =>
    new Promise<boolean>((resolve) => {
      waiting[++lastId] = resolve
      tell('ask', [lastId, permission, mediaTypes])
    })

  type Method = (this: object, ...args: unknown[]) => unknown
  /** A proxy, since it still reads as the engine's own function. */
  function wrap(
    owner: object | undefined,
    name: string,
    act: (call: (given?: unknown[]) => unknown, args: unknown[], on: object) => unknown,
  ) {
    const method = owner && (Object.getOwnPropertyDescriptor(owner, name)?.value as Method | undefined)
    if (!method) return
    const value = new Proxy(method, {
      apply: (target, on: object, args: unknown[]) =>
        act((given = args) => apply(target, on, given), args, on),
    })
    Object.defineProperty(owner, name, { ...Object.getOwnPropertyDescriptor(owner, name), value })
  }

  // The engine's own window, which nobody sees, has a size that some sites would take for one with open tools.
  type Length = { get: (this: object) => number }
  for (const side of ['Width', 'Height']) {
    const outer = Object.getOwnPropertyDescriptor(window, `outer${side}`) as Length
    const inner = Object.getOwnPropertyDescriptor(window, `inner${side}`) as Length
    const get = new Proxy(outer.get, { apply: (_, on: object) => apply(inner.get, on, []) })
    Object.defineProperty(window, `outer${side}`, { ...outer, get })
  }

  // In a page that is drawn larger the engine scrolls as far as it is told, but tells the page less.
  for (const name of ['deltaX', 'deltaY']) {
    const delta = Object.getOwnPropertyDescriptor(WheelEvent.prototype, name) as Length
    const get = new Proxy(delta.get, {
      apply: (_, on: Event) => apply(delta.get, on, []) * (on.isTrusted ? devicePixelRatio ** 2 : 1),
    })
    Object.defineProperty(WheelEvent.prototype, name, { ...delta, get })
  }

  wrap(window.MediaDevices?.prototype, 'getUserMedia', async (call, args) => {
    const { video, audio } = (args[0] ?? {}) as MediaStreamConstraints
    const both = video && audio
    await ask('media', both ? ['video', 'audio'] : video ? ['video'] : audio ? ['audio'] : [])
    return call()
  })
  wrap(window.MediaDevices?.prototype, 'getDisplayMedia', async (call) => {
    // The engine would wait for a choice that nobody is shown.
    if (!(await ask('display-capture'))) throw new DOMException('Permission denied', 'NotAllowedError')
    return call()
  })
  wrap(window.Notification, 'requestPermission', async (call) => {
    await ask('notifications')
    return call()
  })
  const { prototype: location } = window.Geolocation ?? {}
  wrap(location, 'getCurrentPosition', (call) => void ask('geolocation').then(() => call()))
  /** The engine tells its own number for a watch only once it may watch. */
  const watches = new Map<unknown, unknown>()
  wrap(location, 'watchPosition', (call) => {
    const id = watches.size + 1
    watches.set(id, null)
    void ask('geolocation').then(() => watches.set(id, call()))
    return id
  })
  wrap(location, 'clearWatch', (call, args) => call([watches.get(args[0])]))
  wrap(window.Navigator.prototype, 'requestMIDIAccess', async (call, args) => {
    await ask((args[0] as { sysex?: boolean } | undefined)?.sysex ? 'midiSysex' : 'midi')
    return call()
  })
  const refuse = (on: object, name: string) => {
    apply(dispatchEvent, on, [new Event(name, { bubbles: true })])
    throw new TypeError('Permissions check failed')
  }
  for (const name of ['requestFullscreen', 'webkitRequestFullscreen', 'webkitRequestFullScreen'])
    wrap(window.Element.prototype, name, async (call, _, on) =>
      (await ask('fullscreen')) ? call() : refuse(on, 'fullscreenerror'),
    )
  // No event tells of what scripts copy by themselves.
  wrap(window.Clipboard?.prototype, 'writeText', async (call, args) => {
    const text = String(args[0]) // once, as it may be an object that says something else each time
    await call(args.length > 0 ? [text] : args)
    tell('copied', text)
  })
  wrap(window.Clipboard?.prototype, 'write', async (call, args) => {
    await call()
    try {
      const text = await (args[0] as ClipboardItem[])[0]!.getType('text/plain')
      tell('copied', await text.text())
    } catch {
      // A picture alone, say.
    }
  })
  wrap(window.Element.prototype, 'requestPointerLock', async (call) =>
    (await ask('pointerLock')) ? call() : refuse(document, 'pointerlockerror'),
  )
}
