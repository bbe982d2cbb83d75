import { CircleAlert } from 'lucide-react'
import { lazy, Suspense } from 'react'
import { CanvasWorkspace } from '@/canvas/canvas-workspace'
import { setCanvasArtifactTitle, useArtifactPanel } from '@/chat/place/artifact-panel'
import { useFileConflictStore } from '@/chat/place/conflict-panel'
import type { FileConflict } from '@/chat/engine/message/chat-message'
import { type Artifact, isImageArtifact } from '@/core/artifacts'
import { isNeverPreviewable, looksBinary } from '@/core/file-types'
import { FlowArtifactWorkspace } from '@/flows/flow-artifact-workspace'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { EmptyState } from '@/ui/states'
import { useProjectFileRefreshStore } from '@/files/file-refresh'
import { ProjectFilePreview } from '../previews/file-preview'
import { PreviewUnavailable } from '../previews/preview-states'
import { ArtifactContentView } from './artifact-content-view'
import {
  isCanvasArtifact,
  isConflictArtifact,
  isFlowArtifact,
  isInstructionsArtifact,
  isPdfArtifact,
  isPreviewableArtifact,
  isPullRequestArtifact,
  isScheduleArtifact,
} from './artifact-kinds'
import { useArtifactFileContent } from './use-artifact-file-content'

const MergeConflictList = lazy(async () => ({
  default: (await import('../conflicts/merge-conflict-list')).MergeConflictList,
}))
const PullRequestPanel = lazy(async () => ({
  default: (await import('../pull-requests/pull-request-panel')).PullRequestPanel,
}))
const ProjectInstructionsPanel = lazy(async () => ({
  default: (await import('./project-instructions-panel')).ProjectInstructionsPanel,
}))
const ScheduleSidePanel = lazy(async () => ({
  default: (await import('./schedule-side-panel')).ScheduleSidePanel,
}))

interface ArtifactBodyProps {
  artifact: Artifact
  projectId?: string | undefined
}

const Loading = ({ label }: { label: string }) => (
  <output className="m-auto flex items-center gap-2 text-muted-foreground">
    <Spinner />
    {label}
  </output>
)

/** The view that belongs to the kind of artifact. */
export const ArtifactBody = (props: ArtifactBodyProps) => (
  <Suspense fallback={<Loading label="Loading…" />}>
    <KindOfBody {...props} />
  </Suspense>
)

function KindOfBody({ artifact, projectId }: ArtifactBodyProps) {
  const closeTab = useArtifactPanel((panel) => panel.closeTab)
  const { lastUpdateTime: revision } = artifact
  if (isConflictArtifact(artifact)) {
    const { conflictProjectId, conflictMessageId, conflictSessionId } = artifact
    return (
      <MergeConflictList
        projectId={conflictProjectId}
        conflicts={artifact.conflicts}
        focusKey={artifact.conflictFocusKey}
        messageId={conflictMessageId}
        sessionId={conflictSessionId}
        onResolved={(conflict) => settle(conflict, conflictProjectId)}
      />
    )
  }
  if (isScheduleArtifact(artifact))
    return (
      <ScheduleSidePanel scheduleId={artifact.scheduleId} selectedRunId={artifact.scheduleSelectedRunId} />
    )
  if (isFlowArtifact(artifact)) return <FlowArtifactWorkspace flowId={artifact.flowId} revision={revision} />
  if (isCanvasArtifact(artifact)) {
    const { canvasId } = artifact
    return (
      <CanvasWorkspace
        key={canvasId}
        canvasId={canvasId}
        revision={revision}
        onTitle={(title) => setCanvasArtifactTitle(canvasId, title)}
      />
    )
  }
  if (isPullRequestArtifact(artifact)) {
    const { prProjectId, prSessionId, id } = artifact
    return <PullRequestPanel projectId={prProjectId} sessionId={prSessionId} onClose={() => closeTab(id)} />
  }
  if (isInstructionsArtifact(artifact)) {
    const { instructionsProjectId } = artifact
    return <ProjectInstructionsPanel key={instructionsProjectId} projectId={instructionsProjectId} />
  }
  return <FileOrText artifact={artifact} projectId={projectId} />
}

/** The file's views load what it holds now, and the notice in the conversation is done with. */
function settle(conflict: FileConflict, projectId: string) {
  const { invalidateFile } = useProjectFileRefreshStore.getState()
  invalidateFile(projectId, conflict.path)
  invalidateFile(projectId, conflict.conflictPath)
  useFileConflictStore.getState().markResolved(conflict, projectId)
}

function FileOrText({ artifact, projectId }: ArtifactBodyProps) {
  const { displayArtifact, isLoading, error, retry } = useArtifactFileContent(artifact, projectId)
  const { filePath, fileSessionId: sessionId } = artifact
  if (filePath && isNeverPreviewable(filePath)) return <PreviewUnavailable filePath={filePath} />
  if (filePath && projectId && isPreviewableArtifact(artifact))
    return (
      <ProjectFilePreview
        projectId={projectId}
        filePath={filePath}
        sessionId={sessionId}
        fileSystemType={sessionId ? 'git' : undefined}
        {...(isPdfArtifact(artifact) && { mediaType: 'application/pdf' })}
      />
    )
  if (isImageArtifact(artifact)) return <ArtifactContentView artifact={artifact} projectId={projectId} />
  if (isLoading) return <Loading label="Loading file…" />
  if (error)
    return (
      <div role="alert" className="m-auto">
        <EmptyState icon={<CircleAlert />} title={error} action={<Button onClick={retry}>Retry</Button>} />
      </div>
    )
  if (!displayArtifact.content)
    return (
      <p className="m-auto p-6 text-muted-foreground">
        {filePath && !projectId ? 'Select a project to load this file.' : 'No content.'}
      </p>
    )
  if (filePath && looksBinary(displayArtifact.content)) return <PreviewUnavailable filePath={filePath} />
  return <ArtifactContentView artifact={displayArtifact} projectId={projectId} />
}
