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
    if (!link || event.defaultPrevented || isWithinPage(link as HTMLAnchorElement)) return
    const { href, target } = link as HTMLAnchorElement
    if (target === '_blank' || event.ctrlKey || event.metaKey || event.shiftKey) {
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
