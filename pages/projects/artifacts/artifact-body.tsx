/*
 * Picks the view in which an artifact is shown. ArtifactBody first asks the table of kinds for a
 * view of its own; failing that, FileOrText looks up the file behind the artifact, loads its text
 * and deals with loading, errors and emptiness. What remains goes to ArtifactContentView, which
 * draws an image, the kind's own content view or plain code. The Suspense boundary covers
 * whichever view is still loading.
 */
import { CircleAlert } from 'lucide-react'
import { Suspense } from 'react'
import { type Artifact, isImageArtifact } from '@/core/artifacts'
import { isNeverPreviewable, looksBinary } from '@/core/file-types'
import { artifactLanguage } from '@/core/markup/languages'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/states'
import { ProjectFilePreview } from '../previews/file-preview'
import { PreviewStatus, PreviewUnavailable } from '../previews/preview-states'
import { artifactKind, contentKindOf, versionOf } from './artifact-kind-table'
import { isImageText, isPdfArtifact, isPreviewableArtifact } from './artifact-kinds'
import { ReadOnlyCodeView } from './content-views'
import { ImageArtifactView } from './image-artifact-view'
import { useArtifactFile, useArtifactFileContent } from './use-artifact-file-content'

interface ArtifactBodyProps {
  artifact: Artifact
  projectId?: string | undefined
}

/** What an artifact holds, drawn as what it is. */
function ArtifactContentView({ artifact, projectId }: ArtifactBodyProps) {
  const { content } = artifact
  // Images are settled before the table of kinds is asked, also when only the text reveals one.
  if (isImageArtifact(artifact) || isImageText(content))
    return <ImageArtifactView artifact={artifact} projectId={projectId} />
  // Code is the last resort, for a kind without a content view or one whose view returns null.
  return (
    contentKindOf(artifact)?.content?.(artifact, projectId) ?? (
      <ReadOnlyCodeView
        content={content}
        language={artifactLanguage(artifact)}
        versionKey={versionOf(artifact)}
      />
    )
  )
}

/** The view that belongs to the kind of artifact. */
export const ArtifactBody = ({ artifact, projectId }: ArtifactBodyProps) => (
  <Suspense fallback={<PreviewStatus loading="Loading…" />}>
    {artifactKind(artifact.type)?.view?.(artifact) ?? (
      <FileOrText artifact={artifact} projectId={projectId} />
    )}
  </Suspense>
)

function FileOrText({ artifact, projectId }: ArtifactBodyProps) {
  // Both hooks must stay above the returns below, since React needs the same hooks in each render.
  const file = useArtifactFile(artifact, projectId)
  const { displayArtifact, isLoading, error, retry } = useArtifactFileContent(artifact, file)
  const { filePath } = artifact
  // The path alone decides here, so such a file shows neither a loading state nor an error.
  if (filePath && isNeverPreviewable(filePath)) return <PreviewUnavailable filePath={filePath} />
  if (file && isPreviewableArtifact(artifact))
    return (
      <ProjectFilePreview file={file} mediaType={isPdfArtifact(artifact) ? 'application/pdf' : undefined} />
    )
  // An image leaves before the loading and error checks, with the artifact as given and not the
  // loaded copy.
  if (isImageArtifact(artifact)) return <ArtifactContentView artifact={artifact} projectId={projectId} />
  if (isLoading) return <PreviewStatus loading="Loading file…" />
  // Must precede the check for empty content, or a failed load could pass for "No content."
  if (error)
    return (
      <div role="alert" className="m-auto">
        <EmptyState icon={<CircleAlert />} title={error} action={<Button onClick={retry}>Retry</Button>} />
      </div>
    )
  // A path without a project cannot be loaded, hence the hint to select one.
  if (!displayArtifact.content)
    return (
      <p className="m-auto p-6 text-muted-foreground">
        {filePath && !projectId ? 'Select a project to load this file.' : 'No content.'}
      </p>
    )
  // Catches binary content that the path did not give away. Text without a path is not tested and
  // is shown as it is.
  if (filePath && looksBinary(displayArtifact.content)) return <PreviewUnavailable filePath={filePath} />
  return <ArtifactContentView artifact={displayArtifact} projectId={projectId} />
}
