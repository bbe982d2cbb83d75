/** A site's view paints above everything that the pages draw, so it has to go while one of their overlays is open. */

/** Whether an element is seen does not count: one that closed counts until it has gone. */
const OVERLAYS = [
  // The kit's dialogs, and whatever else calls itself one.
  '.veil',
  '[role="dialog"]',
  '[role="alertdialog"]',
  '[data-slot="dialog-overlay"]',
  '[data-slot="dialog-content"]',
  '[data-slot="alert-dialog-overlay"]',
  '[data-slot="alert-dialog-content"]',
  '[data-slot="command-dialog"]',
  '[cmdk-dialog]',
  // Drawers, and layers that cover the whole window.
  '[data-slot="app-overlay"]',
  '[data-vaul-drawer][data-state="open"]',
  '[data-state="open"][class*="fixed"][class*="inset-0"]',
].join()

export const isOverlayOpen = (root: ParentNode = document): boolean => root.querySelector(OVERLAYS) !== null

/** Most menus have room beside the site, which then goes on. */
function isMenuOverSite(): boolean {
  const menus = [...document.querySelectorAll('[role="menu"][data-state="open"]')]
  const site = menus.length > 0 && document.querySelector('[data-browser-viewport]')?.getBoundingClientRect()
  return menus.some((menu) => {
    const { left, right, top, bottom } = menu.getBoundingClientRect()
    return site && left < site.right && right > site.left && top < site.bottom && bottom > site.top
  })
}

const isCovered = () => isOverlayOpen() || isMenuOverSite()

/** Reports at once, then after each change, at most once a frame. Answers what ends the watch. */
export function watchOverlayOpen(onChange: (isOpen: boolean) => void): () => void {
  let reported = isCovered()
  onChange(reported)

  let frame: number | null = null
  const check = () => {
    frame = null
    const isOpen = isCovered()
    if (isOpen === reported) return
    reported = isOpen
    onChange(isOpen)
  }
  const observer = new MutationObserver(() => {
    frame ??= requestAnimationFrame(check)
  })
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['data-state', 'class', 'style', 'hidden', 'aria-hidden'],
  })
  return () => {
    observer.disconnect()
    if (frame !== null) cancelAnimationFrame(frame)
  }
}
