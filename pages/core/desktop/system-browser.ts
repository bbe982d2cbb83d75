import { desktopBridge } from './bridge'

/** Opens an address outside of the application's window: in the system browser, or in another tab of this one. */
export async function openInSystemBrowser(url: string): Promise<void> {
  const openExternal = desktopBridge()?.openExternal
  if (openExternal) await openExternal(url)
  else window.open(url, '_blank', 'noopener,noreferrer')
}
