/** Pages of the application that crash are loaded again, unless they keep crashing. */
import type { Host } from '../host'
import { isRendererUrl } from '../renderer-protocol'
import type { CreatedPage } from '../runtime/runtime'

const RENDERER_CRASH_WINDOW_MS = 60_000
const RENDERER_MAX_RELOADS = 3

export function reloadCrashedPage({ isDev }: Host, page: CreatedPage): void {
  let crashes: number[] = []

  page.on('render-process-gone', ({ reason, exitCode }) => {
    console.error(`[renderer] process gone reason=${reason} code=${exitCode} url=${page.getURL()}`)
    if (reason === 'clean-exit' || page.isDestroyed() || !isRendererUrl(page.getURL(), isDev)) return
    const now = Date.now()
    crashes = [...crashes.filter((time) => now - time < RENDERER_CRASH_WINDOW_MS), now]
    if (crashes.length > RENDERER_MAX_RELOADS) {
      console.error('[renderer] crash loop — not reloading again')
    } else {
      page.reload()
    }
  })
}
