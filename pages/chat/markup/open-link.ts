import { desktopBridge } from '@/core/desktop/bridge'
import { openInSystemBrowser } from '@/core/desktop/system-browser'

/** Opens a link of a message in the in-app browser where there is one, else outside of the window. */
export async function openLink(url: string): Promise<void> {
  const inApp = /^https?:/i.test(url) ? desktopBridge()?.browser?.openUrlInProfile : undefined
  try {
    if ((await inApp?.({ url }))?.success) return
  } catch {
    // A host without a browser of its own: the system's opens the link.
  }
  await openInSystemBrowser(url)
}
