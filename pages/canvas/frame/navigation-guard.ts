import type { HostLink } from './host-link'

/**
 * Keeps the canvas's own links and forms from leading elsewhere. Code can still go by itself: the page around the frame
 * notices that and ends the canvas.
 */
export function guardNavigation(host: HostLink): void {
  const stop = (event: Event) => {
    event.preventDefault()
    host.tell('orvel/notifications/navigation-stopped', undefined)
  }
  // Last of all listeners, so that links which the canvas handles itself are left alone.
  addEventListener('click', (event) => {
    const link = event
      .composedPath()
      .find((one) => one instanceof Element && one.matches('a[href], area[href]'))
    // With a key held, the frame's document has refused it before anybody else could.
    const isForNewTab = event.ctrlKey || event.metaKey || event.shiftKey
    if (!link || (event.defaultPrevented && !isForNewTab)) return
    const { href, target } = link as HTMLAnchorElement
    if (isWithinPage(link as HTMLAnchorElement)) return
    if (target === '_blank' || isForNewTab) {
      event.preventDefault()
      host.request('ui/open-link', { url: href }).catch(reportError)
    } else stop(event)
  })
  addEventListener('submit', (event) => {
    if (!event.defaultPrevented && !closesDialog(event)) stop(event)
  })
}

/** Such a form leads nowhere. */
const closesDialog = ({ target, submitter }: SubmitEvent): boolean => {
  const method = submitter?.getAttribute('formmethod') ?? (target as Element).getAttribute('method')
  return method?.toLowerCase() === 'dialog'
}

const isWithinPage = (link: HTMLAnchorElement): boolean => link.getAttribute('href')!.startsWith('#')
