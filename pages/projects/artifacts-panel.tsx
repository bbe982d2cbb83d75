import { useArtifactPanel } from '@/chat/messages/artifact-panel'
import { QuietPanel } from '@/workspace/quiet-panel'

/** What agents and people have put beside a conversation. */
export const ArtifactsPanel = () => <QuietPanel name="Artifacts" onClose={useArtifactPanel().closePanel} />
