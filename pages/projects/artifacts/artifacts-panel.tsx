import { FileText, PanelRightClose } from 'lucide-react'
import { useArtifactPanel } from '@/chat/place/artifact-panel'
import type { Artifact } from '@/core/artifacts'
import { IconButton } from '@/ui/icon-button'
import { ARTIFACT_PANEL_MIN_WIDTH } from '@/workspace/layout-constants'
import { type PanelTab, TabbedPanel } from '../tabbed-panel'
import { ArtifactBody } from './artifact-body'
import { artifactKind, artifactTypeBadge } from './artifact-kind-table'
import { effectiveArtifactType } from './artifact-kinds'
import { useArtifactPanelWidth } from './artifact-panel-width'
import { unsavedInstructions } from './use-project-instructions'

/** What agents and people have put beside a conversation. */
export function ArtifactsPanel({ projectId }: { projectId?: string | undefined }) {
  const { artifacts, currentArtifactId, openArtifact, closeTab, closePanel } = useArtifactPanel()
  const resize = useArtifactPanelWidth()
  const shown = artifacts.get(currentArtifactId ?? '') ?? artifacts.values().next().value
  const close = (id: string) => {
    const { instructionsProjectId } = artifacts.get(id) ?? {}
    if (instructionsProjectId) unsavedInstructions.delete(instructionsProjectId)
    closeTab(id)
  }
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
      resize={{ ...resize, name: 'artifacts panel', min: ARTIFACT_PANEL_MIN_WIDTH }}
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
