/*
 * Gives the artifacts panel a width remembered under one storage key, between the layout's minimum
 * and 960, with 560 as the usual one.
 */
import { ARTIFACT_PANEL_MIN_WIDTH } from '@/workspace/layout-constants'
import { useStoredWidth } from '@/workspace/use-stored-width'

const ARTIFACT_PANEL_MAX_WIDTH = 960
const ARTIFACT_PANEL_DEFAULT_WIDTH = 560
export const ARTIFACT_PANEL_WIDTH_KEY = 'orvel:artifact-panel-width'

export const useArtifactPanelWidth = () =>
  useStoredWidth({
    storageKey: ARTIFACT_PANEL_WIDTH_KEY,
    min: ARTIFACT_PANEL_MIN_WIDTH,
    max: ARTIFACT_PANEL_MAX_WIDTH,
    usual: ARTIFACT_PANEL_DEFAULT_WIDTH,
    isStrict: true,
  })
