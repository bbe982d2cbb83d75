/** Guest pages with a window of their own: one of the application's, which shows nothing but the guest's view. */
import type { GuestWindow, GuestWindowOptions } from '../../guests'
import type { ChromiumGuestView } from './guest-view'
import type { ChromiumWindow } from '../window'

export class ChromiumGuestWindow implements GuestWindow {
  constructor(
    readonly window: ChromiumWindow,
    readonly view: ChromiumGuestView,
    { title }: Pick<GuestWindowOptions, 'title'>,
  ) {
    view.place = 'fill'
    window.contentView.addChildView(view)
    window.on('closed', () => view.page.close())
    view.page.on('destroyed', () => window.destroy())
    let siteTitle = ''
    const showTitle = () => siteTitle && window.page.send('window:title', siteTitle)
    view.page.on('page-title-updated', (name) => {
      siteTitle = name
      showTitle()
    })
    // The site may have told its name before the window could show it.
    window.page.on('did-finish-load', showTitle)
    void window.page.loadURL(carrierUrl(title ?? '')).catch((error) => {
      if (!window.isDestroyed()) console.error('[chromium] a window for a guest page did not open', error)
    })
  }

  get page() {
    return this.view.page
  }

  on(name: 'closed', listener: () => void): void {
    this.window.on(name, listener)
  }

  destroy(): void {
    this.window.destroy()
  }
}

const carrierUrl = (title: string) =>
  `data:text/html;charset=utf-8,${encodeURIComponent(`<!doctype html><title>${title.replaceAll('<', '&lt;')}</title><body>`)}`
