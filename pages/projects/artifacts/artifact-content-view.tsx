/*
 * Draws an artifact's content by the first rule that fits: as an image, through the content view
 * of its kind, or as read-only code. It loads nothing, so the caller must pass an artifact that
 * already holds its text.
 */
import { type Artifact, isImageArtifact } from '@/core/artifacts'
import { artifactLanguage } from '@/core/markup/languages'
import { isImageText } from './artifact-kinds'
import { contentKindOf, versionOf } from './artifact-kind-table'
import { ReadOnlyCodeView } from './content-views'
import { ImageArtifactView } from './image-artifact-view'

interface ArtifactContentViewProps {
  artifact: Artifact
  projectId?: string | undefined
}

/** What an artifact holds, drawn as what it is. */
export function ArtifactContentView({ artifact, projectId }: ArtifactContentViewProps) {
  const { content } = artifact
  if (isImageArtifact(artifact) || isImageText(content))
    return <ImageArtifactView artifact={artifact} projectId={projectId} />
  // The fallback also applies when the kind's content view returns null or undefined.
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
