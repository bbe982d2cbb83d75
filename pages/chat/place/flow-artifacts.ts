/** The flows that agents build, as tabs beside the conversation. */
import { type Artifact, ARTIFACT_TYPES } from '@/core/artifacts'
import { outdateFlow } from '@/core/data/shared-lists'
import type { FlowResult } from '../engine/steps/flow-results'
import { artifactIdOf, ArtifactPanelStore, retitle } from './artifact-panel'
import { rememberFlowName } from './flow-names'

export const flowArtifactId = (flowId: string): string => artifactIdOf('flow', flowId)

/** The panel loads the flow itself, anew whenever the time changes. */
const flowArtifactFor = (flowId: string, title = 'Flow'): Artifact => ({
  id: flowArtifactId(flowId),
  identifier: 'flow',
  type: ARTIFACT_TYPES.FLOW,
  title,
  content: '',
  flowId,
  lastUpdateTime: Date.now(),
})

const openFlowTab = (flowId: string): Artifact | undefined =>
  ArtifactPanelStore.getState().artifacts.get(flowArtifactId(flowId.trim()))

export const openFlowArtifact = (id: string, title?: string, options?: { isAsked?: boolean }): void => {
  const flowId = id.trim()
  if (!flowId) return
  const artifact = flowArtifactFor(flowId, title?.trim() || openFlowTab(flowId)?.title)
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

export const setFlowArtifactTitle = (flowId: string, title: string): void =>
  retitle(flowArtifactId(flowId.trim()), ARTIFACT_TYPES.FLOW, title)
