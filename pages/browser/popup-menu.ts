import type { BrowserMenuItem } from '@host/bridge'
import { desktopBridge } from '@/core/desktop/bridge'

/**
 * A menu of the desktop below the button that was pressed: unlike one of the pages it shows above the visited site.
 * Answers the id of the chosen item, or null.
 */
export async function openBrowserPopupMenu(
  { left, bottom }: Pick<DOMRect, 'left' | 'bottom'>,
  items: BrowserMenuItem[],
): Promise<string | null> {
  const menu = { x: Math.round(left), y: Math.round(bottom + 2), items }
  const answer = await desktopBridge()?.browser?.popupMenu?.(menu)
  return answer?.action ?? null
}
