/*
 * Shows the stored artifacts as tabs with the body of one of them below. The store holds the
 * artifacts and the current id, and the panel adds the remembered width and the look of each tab.
 * An artifact's own project goes before the one passed in.
 */
import { FileText, PanelRightClose } from 'lucide-react'
import { useArtifactPanel } from '@/chat/place/artifact-panel'
import type { Artifact } from '@/core/artifacts'
import { IconButton } from '@/ui/icon-button'
import { ARTIFACT_PANEL_MIN_WIDTH } from '@/workspace/layout-constants'
import { useStoredWidth } from '@/workspace/use-stored-width'
import { type PanelTab, TabbedPanel } from '../tabbed-panel'
import { ArtifactBody } from './artifact-body'
import { artifactKind, artifactTypeBadge } from './artifact-kind-table'
import { effectiveArtifactType } from './artifact-kinds'
import { unsavedInstructions } from './use-project-instructions'

const ARTIFACT_PANEL_MAX_WIDTH = 960
const ARTIFACT_PANEL_DEFAULT_WIDTH = 560
export const ARTIFACT_PANEL_WIDTH_KEY = 'orvel:artifact-panel-width'

const useArtifactPanelWidth = () =>
  useStoredWidth({
    storageKey: ARTIFACT_PANEL_WIDTH_KEY,
    min: ARTIFACT_PANEL_MIN_WIDTH,
    max: ARTIFACT_PANEL_MAX_WIDTH,
    usual: ARTIFACT_PANEL_DEFAULT_WIDTH,
    isStrict: true,
  })

/** What agents and people have put beside a conversation. */
export function ArtifactsPanel({ projectId }: { projectId?: string | undefined }) {
  const { artifacts, currentArtifactId, openArtifact, closeTab, closePanel } = useArtifactPanel()
  const resize = { ...useArtifactPanelWidth(), name: 'artifacts panel' }
  // An id that is null or no longer present falls back to the first artifact in the map's order,
  // so the panel is empty only when the map is.
  const shown = artifacts.get(currentArtifactId ?? '') ?? artifacts.values().next().value
  const close = (id: string) => {
    const { instructionsProjectId } = artifacts.get(id) ?? {}
    // Drafts of instructions live outside their panel and would return when the tab is opened
    // again, so closing has to drop them explicitly.
    if (instructionsProjectId) unsavedInstructions.delete(instructionsProjectId)
    closeTab(id)
  }
  // The active tab comes from the artifact shown, not the stored id, so the fallback is
  // highlighted too. The body's key gives each artifact fresh local state.
  return (
    <TabbedPanel
      label="Artifacts"
      tabs={Array.from(artifacts.values(), tabOf)}
      activeTab={shown?.id ?? null}
      onTabChange={openArtifact}
      onCloseTab={close}
      trailing={
        <IconButton label="Close artifacts panel" onClick={closePanel}>
          <PanelRightClose />
        </IconButton>
      }
      resize={resize}
    >
      {shown ? (
        <ArtifactBody key={shown.id} artifact={shown} projectId={shown.projectId ?? projectId} />
      ) : (
        <p className="m-auto text-muted-foreground">No artifact selected.</p>
      )}
    </TabbedPanel>
  )
}

function tabOf(artifact: Artifact): PanelTab {
  const { id: key, title } = artifact
  // Icon and badge go by the effective type: a file 'src/app.tsx' announced without a type gets
  // the React badge.
  const type = effectiveArtifactType(artifact)
  const { Icon = FileText, iconClass } = artifactKind(type) ?? {}
  return {
    key,
    icon: <Icon className={iconClass} />,
    name: title,
    title,
    badge: artifactTypeBadge(type),
  }
}
