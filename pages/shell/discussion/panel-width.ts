import { usePanelPlace } from '@/workspace/panel-place'
import { useStoredWidth } from '@/workspace/use-stored-width'

const DISCUSSION_PANEL_DEFAULT_WIDTH = 420
const DISCUSSION_PANEL_MIN_WIDTH = 320
const DISCUSSION_PANEL_MAX_WIDTH = 960
/** How far below its least width it can be dragged: there it closes. */
const DISCUSSION_PANEL_CLOSE_OVERSHOOT = 80

/** Where the panel stands, and what its edge needs. */
export function useDiscussionPanelWidth(close: () => void) {
  const edge = useStoredWidth({
    storageKey: 'orvel:discussion-panel-width',
    min: DISCUSSION_PANEL_MIN_WIDTH,
    max: DISCUSSION_PANEL_MAX_WIDTH,
    usual: DISCUSSION_PANEL_DEFAULT_WIDTH,
    isStrict: true,
    closing: { overshoot: DISCUSSION_PANEL_CLOSE_OVERSHOOT, close },
  })
  const place = usePanelPlace(edge.width, Math.min(edge.width, DISCUSSION_PANEL_MIN_WIDTH))
  return { edge, ...place }
}
