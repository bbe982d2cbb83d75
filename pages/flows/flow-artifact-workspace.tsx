import { PanelToCome } from '@/ui/page-to-come'

interface FlowArtifactWorkspaceProps {
  flowId: string
  /** A new one means that the flow has changed. */
  revision: number
}

/** A flow as it shows beside a conversation. */
export const FlowArtifactWorkspace = (_flow: FlowArtifactWorkspaceProps) => <PanelToCome name="Flow" />
