/*
 * Shows the host's notifications through a window's page and brings the page's events back to
 * them. The centre numbers each notification when it is created and records it once it is shown.
 * The page's messages carry that number, by which the centre finds the notification again.
 */
import { Emitter } from '../emitter'
import type { Notification, NotificationEvents, NotificationOptions } from '../runtime'
import type { PageIpc } from './page-ipc'
import type { ChromiumPage } from './page'

class ChromiumNotification extends Emitter<NotificationEvents> implements Notification {
  isOpen = false

  constructor(
    readonly id: number,
    readonly options: NotificationOptions,
    private readonly centre: NotificationCentre,
  ) {
    super()
  }

  show(): void {
    this.isOpen = true
    this.centre.present(this)
  }

  close(): void {
    // Closing happens once: a second call, or one before `show`, neither tells the page nor emits
    // `close`.
    if (!this.isOpen) return
    this.isOpen = false
    this.centre.withdraw(this)
    this.emit('close')
  }
}

const KEPT = 100

/** Only a page reaches the system's notifications, so one shows them for the host. */
export class NotificationCentre {
  /** The latest ones, open or closed. */
  readonly shown: ChromiumNotification[] = []
  #lastId = 0

  constructor(
    ipc: PageIpc,
    /** None without a display. */
    private readonly page: () => ChromiumPage | undefined,
  ) {
    ipc.on('window:notification', (_, id, event) => {
      // A notification that has dropped out of the list isn't found, and its late events are
      // ignored.
      const notification = this.shown.find((one) => one.id === id)
      if (event === 'click') notification?.emit('click')
      else if (event === 'error') notification?.emit('failed', 'The system refused it.')
      else notification?.close()
    })
  }

  create(options: NotificationOptions): ChromiumNotification {
    return new ChromiumNotification(++this.#lastId, options, this)
  }

  present(notification: ChromiumNotification): void {
    this.shown.push(notification)
    // The 101st entry pushes out the oldest, which is closed on the way if it is still open.
    if (this.shown.length > KEPT) this.shown.shift()?.close()
    const { title, subtitle, body, icon } = notification.options
    const text = subtitle ? `${subtitle}\n${body}` : body
    this.page()?.send('window:notify', notification.id, title, { body: text, icon: icon?.toDataURL() })
  }

  withdraw(notification: ChromiumNotification): void {
    this.page()?.send('window:withdraw', notification.id)
  }
}
