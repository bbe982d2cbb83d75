/** The flows that agents build, as tabs beside the conversation. */
import { type Artifact, ARTIFACT_TYPES } from '@/core/artifacts'
import { outdateFlow } from '@/core/data/shared-lists'
import type { FlowResult } from '../engine/steps/flow-results'
import { artifactIdOf, ArtifactPanelStore } from './artifact-panel'
import { rememberFlowName } from './flow-names'

export const flowArtifactId = (flowId: string): string => artifactIdOf('flow', flowId)

/** The panel loads the flow itself, anew whenever the time changes. */
const flowArtifactFor = (
  flowId: string,
  { title = 'Flow', lastUpdateTime = Date.now() }: { title?: string; lastUpdateTime?: number } = {},
): Artifact => ({
  id: flowArtifactId(flowId.trim()),
  identifier: 'flow',
  type: ARTIFACT_TYPES.FLOW,
  title,
  content: '',
  flowId: flowId.trim(),
  lastUpdateTime,
})

const openFlowTab = (flowId: string): Artifact | undefined => {
  const tab = ArtifactPanelStore.getState().artifacts.get(flowArtifactId(flowId.trim()))
  return tab?.type === ARTIFACT_TYPES.FLOW ? tab : undefined
}

export const openFlowArtifact = (flowId: string, title?: string, options?: { isAsked?: boolean }): void => {
  if (!flowId.trim()) return
  const shownTitle = title?.trim() || openFlowTab(flowId)?.title
  const artifact = flowArtifactFor(flowId, { ...(shownTitle && { title: shownTitle }) })
  const { setArtifact, openArtifact } = ArtifactPanelStore.getState()
  setArtifact(artifact, { fromUser: true })
  openArtifact(artifact.id, options)
}

/** Lets the tab of a flow that has changed load it again. */
export const refreshFlowArtifact = (flowId: string): void => {
  const tab = openFlowTab(flowId)
  if (tab) ArtifactPanelStore.getState().setArtifact({ ...tab, lastUpdateTime: Date.now() })
}

/** What an agent has just done to a flow shows wherever the flow does. */
export const showAppliedFlow = ({ flowId, flowName }: FlowResult): void => {
  rememberFlowName(flowId, flowName)
  refreshFlowArtifact(flowId)
  void outdateFlow(flowId)
}

export const setFlowArtifactTitle = (flowId: string, title: string): void => {
  const tab = openFlowTab(flowId)
  const newTitle = title.trim()
  if (tab && newTitle && tab.title !== newTitle)
    ArtifactPanelStore.getState().setArtifact({ ...tab, title: newTitle })
}
