/** Pages of the application that crash are loaded again, unless they keep crashing. */
import type { Host } from '../host'
import { loggedSite } from '../main-log'
import { isRendererUrl } from '../renderer-protocol'
import type { CreatedPage } from '../runtime/runtime'

const RENDERER_CRASH_WINDOW_MS = 60_000
const RENDERER_MAX_RELOADS = 3

export function reloadCrashedPage({ isDev }: Host, page: CreatedPage): void {
  // Kept per page, so one page's crashes never use up the reloads of another.
  let crashes: number[] = []

  page.on('render-process-gone', ({ reason, exitCode }) => {
    const url = page.getURL()
    const isOwn = isRendererUrl(url, isDev)
    // The query is cut from the application's own addresses, and others are shortened to their
    // site, before anything is logged.
    const loggedUrl = isOwn ? url.replace(/\?.*/, '?…') : loggedSite(url)
    console.error(`[renderer] process gone reason=${reason} code=${exitCode} url=${loggedUrl}`)
    if (reason === 'clean-exit' || page.isDestroyed() || !isOwn) return
    const now = Date.now()
    // Crashes that got no reload are counted as well, so a reload needs fewer than three others
    // within the last minute.
    crashes = [...crashes.filter((time) => now - time < RENDERER_CRASH_WINDOW_MS), now]
    if (crashes.length > RENDERER_MAX_RELOADS) {
      console.error('[renderer] crash loop — not reloading again')
    } else {
      page.reload()
    }
  })
}
