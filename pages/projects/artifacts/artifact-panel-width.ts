import { ARTIFACT_PANEL_MIN_WIDTH } from '@/workspace/layout-constants'
import { useStoredWidth } from '@/workspace/use-stored-width'

const ARTIFACT_PANEL_MAX_WIDTH = 960
const ARTIFACT_PANEL_DEFAULT_WIDTH = 560
export const ARTIFACT_PANEL_WIDTH_KEY = 'orvel:artifact-panel-width'

/** A stored width that the panel can't have counts for nothing. */
const parse = (stored: string | null): number => {
  const width = Number.parseInt(stored ?? '', 10)
  return width >= ARTIFACT_PANEL_MIN_WIDTH && width <= ARTIFACT_PANEL_MAX_WIDTH
    ? width
    : ARTIFACT_PANEL_DEFAULT_WIDTH
}

export const useArtifactPanelWidth = () =>
  useStoredWidth({
    storageKey: ARTIFACT_PANEL_WIDTH_KEY,
    min: ARTIFACT_PANEL_MIN_WIDTH,
    max: ARTIFACT_PANEL_MAX_WIDTH,
    parse,
  })
