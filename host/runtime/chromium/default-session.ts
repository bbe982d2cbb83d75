import type { Protocol } from 'devtools-protocol/types/protocol'

import type { CaptureSource, DefaultSession, Frame } from '../runtime'
import type { Addresses } from './addresses'
import type { Session } from './connection'
import type { PageIpc } from './page-ipc'

/** What the engine may ask for, under the names by which the host decides. All else is refused. */
const permissionTypes: Record<string, Protocol.Browser.PermissionType[]> = {
  notifications: ['notifications'],
  media: ['audioCapture', 'videoCapture'],
  'display-capture': ['displayCapture'],
  pointerLock: ['pointerLock'],
  'clipboard-read': ['clipboardReadWrite'],
  'clipboard-sanitized-write': ['clipboardSanitizedWrite'],
}

type ScreenShareHandler = (frame: Frame | null, answer: (source: CaptureSource | null) => void) => void

export class ChromiumDefaultSession implements DefaultSession {
  #allows: (kind: string, url: string) => boolean = () => false
  #onScreenShare: ScreenShareHandler = (_, answer) => answer(null)
  #engine: Session | null = null
  readonly #granted = new Map<string, Promise<void>>()

  constructor(
    private readonly addresses: Addresses,
    ipc: PageIpc,
  ) {
    ipc.handle('window:share-screen', ({ frame }) => this.#mayShareScreen(frame))
  }

  connect(engine: Session): void {
    this.#engine = engine
  }

  setPermissionHandler(handler: (kind: string, url: string) => boolean): void {
    this.#allows = handler
  }

  /** The engine is told to ask nobody, so there is no picker of the system's that could be preferred. */
  setDisplayMediaRequestHandler(handler: ScreenShareHandler): void {
    this.#onScreenShare = handler
  }

  /** The engine asks nobody while a page runs, so the host decides for its origin before the page loads. */
  grantPermissions(url: string): Promise<void> {
    const { origin } = new URL(url)
    const granted = this.#granted.get(origin) ?? this.#grant(origin, this.addresses.toPublic(url))
    this.#granted.set(origin, granted)
    return granted
  }

  async #grant(origin: string, url: string) {
    const permissions = Object.entries(permissionTypes)
      .filter(([kind]) => this.#allows(kind, url))
      .flatMap(([, types]) => types)
    await this.#engine
      ?.send('Browser.grantPermissions', { origin, permissions })
      .catch((error) => console.warn('[chromium] permissions were not granted', error))
  }

  /** The engine then takes the screen by itself: there is but one source to offer. */
  #mayShareScreen(frame: Frame | null): Promise<boolean> {
    return new Promise((resolve) => this.#onScreenShare(frame, (source) => resolve(source !== null)))
  }
}
